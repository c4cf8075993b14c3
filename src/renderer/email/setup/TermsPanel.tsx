/*
 * Lists the two documents with their versions and lets the person go on once canAccept agrees. The
 * tick is kept in the shared state through send, while the acceptance itself is left to onAccept,
 * whose outcome comes back as new state.
 */
import { Checkbox } from 'antd'
import type { Dispatch } from 'react'

import { StepPanel } from '#renderer/email/StepPanel.tsx'
import { ActionButton } from '#ui/ActionButton.tsx'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { LinkButton } from '#ui/LinkButton.tsx'

import { SETUP_COPY as COPY, SETUP_ERROR_TEXT, versionText } from './setupCopy.ts'
import { canAccept, type SetupAction, type SetupState } from './setupReducer.ts'

export interface TermsPanelProps {
  state: SetupState
  send: Dispatch<SetupAction>
  /**
   * Gets the address of the page to show, so the panel itself never navigates away from the
   * set-up.
   */
  open: (url: string) => void
  onAccept: () => void
  onClose: () => void
}

export function TermsPanel({ state, send, open, onAccept, onClose }: TermsPanelProps) {
  const { terms, termsUpdated, agreed, busy, error } = state
  // One row for one document. The label, version and address must belong together, since the
  // version beside the link tells the reader which text is being accepted.
  const page = (label: string, version: string, url: string) => (
    <li>
      <LinkButton onClick={() => open(url)}>{label}</LinkButton> {versionText(version)}
    </li>
  )
  return (
    <StepPanel
      phase="terms"
      title={COPY.termsTitle}
      buttons={
        <>
          <LinkButton onClick={onClose}>{COPY.cancel}</LinkButton>
          <ActionButton look="filled" disabled={!canAccept(state)} onClick={onAccept}>
            {busy ? COPY.settingUp : COPY.agreeButton}
          </ActionButton>
        </>
      }
    >
      <p>{termsUpdated ? COPY.termsUpdated : COPY.termsLead}</p>
      <ul>
        {page(COPY.termsLink, terms.terms_version, terms.terms_url)}
        {page(COPY.aupLink, terms.aup_version, terms.aup_url)}
      </ul>
      <Checkbox
        checked={agreed}
        disabled={busy}
        onChange={({ target }) => send({ type: 'tick', agreed: target.checked })}
      >
        {COPY.agree}
      </Checkbox>
      <ErrorLine>{error && SETUP_ERROR_TEXT[error]}</ErrorLine>
    </StepPanel>
  )
}
