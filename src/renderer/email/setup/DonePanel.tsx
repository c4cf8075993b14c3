/*
 * Closes a set-up that ended on the Kivo address by showing that address, with one button that
 * calls onClose.
 */
import { cleanLocalPart } from '#renderer/email/domains/domainNames.ts'
import { StepPanel } from '#renderer/email/StepPanel.tsx'
import { ActionButton } from '#ui/ActionButton.tsx'
import { MailIcon } from '#ui/icons/icons.ts'

import { doneLine, SETUP_COPY as COPY } from './setupCopy.ts'
import type { SetupState } from './setupReducer.ts'

export function DonePanel({ state, onClose }: { state: SetupState; onClose: () => void }) {
  // done can still be null, so the address is then built from the form: an entry that
  // cleanLocalPart empties shows as '…' before the @ and sharedDomain.
  const { done, localPart, sharedDomain } = state
  return (
    <StepPanel
      phase="done"
      badge={<MailIcon size={22} />}
      title={COPY.doneTitle}
      buttons={
        <ActionButton look="filled" onClick={onClose}>
          {COPY.doneAction}
        </ActionButton>
      }
    >
      <p>{doneLine(done?.address ?? `${cleanLocalPart(localPart) || '…'}@${sharedDomain}`)}</p>
      <p>{COPY.doneReplies}</p>
      {done?.name_held && <p role="status">{COPY.doneHeld}</p>}
    </StepPanel>
  )
}
