/*
 * Draws the page around each onboarding step: progress and step list at the side, the step itself
 * in a scrolling area, and the buttons below it. It holds no state of its own. The current step
 * comes in as a prop, and clicks in the list and Enter in a field go back to the wizard as
 * callbacks. It also handles focus and scroll position whenever the step changes.
 */
import './wizardFrame.css'
import { useEffect, useRef, type ReactNode } from 'react'

import { CheckCircleIcon } from '#ui/icons/icons.ts'
import { isEnterInField } from '#ui/isEnterInField.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { KivoProgress } from '#ui/loaders/KivoProgress.tsx'

import { indexOfStep, STEPS, stepsDone, type WizardStep } from './wizardSteps.ts'

export interface WizardFrameProps {
  step: WizardStep
  /** The step is fading out. */
  leaving: boolean
  /** The number is being ordered, so the person has to stay. */
  locked: boolean
  email: string
  onOpen: (step: WizardStep) => void
  onLogout?: (() => void) | undefined
  /** Enter in a field that has no use for the key itself. */
  onEnter: () => void
  /** The buttons below the step. */
  bar: ReactNode
  children: ReactNode
}

export function WizardFrame({ step, leaving, locked, email, bar, children, ...props }: WizardFrameProps) {
  const { onOpen, onLogout, onEnter } = props
  const content = useRef<HTMLDivElement>(null)
  // A new step is read from its start, unless one of its fields has taken the focus.
  useEffect(() => {
    // A field with autoFocus already has the focus when this effect runs, so it keeps it.
    // Otherwise the scroll area takes it, because the element focused before may be gone with the
    // old step.
    if (!content.current?.contains(document.activeElement)) content.current?.focus()
    content.current?.scrollTo?.(0, 0)
  }, [step])

  // The scroll area has tabIndex -1 so that the effect can focus it without making it a Tab stop.
  // Key presses bubble up to it from the fields, and those a field has used for itself arrive with
  // their default prevented and are skipped. The key on the inner element mounts it anew for each
  // step.
  return (
    <div className="kivo-wizard-frame">
      <header className="kivo-wizard-frame__strip">Kivo</header>
      <aside className="kivo-wizard-frame__side">
        <h1 className="kivo-wizard-frame__title">Set up Kivo</h1>
        <p>Your practice’s calls, texts and forms. One app, built for HIPAA.</p>
        <KivoProgress
          label="Progress"
          value={stepsDone(step)}
          total={STEPS.length}
          format={(done, total) => `${done} of ${total} steps`}
        />
        <ol className="kivo-wizard-frame__steps" aria-label="Steps">
          {STEPS.map(({ key, title, description, Icon }, index) => {
            // Only steps before the current one count as passed. With the third step open, the
            // first two are buttons, while the third and later ones are plain rows, so nobody can
            // jump ahead.
            const passed = index < indexOfStep(step)
            const row = (
              <>
                {passed ? <CheckCircleIcon size={20} /> : <Icon size={20} />}
                <span>
                  <span className="kivo-wizard-frame__name">{title}</span>
                  {description}
                </span>
              </>
            )
            return (
              <li key={key} aria-current={key === step ? 'step' : undefined}>
                {passed ? (
                  <button
                    type="button"
                    className="kivo-wizard-frame__row"
                    disabled={locked}
                    onClick={() => onOpen(key)}
                  >
                    {row}
                  </button>
                ) : (
                  <div className="kivo-wizard-frame__row">{row}</div>
                )}
              </li>
            )
          })}
        </ol>
        <p className="kivo-wizard-frame__who">
          Signed in as <strong>{email}</strong>
          {onLogout && <LinkButton onClick={onLogout}>Sign out</LinkButton>}
        </p>
      </aside>
      <main className="kivo-wizard-frame__main">
        <div
          ref={content}
          className="kivo-wizard-frame__scroll"
          tabIndex={-1}
          onKeyDown={(event) => isEnterInField(event) && !event.defaultPrevented && onEnter()}
        >
          <div key={step} className="kivo-wizard-frame__step" data-leaving={leaving}>
            {children}
          </div>
        </div>
        {bar && <div className="kivo-text-quiet kivo-wizard-frame__bar">{bar}</div>}
      </main>
    </div>
  )
}

/**
 * The children end up inside a paragraph, so callers should pass only text and inline elements.
 */
export const StepHead = ({ title, children }: { title: string; children: ReactNode }) => (
  <header className="kivo-wizard-frame__head">
    <h2 className="kivo-wizard-frame__title">{title}</h2>
    <p>{children}</p>
  </header>
)
