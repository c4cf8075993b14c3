import { useState } from 'react'

import { LinkWaiting } from '#renderer/frame/link/LinkWaiting.tsx'
import { useLinkRequest } from '#renderer/frame/link/useLinkRequest.ts'
import { Banner } from '#ui/Banner.tsx'
import { Dialog } from '#ui/dialogs/Dialog.tsx'

import { ADDRESSES_COPY as COPY } from './addressCopy.ts'

interface ApproveThisComputerProps {
  onApproved: () => void
}

/** After a forgotten password, the recovery code links a computer that only another device can approve for e-mail. */
export function ApproveThisComputer({ onApproved }: ApproveThisComputerProps) {
  const [asking, setAsking] = useState(false)
  return (
    <>
      <Banner title={COPY.notApproved} action="Ask for approval" onAction={() => setAsking(true)}>
        {COPY.notApprovedSub}
      </Banner>
      {asking && <AskDialog onClose={() => setAsking(false)} onApproved={onApproved} />}
    </>
  )
}

function AskDialog({ onClose, onApproved }: ApproveThisComputerProps & { onClose: () => void }) {
  const { state, request, send } = useLinkRequest(
    () => {},
    () => {
      onClose()
      onApproved()
    },
  )
  return (
    <Dialog title="Approve this computer" onClose={onClose}>
      {state.step !== 'removed' && <LinkWaiting state={state} why={null} onSendAgain={send} />}
      {request?.approver_devices?.length === 0 && <p role="alert">{COPY.noApprover}</p>}
    </Dialog>
  )
}
