/*
 * Asks before two-step sign-in is reset for a member, says what follows for that person, and makes
 * the call once confirmed. It keeps no state; how it ends is told to the parent through the two
 * callbacks.
 */
import type { TeamMember } from '#shared/team/team.ts'
import { DangerDialog } from '#ui/dialogs/DangerDialog.tsx'

import { teamErrorText } from './teamFailure.ts'
import { firstNameOf, memberName } from './teamWords.ts'

interface ResetModalProps {
  member: TeamMember
  onClose: () => void
  onDone: () => void
}

/**
 * Whatever isn't member goes on to the dialog, spread last. A prop added to this component would
 * therefore be passed on too, and would win over one of the same name set here.
 */
export function ResetModal({ member, ...callbacks }: ResetModalProps) {
  const first = firstNameOf(member)
  return (
    <DangerDialog
      title={`Reset two-step sign-in for ${memberName(member)}?`}
      lede={`Use this when ${first} has lost their phone and their recovery code.`}
      bullets={[
        `${first}’s authenticator app stops working.`,
        `${first} is signed out on every device and gets an email.`,
        `${first} sets up two-step again at the next sign-in.`,
      ]}
      keepLabel="Cancel"
      confirmLabel="Reset two-step"
      run={() => window.kivo.team.resetTwoStep(member.user_id)}
      errorText={teamErrorText}
      {...callbacks}
    />
  )
}
