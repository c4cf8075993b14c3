import { Dialog } from '#ui/dialogs/Dialog.tsx'

import { LINK_APPROVAL_COPY as COPY } from './linkCopy.ts'
import { LinkWaiting } from './LinkWaiting.tsx'
import { useLinkRequest } from './useLinkRequest.ts'

export interface ApprovalDialogProps {
  /** Shown if none of the person's other devices can approve this one, where a colleague’s approval doesn’t help. */
  noApprover?: string
  onClose: () => void
  onApproved: () => void
}

/** Asks for the approval of a computer that is already in use. */
export function ApprovalDialog({ noApprover, onClose, onApproved }: ApprovalDialogProps) {
  const { state, request, send } = useLinkRequest(
    () => {},
    () => {
      onClose()
      onApproved()
    },
  )
  return (
    <Dialog title={COPY.title} onClose={onClose}>
      {state.step !== 'removed' && <LinkWaiting state={state} why={null} onSendAgain={send} />}
      {noApprover && request?.approver_devices?.length === 0 && <p role="alert">{noApprover}</p>}
    </Dialog>
  )
}
