/*
 * Walks through four steps in a dialog: find a number, name the line, assign people, confirm the
 * order. The outer component loads the session and holds the business details. The inner one is
 * mounted only while the dialog is open, so its step, filter, name and people start afresh at each
 * opening. The finder supplies the chosen number, goTo makes each move between steps, and the
 * order hands back the new line through onDone. From then on that line decides what is shown and
 * which callback closing calls.
 */
import './provisionWizard.css'
import { Button, Steps } from 'antd'
import { useState } from 'react'

import { usePracticeUsers } from '#renderer/data/practice/usePracticeUsers.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { MemberChoice } from '#renderer/onboarding/number/MemberChoice.tsx'
import { hasSomebody, isLongEnough, NOBODY, type LinePeople } from '#renderer/onboarding/number/numberRules.ts'
import { useBusinessIdentity, type BusinessIdentityForm } from '#renderer/onboarding/number/useBusinessIdentity.ts'
import { useNumberFinder } from '#renderer/onboarding/number/useNumberFinder.ts'
import { useNumberOrder } from '#renderer/onboarding/number/useNumberOrder.ts'
import type { SessionContext } from '#shared/account/session.ts'
import type { NewLine } from '#shared/lines/lines.ts'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { useToast } from '#ui/useToast.ts'

import { ConfirmStep, ProvisionedView } from './ConfirmStep.tsx'
import { FindStep, NO_FILTER, type NumberFilter } from './FindStep.tsx'
import { NameStep } from './NameStep.tsx'

const STEPS = [
  { title: 'Find a Number', content: 'Search available numbers' },
  { title: 'Name Your Line', content: 'Give it a display name' },
  { title: 'Assign Members', content: 'Who will use this line?' },
  { title: 'Confirm', content: 'Review and provision' },
]
/**
 * Index 3 for the four steps. Next is drawn only below this index, so it can't lead past the last
 * step.
 */
const CONFIRM = STEPS.length - 1

export interface ProvisionWizardProps {
  open: boolean
  /** Closed before there was a new line. */
  onClose: () => void
  /** There is a new line, or there may be one. */
  onComplete: () => void
}

/** Gets a further number for the practice. What it knows of the business outlasts its closing. */
export function ProvisionWizard({ open, ...callbacks }: ProvisionWizardProps) {
  // Loading waits for the first opening. Until the session is there, the practice name below falls
  // back to an empty string and the inner wizard gets null.
  const { data: session } = useLoad({
    key: ['onboarding', 'session'],
    load: () => window.kivo.auth.getSession(),
    enabled: open,
  })
  // Called out here and not in OpenWizard, because closing unmounts OpenWizard and would take the
  // entered details with it.
  const business = useBusinessIdentity(session?.practice_name ?? '', open)
  return open && <OpenWizard session={session ?? null} business={business} {...callbacks} />
}

interface OpenWizardProps extends Omit<ProvisionWizardProps, 'open'> {
  session: SessionContext | null
  business: BusinessIdentityForm
}

function OpenWizard({ session, business, onClose, onComplete }: OpenWizardProps) {
  const toast = useToast()
  const [step, setStep] = useState(0)
  const [filter, setFilter] = useState<NumberFilter>(NO_FILTER)
  const [name, setName] = useState('')
  const [people, setPeople] = useState<LinePeople>(NOBODY)
  // Once set, this outranks step: renderStep shows the result, the footer goes away and closing
  // reports onComplete.
  const [line, setLine] = useState<NewLine | null>(null)
  const users = usePracticeUsers()
  const finder = useNumberFinder('No numbers found. Try a different area code or type.')
  const order = useNumberOrder({
    myEmail: session?.user_email ?? '',
    failure: 'Failed to provision number. Please try again.',
    onDone(added) {
      setLine(added)
      toast.success('Number provisioned successfully!')
    },
  })
  const { selected } = finder
  // One condition per step, picked by index. At step 1 the second entry counts, so the name has to
  // be long enough and the business details complete. At step 2 a failed user list blocks Next
  // even if somebody is already chosen. The last entry is false because the confirm step has no
  // Next.
  const isReady = [
    selected !== null,
    isLongEnough(name) && business.complete,
    hasSomebody(people) && !users.failed,
    false,
  ][step]

  function goTo(next: number) {
    order.clear()
    // The business details are saved only on the way forward from the name step: goTo(2) from step
    // 1 saves, while Back, which is goTo(0), doesn't.
    if (step === 1 && next > step) business.save()
    setStep(next)
  }

  // Without a selection the first step isn't ready, so Next stays disabled until another number is
  // chosen. Name and people are kept.
  function searchAgain() {
    finder.dropSelected()
    goTo(0)
  }

  function renderStep() {
    // Has to come before the step checks, since step is still CONFIRM when the line arrives.
    if (line) return <ProvisionedView line={line} name={name} onDone={onComplete} />
    if (step === 0)
      return <FindStep finder={finder} filter={filter} onFilter={setFilter} offersTollFree={order.offersTollFree} />
    if (step === 1) return <NameStep number={selected} name={name} onName={setName} business={business} />
    if (step === CONFIRM)
      return <ConfirmStep number={selected} name={name} people={people} order={order} onGoToSearch={searchAgain} />
    return (
      <>
        <h3>Who will use this line?</h3>
        <p>
          Assign an owner and optionally add other team members. Only assigned members will see calls and messages on
          this number.
        </p>
        <MemberChoice
          people={people}
          onChange={setPeople}
          othersPlaceholder="Add team members who should also access this line..."
          selfNote="You'll be able to see calls, messages, and voicemails on this number"
        />
      </>
    )
  }

  // While the order is locked there may already be a line, so closing then counts as completion
  // and not as a cancel. With a line, the step list gets 4 as its current index, one past the
  // last, which marks all four steps as finished.
  return (
    <Dialog
      title="Add a Number"
      width={880}
      centered
      busy={order.busy}
      closeOnOutsideClick={false}
      onClose={line || order.locked ? onComplete : onClose}
      footer={
        !line && (
          <div className="kivo-provision-wizard__foot">
            <Button disabled={step === 0 || order.locked} onClick={() => goTo(step - 1)}>
              Back
            </Button>
            {step < CONFIRM && (
              <Button type="primary" disabled={!isReady} onClick={() => goTo(step + 1)}>
                Next
              </Button>
            )}
          </div>
        )
      }
    >
      <div className="kivo-provision-wizard">
        <Steps orientation="vertical" size="small" current={line ? STEPS.length : step} items={STEPS} />
        {/* A new step is read from its start. */}
        <div key={step} className="kivo-provision-wizard__step">
          {renderStep()}
        </div>
      </div>
    </Dialog>
  )
}
