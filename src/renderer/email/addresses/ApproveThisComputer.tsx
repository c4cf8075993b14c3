import { useState } from 'react'

import { ApprovalDialog } from '#renderer/frame/link/ApprovalDialog.tsx'
import { Banner } from '#ui/Banner.tsx'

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
      {asking && (
        <ApprovalDialog noApprover={COPY.noApprover} onClose={() => setAsking(false)} onApproved={onApproved} />
      )}
    </>
  )
}
