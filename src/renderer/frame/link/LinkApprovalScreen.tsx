/*
 * Shows a computer that isn't linked yet either the wait for approval or the recovery code form.
 * The two hooks run side by side: the request can be approved while the person types, and both
 * routes end in onLinked. The request's ID goes to the recovery hook, which withdraws the request
 * once the code has worked.
 */
import { useState } from 'react'

import { KeyScreen } from '#renderer/frame/unlock/KeyScreen.tsx'
import { ActionButton } from '#ui/ActionButton.tsx'
import { DevicesIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'

import { LINK_APPROVAL_COPY as COPY, REMOVED_BY_RECOVERY_COPY as REMOVED } from './linkCopy.ts'
import { LinkRecovery } from './LinkRecovery.tsx'
import { LinkWaiting } from './LinkWaiting.tsx'
import { recoveryConfirmCopy, straightToRecovery } from './linkWords.ts'
import { useLinkRecovery } from './useLinkRecovery.ts'
import { useLinkRequest } from './useLinkRequest.ts'

export interface LinkApprovalScreenProps {
  why: 'other_account' | null
  /** Only the recovery code can link this computer. */
  recoveryRequired?: boolean
  onLinked: () => void
  onLogout: () => void
}

/** A person's keys reach a new computer only once another device of theirs, or the recovery code, approves it. */
export function LinkApprovalScreen({ why, recoveryRequired = false, onLinked, onLogout }: LinkApprovalScreenProps) {
  // The prop sets the starting view; a later change of it has no effect here.
  const [recovering, setRecovering] = useState(recoveryRequired)
  // A request that nobody could approve switches to the recovery form by itself.
  const { state, request, send } = useLinkRequest((sent) => straightToRecovery(sent) && setRecovering(true), onLinked)
  const recovery = useLinkRecovery(request?.request_id ?? null, onLinked)
  const picture = <DevicesIcon size={26} />

  // This return has to stay below the hooks, as React needs the same hooks on every render.
  if (state.step === 'removed')
    return (
      <KeyScreen picture={picture} title={REMOVED.title}>
        <p role="status">{REMOVED.text}</p>
        <ActionButton look="filled" onClick={onLogout}>
          {REMOVED.action}
        </ActionButton>
      </KeyScreen>
    )

  // Emptying the field also clears its error, so neither is there when the person comes back.
  function leaveRecovery() {
    recovery.field.onChange('')
    setRecovering(false)
  }

  // An approval that arrives meanwhile ends the typing.
  const typing = recovering && state.step !== 'approved'
  // In the confirm step the title follows the checkbox, from linking this computer to removing the
  // other devices.
  function title() {
    if (!typing) return COPY.title
    return recovery.confirm
      ? recoveryConfirmCopy(recovery.confirm.devices, recovery.removeOthers).title
      : COPY.recoveryTitle
  }

  return (
    <KeyScreen picture={picture} title={title()} links={<LinkButton onClick={onLogout}>{COPY.signOut}</LinkButton>}>
      {typing ? (
        <LinkRecovery recovery={recovery} onBack={leaveRecovery} />
      ) : (
        <LinkWaiting state={state} why={why} onSendAgain={send} onNoDevice={() => setRecovering(true)} />
      )}
    </KeyScreen>
  )
}
