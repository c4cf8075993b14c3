/*
 * Lays out a page of steps: a column with the list and the way out, and beside it the current step
 * with its optional footer. The caller owns the progress and passes it in as step states; the
 * frame derives from them which entry to mark as current. When the eyebrow or the heading changes,
 * it also moves the scroll position and the focus to the new step.
 */
import './stepFrame.css'
import { useEffect, useRef, type ReactNode } from 'react'

import { Fields } from '#ui/Field.tsx'
import { CheckIcon, ChevronLeftIcon, XIcon } from '#ui/icons/icons.ts'
import { isEnterInField } from '#ui/isEnterInField.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { SectionMarker } from '#ui/spine/SectionMarker.tsx'

import type { StepRow } from './addLineSteps.ts'

/**
 * The rings are hidden from screen readers, so these words carry the state instead. A step still
 * to come adds nothing to its title.
 */
const SPOKEN_STATE = {
  done: ', done',
  current: ', current step',
  next: '',
  problem: ', needs a fix',
  fix: ', needs a fix',
}

export interface AddLineSpineFrameProps {
  title: string
  note?: string
  steps: readonly StepRow[]
  /**
   * Without it, the rings of steps that aren't done stay empty.
   */
  numbered?: boolean
  onCancel: () => void
  /** Enter in one of the step's own fields. */
  onEnter?: (() => void) | undefined
  cancelLabel?: string
  switchBack?: { label: string; onClick: () => void }
  eyebrow?: string
  heading?: string
  intro?: string | null
  aside?: ReactNode
  /**
   * Appears together with footerActions; without those the whole footer is left out, this note
   * included.
   */
  footerNote?: ReactNode
  footerActions?: ReactNode
  children: ReactNode
}

/** A full page with the steps on the left and the current one on the right. */
export function AddLineSpineFrame(props: AddLineSpineFrameProps) {
  const { title, steps, numbered, switchBack, eyebrow, heading, intro, cancelLabel = 'Cancel' } = props
  // The last step that was got to: steps still to come or waiting for a fix don't count.
  const reached = steps.findLast(({ state }) => state !== 'next' && state !== 'fix')
  // With done, problem, next there is no 'current', so the step with the problem is marked. With
  // every step done the result is null and none is.
  const current = steps.find(({ state }) => state === 'current') ?? (reached?.state === 'problem' ? reached : null)

  // A new step is read from its start, unless one of its fields has taken the focus.
  const main = useRef<HTMLDivElement>(null)
  // Depends on the two titles and not on the steps, so typing that changes a summary leaves scroll
  // and focus alone. Two steps in a row with the same eyebrow and heading would count as one.
  useEffect(() => {
    main.current?.scrollTo(0, 0)
    // The tabIndex of -1 lets the body take this focus while keeping it out of the tab order.
    if (!main.current?.contains(document.activeElement)) main.current?.focus()
  }, [eyebrow, heading])

  // The key handler sits on the body and not on the whole page, so Enter on a footer button
  // doesn't also trigger onEnter.
  return (
    <div className="kivo-step-frame">
      <nav className="kivo-step-frame__column" aria-label={`${title} steps`}>
        <LinkButton icon={<XIcon size={14} />} onClick={props.onCancel}>
          {cancelLabel}
        </LinkButton>
        <h1 className="kivo-step-frame__title">{title}</h1>
        {props.note && <p className="kivo-text-quiet kivo-step-frame__quiet">{props.note}</p>}
        <ol className="kivo-step-frame__steps" aria-label="Steps">
          {steps.map((step, index) => (
            <li key={step.key} data-state={step.state} aria-current={step === current ? 'step' : undefined}>
              <span className="kivo-step-frame__ring" aria-hidden>
                {step.state === 'done' ? <CheckIcon size={12} /> : numbered && index + 1}
              </span>
              <div>
                {step.title}
                <span className="kivo-spoken">{SPOKEN_STATE[step.state]}</span>
                {step.summary && <p className="kivo-text-quiet kivo-step-frame__quiet">{step.summary}</p>}
              </div>
            </li>
          ))}
        </ol>
        {switchBack && (
          <LinkButton icon={<ChevronLeftIcon size={14} />} onClick={switchBack.onClick}>
            {switchBack.label}
          </LinkButton>
        )}
      </nav>
      <div className="kivo-step-frame__main">
        <div
          ref={main}
          className="kivo-step-frame__body"
          tabIndex={-1}
          onKeyDown={(event) => isEnterInField(event) && props.onEnter?.()}
        >
          <Fields>
            {(eyebrow || heading) && (
              <header className="kivo-step-frame__head">
                {eyebrow && <SectionMarker variant="eyebrow">{eyebrow}</SectionMarker>}
                {heading && <h2 className="kivo-step-frame__title">{heading}</h2>}
                {intro && <p>{intro}</p>}
              </header>
            )}
            {props.children}
          </Fields>
          {props.aside && <aside>{props.aside}</aside>}
        </div>
        {props.footerActions && (
          <div className="kivo-step-frame__footer">
            <p className="kivo-text-quiet kivo-step-frame__quiet">{props.footerNote}</p>
            {props.footerActions}
          </div>
        )}
      </div>
    </div>
  )
}
