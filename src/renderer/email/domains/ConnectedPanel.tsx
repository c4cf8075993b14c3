/*
 * Shows that the domain is connected and lets the person send themselves a test e-mail. The test
 * runs through useAction, which supplies its busy flag and its error, while the local sent flag
 * records a success. The problem passed in and a failed test have separate error lines, so one
 * doesn't hide the other.
 */
import { useState } from 'react'

import { useAction } from '#renderer/data/saving/useAction.ts'
import { StepPanel } from '#renderer/email/StepPanel.tsx'
import { TEST_TEXT } from '#shared/email/emailDomains.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { GlobeCheckIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'

import { CONNECT_COPY as COPY, connectedFrom, connectedTitle } from './connectCopy.ts'
import type { DomainsApi } from './domainsApi.ts'

export interface ConnectedPanelProps {
  domain: string
  /** The practice's address on the domain; null while it isn't known. */
  address: string | null
  /** Why the address that the person chose isn't there. */
  problem: string | null
  api: Pick<DomainsApi, 'sendTest'>
  onClose: () => void
}

/**
 * With an address the title names it; while that is null it falls back to the domain, as in
 * "willow.example is connected".
 */
export function ConnectedPanel({ domain, address, problem, api, onClose }: ConnectedPanelProps) {
  const [sent, setSent] = useState(false)
  // A success sets sent, which disables the test button for as long as this panel stays mounted. A
  // failure leaves sent false, so the button can be pressed again.
  const test = useAction(() => api.sendTest(), {
    check: null,
    inline: true,
    failure: TEST_TEXT.failed,
    onDone: () => setSent(true),
  })
  return (
    <StepPanel
      phase="connected"
      badge={<GlobeCheckIcon size={22} />}
      title={address ? connectedFrom(address) : connectedTitle(domain)}
      buttons={
        <>
          <LinkButton disabled={test.busy || sent} onClick={test.run}>
            {test.busy ? COPY.testing : COPY.test}
          </LinkButton>
          <ActionButton look="filled" onClick={onClose}>
            {COPY.done}
          </ActionButton>
        </>
      }
    >
      <p>{COPY.connectedPanel}</p>
      <ErrorLine>{problem}</ErrorLine>
      {sent && <p role="status">{COPY.tested}</p>}
      <ErrorLine>{test.error}</ErrorLine>
    </StepPanel>
  )
}
