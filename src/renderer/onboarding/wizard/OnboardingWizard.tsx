/*
 * Leads a new practice from its business details through number, members and order to the setup of
 * the line. Entered fields, business form, finder and order all live here and are passed down, so
 * a step can be unmounted without losing them. Moves go through open, apart from the timed one
 * after a successful order. A finished order goes to keepLine, which stores the line, tells the
 * parent and starts that timer.
 */
import { Button } from 'antd'
import { useEffect, useState } from 'react'

import { usePageEvent } from '#renderer/data/kept/pageEvents.ts'
import type { PartProps } from '#renderer/frame/shell/feature.ts'
import { E911LocationPanel } from '#renderer/lines/emergency/E911LocationPanel.tsx'
import { ConfigureLineStep } from '#renderer/onboarding/configure/ConfigureLineStep.tsx'
import { useBusinessIdentity } from '#renderer/onboarding/number/useBusinessIdentity.ts'
import { useNumberFinder } from '#renderer/onboarding/number/useNumberFinder.ts'
import { useNumberOrder } from '#renderer/onboarding/number/useNumberOrder.ts'
import type { NewLine } from '#shared/lines/lines.ts'
import { ArrowLeftIcon, ArrowRightIcon } from '#ui/icons/icons.ts'

import { AssignMembersStep } from './AssignMembersStep.tsx'
import { NumberSearchStep } from './NumberSearchStep.tsx'
import { ReviewProvisionStep } from './ReviewProvisionStep.tsx'
import { useFadingStep } from './useFadingStep.ts'
import { WelcomeStep } from './WelcomeStep.tsx'
import { WizardFrame } from './WizardFrame.tsx'
import { indexOfStep, NO_FIELDS, stepDone, STEPS, type WizardFields, type WizardStep } from './wizardSteps.ts'

const SUCCESS_SHOWN_MS = 2000

