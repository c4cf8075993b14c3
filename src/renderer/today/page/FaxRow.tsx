/*
 * Turns one fax into a row of the day's spine. Its direction picks the button: an outbound fax is
 * sent again, any other is opened, while the row itself opens the fax in both cases. Contacts,
 * clients, fax numbers and users are read from hooks only to word the title and subtitle.
 */
import { useMemo } from 'react'

import { FAX_COPY } from '#renderer/fax/model/faxCopy.ts'
import { clientNamesByNumber, faxContactOf, faxNumberName, todayFaxCheckable } from '#renderer/fax/model/faxRules.ts'
import { faxTitle, faxTodaySubtitle } from '#renderer/fax/model/faxWords.ts'
import { useFaxAction } from '#renderer/fax/model/useFaxAction.ts'
import { useFaxContacts } from '#renderer/fax/model/useFaxContacts.ts'
import { saveDone, useFaxes } from '#renderer/fax/model/useFaxes.ts'
import { useFaxNumbers } from '#renderer/fax/model/useFaxNumbers.ts'
import { useFaxPeople } from '#renderer/fax/model/useFaxPeople.ts'
import { startResend } from '#renderer/fax/send/startResend.ts'
import { spineWhen } from '#renderer/today/day/dayModel.ts'
import { faxRoute, type FaxRecord } from '#shared/practice/fax.ts'
import { FaxIcon } from '#ui/icons/icons.ts'
import { SpineAction } from '#ui/spine/SpineAction.tsx'
import { SpineRow } from '#ui/spine/SpineRow.tsx'

import type { RowContext } from './useRowNames.ts'

/** A new fax, or a send that failed. */
export function FaxRow({ fax, context: { now, onNavigate } }: { fax: FaxRecord; context: RowContext }) {
  const { features } = useFaxes()
  const contacts = useFaxContacts()
  const { numbers, released } = useFaxNumbers()
  const { people, users } = useFaxPeople()
  // Rebuilt only when `people` changes, not on each render of the row.
  const clientsByNumber = useMemo(() => clientNamesByNumber(people), [people])
  const markDone = useFaxAction(saveDone, { failure: 'Couldn’t mark the fax done. Try again.' })
  const sendAgain = useFaxAction(startResend, {
    failure: 'Couldn’t open the fax to send it again. Try again from Faxes.',
  })

  // Only the direction is tested, so whoever passes an outbound fax must already know that its
  // send failed.
  const failedSend = fax.direction === 'outbound'
  // Falsy for an incoming fax and for one's own, which leaves out the sender. A sender who isn't
  // among the users becomes "a teammate".
  const sender = failedSend && !fax.mine && fax.createdBy
  const title = faxTitle(fax, { faxContacts: contacts.items, clientsByNumber })
  // Without a match the resend gets no office name, and the subtitle may call the office unknown,
  // provided that contacts are available at all.
  const office = faxContactOf(fax, contacts.items)
  const open = () => onNavigate(faxRoute(fax))
  const resend = () => sendAgain.run(fax, { officeName: office?.name })
  // The receiving number is named only when there are several to tell apart. A fax that can't be
  // checked off gets no onDone.
  return (
    <SpineRow
      id={`fax:${fax.id}`}
      {...(fax.createdAt ? spineWhen(fax.createdAt, now) : null)}
      status="attention"
      icon={FaxIcon}
      title={title}
      subtitle={faxTodaySubtitle(fax, {
        isUnknownOffice: !office && features.contacts && contacts.status !== 'unsupported',
        toNumberName: numbers.length > 1 ? faxNumberName(fax.faxNumberId, numbers, released) : null,
        sentBy: sender ? (users.find(({ id }) => id === sender)?.name ?? 'a teammate') : null,
      })}
      onOpen={open}
      openLabel={`${title}. Open fax`}
      action={
        <SpineAction disabled={sendAgain.busy} onClick={failedSend ? resend : open}>
          {failedSend ? FAX_COPY.sendAgain : 'Open'}
        </SpineAction>
      }
      onDone={todayFaxCheckable(fax) ? async () => void (await markDone.attempt(fax, true)) : undefined}
      doneLabel={failedSend ? 'Dismissed' : FAX_COPY.doneToast}
    />
  )
}
