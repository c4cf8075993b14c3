/*
 * Shows the consent script to be read to a client and records that they agreed on a given day. The
 * script comes from readScript through useLoad, and its version and payment coverage go back with
 * the record, which ties the consent to the words that were on screen. The button needs a script
 * that covers payments, a ticked box and a valid day that isn't in the future.
 */
import './recordConsentDialog.css'
import { Checkbox, Input } from 'antd'
import { useId, useState } from 'react'

import { CONTACTS_SPINE_COPY as COPY } from '#renderer/contacts/contactsCopy.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import type { PersonRecord } from '#shared/clients/contacts.ts'
import { formatPhone } from '#shared/clients/phone.ts'
import type { ConsentScript } from '#shared/practice/payments.ts'
import { dayOf, isDay } from '#shared/time/day.ts'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { useNow } from '#ui/useNow.ts'

import { AboutSub } from './AboutBlock.tsx'

export interface RecordConsentDialogProps {
  personId: string
  /**
   * The consent is for this one number, not for the contact's others.
   */
  number: string
  onRecorded: (contact: PersonRecord) => void
  onClose: () => void
}

/**
 * A failure can arrive as a normal answer with an error in it. Throwing makes useLoad see it as
 * failed, so the dialog shows the error rather than an endless loading line.
 */
async function readScript(): Promise<ConsentScript> {
  const answer = await window.kivo.payments.consentScript()
  if ('error' in answer) throw new Error(answer.error.code)
  return answer.script
}

export function RecordConsentDialog({ personId, number, onRecorded, onClose }: RecordConsentDialogProps) {
  const today = dayOf(useNow('day').getTime())
  // Just the starting value: if today changes while the dialog is open, the chosen date stays.
  const [date, setDate] = useState(today)
  const [attested, setAttested] = useState(false)
  // Keyed by this opening: a cached script could be replaced while someone is reading it aloud.
  const { data: script, failed } = useLoad({ key: ['payments', 'consentScript', useId()], load: readScript })

  // The script is an argument, so the version sent is that of the script passed by the click.
  const record = useAction(
    ({ version, covers_payments }: ConsentScript) =>
      window.kivo.people.recordConsent(personId, {
        number,
        scriptVersion: version,
        scriptCoversPayments: covers_payments,
        date,
      }),
    {
      check: ['contacts'],
      inline: true,
      failure: COPY.saveFailed,
      // The saved contact is handed over first, because closing removes this dialog. A failed save
      // does neither, so the date and the tick are still there for another try.
      onDone(saved) {
        onRecorded(saved)
        onClose()
      },
    },
  )
  // Day strings compare in date order: "2026-03-11" is later than "2026-03-10". The input's max
  // limits the picker, but a later date can still be typed. An empty date isn't later than today,
  // so it is left to isDay.
  const future = date > today

  return (
    <Dialog
      title="Record texting consent"
      busy={record.busy}
      error={record.error}
      action={{
        label: 'Record consent',
        busyLabel: 'Saving…',
        disabled: !script?.covers_payments || !attested || !isDay(date) || future,
        // The button is already disabled without a script, so this check mostly serves the type.
        onClick: () => script && record.run(script),
      }}
      onClose={onClose}
    >
      <div className="kivo-record-consent-dialog">
        <AboutSub>{formatPhone(number)}</AboutSub>
        {failed && <ErrorLine>Couldn’t load the consent script. Try again.</ErrorLine>}
        {!failed && !script && <p role="status">Loading the script…</p>}
        {script && (
          <div className="kivo-record-consent-dialog__field">
            <p>Read this to the client, word for word:</p>
            <blockquote className="kivo-record-consent-dialog__script">{script.text}</blockquote>
            <AboutSub>Script {script.version}</AboutSub>
            {!script.covers_payments && (
              <ErrorLine>This script doesn’t cover payment texts, so it can’t be recorded.</ErrorLine>
            )}
          </div>
        )}
        <label className="kivo-record-consent-dialog__field">
          Date they agreed
          <Input type="date" max={today} value={date} onChange={({ target }) => setDate(target.value)} />
        </label>
        {future && <ErrorLine>The date can’t be in the future.</ErrorLine>}
        <Checkbox disabled={!script} checked={attested} onChange={({ target }) => setAttested(target.checked)}>
          I read this to the client and they agreed.
        </Checkbox>
      </div>
    </Dialog>
  )
}
