/*
 * Shows one fax contact: its numbers, note and referrals on top, the faxes exchanged with it
 * below. The history is not fetched for the contact; it is picked out of the faxes the page model
 * already holds, while a separate hook reports whether older ones are still being read or have
 * failed. Those two flags decide what stands under the history. Editing and opening a fax are
 * handed to the parent, and sending starts with this contact's id and number filled in.
 */
import { ShowOlder } from '#renderer/data/reading/ShowOlder.tsx'
import { FaxPane, Line, Quiet, Row, Rows } from '#renderer/fax/FaxPane.tsx'
import { FaxSpine } from '#renderer/fax/list/FaxRows.tsx'
import type { FaxesPageModel } from '#renderer/fax/list/useFaxesPage.ts'
import { FAX_COPY, FAX_KIND_WORDS } from '#renderer/fax/model/faxCopy.ts'
import { isWith, referredClients } from '#renderer/fax/model/faxRules.ts'
import { faxClock, faxContactAdded, labelWords, pagesText } from '#renderer/fax/model/faxWords.ts'
import { loadOlderFaxes, useOlderFaxes } from '#renderer/fax/model/useFaxes.ts'
import { openSendFax } from '#renderer/fax/send/openSendFax.ts'
import { formatPhone } from '#shared/clients/phone.ts'
import type { FaxContact, FaxRecord } from '#shared/practice/fax.ts'
import { dots, plural } from '#shared/values/words.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { FaxIcon, SendIcon } from '#ui/icons/icons.ts'
import { SpineRow } from '#ui/spine/SpineRow.tsx'

/**
 * The page model supplies the faxes, the people, the current time and the client names, so the
 * pane agrees with the list it was opened from.
 */
export interface FaxContactDetailProps {
  contact: FaxContact
  page: FaxesPageModel
  onEdit: () => void
  onOpenFax: (fax: FaxRecord) => void
}

/**
 * An inbound fax reads as received whatever its status. An outbound one that is neither delivered
 * nor failed reads as sending, so a new status would fall there too. A failed fax of 3 pages joins
 * 'Sent', the client, 'didn’t go through' and the page count.
 */
function historyLine({ direction, status, pages }: FaxRecord, client: string | null): string {
  if (direction === 'inbound') return dots('Received', client, pagesText(pages))
  const outcome = status === 'delivered' ? 'delivered' : status === 'failed' ? 'didn’t go through' : 'sending'
  return dots('Sent', client, outcome, pagesText(pages))
}

export function FaxContactDetail({ contact, page, onEdit, onOpenFax }: FaxContactDetailProps) {
  const { id, name, faxNumber, phone, note } = contact
  // An empty history counts as "no faxes" only once nothing older is being read and no read has
  // failed. Until then, the searching text or the retry below takes the place of that message.
  const older = useOlderFaxes(true)
  // The filter keeps the order of the page's list, and nothing is sorted here, though the labels
  // promise newest first.
  const history = page.faxes.items.filter((fax) => isWith(contact, fax))
  // The count covers all referred clients, while at most three names are shown: with 5 clients the
  // line says 5 and lists the first three. The row waits for `peopleLoaded`, since a count of 0
  // before that would wrongly read as "No clients yet".
  const { count, names } = referredClients(contact, page.people, page.now)
  const referred =
    count > 0 ? dots(`${plural(count, 'client')} this year`, names.slice(0, 3).join(', ')) : 'No clients yet'

  return (
    <FaxPane
      eyebrow={dots(FAX_COPY.faxContact, FAX_KIND_WORDS[contact.kind].toLowerCase())}
      title={name}
      meta={dots(`Fax ${formatPhone(faxNumber)}`, phone && `Phone ${formatPhone(phone)}`)}
    >
      <Line>
        <ActionButton look="filled" onClick={() => openSendFax({ faxContactId: id, to: faxNumber })}>
          <SendIcon size={16} />
          {FAX_COPY.sendFax}
        </ActionButton>
        <ActionButton onClick={onEdit}>Edit</ActionButton>
      </Line>
      <Rows>
        {page.peopleLoaded && <Row label="Referred to you">{referred}</Row>}
        {note && <Row label="Note">{note}</Row>}
        <Row label="Added">{faxContactAdded(contact)}</Row>
      </Rows>
      <div>
        <Line>
          <b role="heading" aria-level={3}>
            {FAX_COPY.title}
          </b>
          <Quiet>Newest first</Quiet>
        </Line>
        {history.length === 0 ? (
          !older.reading && !older.failed && <Quiet>No faxes with {name} yet.</Quiet>
        ) : (
          <FaxSpine label={`Faxes with ${name}, newest first`} faxes={history} now={page.now}>
            {(fax) => (
              <SpineRow
                key={fax.id}
                id={`history ${fax.id}`}
                {...faxClock(fax)}
                kind="visit"
                icon={FaxIcon}
                title={labelWords(fax) ?? 'Fax'}
                subtitle={historyLine(fax, page.clientNameOf(fax))}
                onOpen={() => onOpenFax(fax)}
              />
            )}
          </FaxSpine>
        )}
        {older.reading && <Quiet>{FAX_COPY.searching}</Quiet>}
        {older.failed && <ShowOlder what="faxes" load={loadOlderFaxes} />}
      </div>
    </FaxPane>
  )
}
