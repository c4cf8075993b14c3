/*
 * Lets a new practice choose who owns the line and who else is on it. The choice itself lives in
 * the wizard's fields; this step passes it to MemberChoice and adjusts each change before handing
 * it up.
 */
import { usePracticeUsers } from '#renderer/data/practice/usePracticeUsers.ts'
import { MemberChoice } from '#renderer/onboarding/number/MemberChoice.tsx'
import { userIdOf, type LinePeople } from '#renderer/onboarding/number/numberRules.ts'

import { StepHead } from './WizardFrame.tsx'

export interface AssignMembersStepProps {
  people: LinePeople
  onChange: (fields: { people: LinePeople }) => void
  myEmail: string
}

export function AssignMembersStep({ people, onChange, myEmail }: AssignMembersStepProps) {
  const { data: users } = usePracticeUsers()
  const me = userIdOf(users, myEmail)

  /** Whoever makes the line their own is on it, until they say otherwise. */
  function choose(next: LinePeople) {
    // Only the change of owner to oneself sets addSelf. Unticking it later leaves the owner as it
    // was, so isNowMine is false and the untick holds.
    const isNowMine = next.owner !== people.owner && next.owner === me
    onChange({ people: { ...next, addSelf: next.addSelf || isNowMine } })
  }

  return (
    <>
      <StepHead title="Who will use this line?">
        Assign an owner and optionally add other team members. Only assigned members will see calls and messages on this
        number.
      </StepHead>
      <MemberChoice
        people={people}
        onChange={choose}
        othersPlaceholder="Add team members..."
        selfNote="You'll see calls, messages, and voicemails on this number"
      />
    </>
  )
}
