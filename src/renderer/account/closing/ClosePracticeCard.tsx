/*
 * Lets an owner ask for the practice to be closed. The card shows either the filed request with
 * its date or a button that opens a confirmation, where the practice name must be typed. A filed
 * request goes straight into the shared close status, which swaps the card's text and takes the
 * dialog away. The dialog can also open by itself when another screen has set openCloseOnArrival
 * before coming here.
 */
import { useEffect, useState } from 'react'

import { useSaved } from '#renderer/account/settings/useSaved.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import type { ShellProps } from '#renderer/frame/shell/feature.ts'
import { useCloseStatus } from '#renderer/frame/shell/useCloseStatus.ts'
import type { CloseRequest } from '#shared/account/account.ts'
import { ConfirmDanger } from '#ui/dialogs/ConfirmDanger.tsx'
import { LinkButton } from '#ui/LinkButton.tsx'
import { SettingsRow } from '#ui/page/SettingsRow.tsx'
import { SettingsSection } from '#ui/page/SettingsSection.tsx'

import { closeDates, numbersPhrase, onDay, sameName } from './closingRules.ts'
import { openCloseOnArrival } from './openCloseOnArrival.ts'

/** For the practice's owner only. */
export function ClosePracticeCard({ practiceName, lines }: Pick<ShellProps, 'practiceName' | 'lines'>) {
  const saved = useSaved()
  const status = useCloseStatus()
  // Passes the getter itself, so React calls it for the first render and ignores the flag
  // afterwards.
  const [open, setOpen] = useState(openCloseOnArrival.get)
  // Clears the flag once the first render has read it; otherwise the dialog would open again on
  // the next visit to this section.
  useEffect(() => openCloseOnArrival.reset(), [])
  // While the status is still unread this is undefined, and the card looks as if nothing had been
  // requested.
  const request = status.data

  // onDay brings its own leading space, so a date that can't be read leaves "Close requested."
  // with no gap before the full stop.
  return (
    <SettingsSection>
      <SettingsRow
        label="Close this practice"
        description={
          request
            ? `Close requested${onDay(request.requested_at)}. Kivo will contact you before anything stops. Until then, everything keeps working.`
            : 'Your plan stops now. Lines are released after 30 days, and you can export for 90 days.'
        }
        control={
          !request && (
            <LinkButton tone="urgent" onClick={() => setOpen(true)}>
              Close…
            </LinkButton>
          )
        }
      />
      {open && !request && (
        <CloseModal
          practiceName={practiceName}
          numbers={lines.length}
          onClose={() => setOpen(false)}
          onDone={(filed) => {
            // Setting the request is what removes the dialog and the Close button, since both need
            // request to be empty; open itself is left as it was.
            status.set(filed)
            saved()
          }}
        />
      )}
    </SettingsSection>
  )
}

interface CloseModalProps {
  practiceName: string
  /**
   * How many numbers will be released; used for the wording of the consequences.
   */
  numbers: number
  onClose: () => void
  onDone: (request: CloseRequest) => void
}

function CloseModal({ practiceName, numbers, onClose, onDone }: CloseModalProps) {
  // Worked out once when the dialog mounts, so the promised dates don't change if the dialog stays
  // open past midnight.
  const [{ released, exportUntil }] = useState(() => closeDates(new Date()))
  // Sends the text as the person typed it, which may differ from practiceName in case, spacing or
  // apostrophes because sameName accepts those.
  const send = useAction((typed: string) => window.kivo.account.requestClose(typed), {
    check: ['account'],
    inline: true,
    onDone,
  })
  return (
    <ConfirmDanger
      open
      title={`Close ${practiceName}?`}
      consequences={[
        'Your plan stops today. You won’t be charged again.',
        `Calls and texts stop today. ${numbersPhrase(numbers)} released on ${released}. Moving a number to another provider? Start before then.`,
        '911 calls from Kivo stop when the numbers are released.',
        `Everyone on your team is signed out. Export stays open until ${exportUntil}. After that, your practice data is deleted from Kivo.`,
        'Billing, tax and audit records are kept as the law requires. They hold no client details.',
      ]}
      confirmText={practiceName}
      field={{ label: 'Type the practice name to confirm', placeholder: practiceName, matches: sameName }}
      confirmLabel="Close practice"
      cancelLabel="Export first"
      busyLabel="Sending…"
      hint="This sends your request to Kivo. Kivo confirms with you before the practice closes."
      error={send.error}
      onConfirm={send.attempt}
      onCancel={onClose}
    />
  )
}