/** Brings a new practice to its first number. What is entered stays with the wizard, whichever step is open. */
export function OnboardingWizard({ session, onLine, onComplete, onLogout }: PartProps['OnboardingWizard']) {
  const { practice_id, user_email } = session
  const practiceName = session.practice_display_name || session.practice_name
  const { step, leaving, go } = useFadingStep<WizardStep>('business')
  const [fields, setFields] = useState<WizardFields>(NO_FIELDS)
  const [line, setLine] = useState<NewLine | null>(null)
  // True from the arrival of the line until the wizard moves on, by itself or by hand.
  const [movesOn, setMovesOn] = useState(false)
  const [asks911, setAsks911] = useState(false)
  const business = useBusinessIdentity(practiceName)
  const finder = useNumberFinder('No numbers found. Try different search criteria.')
  const order = useNumberOrder({
    myEmail: user_email,
    failure: 'Couldn’t add the number. Try again.',
    onDone: keepLine,
  })
  // Merges into the latest fields and not into those of the last render, so two changes in a row,
  // such as an area code and a name, are both kept.
  const change = (changed: Partial<WizardFields>) => setFields((before) => ({ ...before, ...changed }))

  // The parent learns of the line at once through onLine, while onComplete waits until the setup
  // step is finished. Writing the settings is not awaited and a failure is swallowed, so it can't
  // hold up the wizard.
  function keepLine(added: NewLine) {
    setLine(added)
    setMovesOn(true)
    onLine()
    const onboarding_wizard = { completed_at: Date.now(), last_step_index: indexOfStep('provision') }
    // It only matters if the practice is ever without a line again.
    void window.kivo.settings
      .updateLocalSettings({ practiceId: practice_id, userId: user_email, patch: { tours: { onboarding_wizard } } })
      .catch(() => {})
  }

  // Switching movesOn off cancels the pending automatic move, so that it can't pull the person to
  // the setup after they went elsewhere. The order is cleared only when the review step is left
  // for another one.
  function open(next: WizardStep) {
    setMovesOn(false)
    if (step === 'provision' && next !== step) order.clear()
    go(next)
  }

  useEffect(() => {
    if (!movesOn) return
    const timer = window.setTimeout(() => {
      setMovesOn(false)
      go('configure')
    }, SUCCESS_SHOWN_MS)
    // Runs when movesOn is switched off and when the wizard unmounts, so no late move happens. It
    // would also run, and the two seconds start over, if go changed its identity between renders.
    return () => window.clearTimeout(timer)
  }, [movesOn, go])

  // Before the shell, nobody else opens the setup that a refused order asks for.
  usePageEvent('kivo:e911-setup', () => setAsks911(true))

  // On the first step previous is undefined, which disables Back. On the last one next is
  // undefined, and goOn then opens nothing.
  const index = indexOfStep(step)
  const previous = STEPS[index - 1]
  const next = STEPS[index + 1]
  const isDone = stepDone(step, fields, { business: business.complete, number: finder.selected })

  // Shared by the Continue button and the Enter key. It doesn't check whether the step is done, so
  // both callers do that first.
  function goOn() {
    if (step === 'business') business.save()
    if (next) open(next.key)
  }

  function renderStep() {
    switch (step) {
      case 'business':
        return <WelcomeStep practiceName={practiceName} form={business} />
      case 'number':
        return <NumberSearchStep finder={finder} fields={fields} onChange={change} />
      case 'members':
        return <AssignMembersStep people={fields.people} onChange={change} myEmail={user_email} />
      case 'provision':
        return (
          <ReviewProvisionStep
            line={line}
            number={finder.selected}
            fields={fields}
            legalName={business.identity.legal_name}
            order={order}
            onGoToSearch={() => {
              // The refused number is dropped before the search opens again, so that it isn't
              // still selected there.
              finder.dropSelected()
              open('number')
            }}
          />
        )
      case 'configure':
        // Renders nothing without a line, since the setup needs its id and number.
        return (
          line && (
            <ConfigureLineStep
              lineId={line.id}
              lineNumber={line.telnyx_number}
              practiceName={practiceName}
              onFinish={onComplete}
            />
          )
        )
    }
  }

  function renderBar() {
    // The review step has its own order button and the setup step its own finish, so neither needs
    // the bar. Once the line is there, the review step gets a single button that skips the
    // two-second wait.
    if (step === 'configure' || (step === 'provision' && !line)) return null
    if (step === 'provision')
      return (
        <Button
          type="primary"
          icon={<ArrowRightIcon size={16} />}
          iconPlacement="end"
          onClick={() => open('configure')}
        >
          Continue to Line Setup
        </Button>
      )
    return (
      <>
        <Button icon={<ArrowLeftIcon size={16} />} disabled={!previous} onClick={() => previous && open(previous.key)}>
          Back
        </Button>
        <span>
          Step {index + 1} of {STEPS.length}
        </span>
        <Button
          type="primary"
          icon={<ArrowRightIcon size={16} />}
          iconPlacement="end"
          disabled={!isDone}
          onClick={goOn}
        >
          {step === 'members' ? 'Review' : 'Continue'}
        </Button>
      </>
    )
  }

  // Enter has to check isDone itself, because it doesn't pass through the disabled Continue
  // button. The emergency panel lies beside the step, so the step stays mounted under it.
  return (
    <WizardFrame
      step={step}
      leaving={leaving}
      locked={order.locked}
      email={user_email}
      onOpen={open}
      onLogout={onLogout}
      onEnter={() => isDone && goOn()}
      bar={renderBar()}
    >
      {renderStep()}
      {asks911 && (
        <E911LocationPanel
          onClose={() => setAsks911(false)}
          onDone={() => {
            // Finishing the emergency setup also clears the order it was asked for. Merely closing
            // the panel leaves the order as it is.
            setAsks911(false)
            order.clear()
          }}
        />
      )}
    </WizardFrame>
  )
}
