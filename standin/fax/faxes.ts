/*
 * Answers the requests that list, send, edit and delete a practice's faxes. Handlers get the
 * practice's records from withFax or withFaxAsAdmin, and those about one fax also go through a
 * lookup by id. Sending runs its cheap checks first, then builds the PDF, stores the fax as queued
 * and hands it to the carrier. Edits and deletions change the shared records in place and announce
 * the row afterwards.
 */
import { faxE164, formatPhone } from '#shared/clients/phone.ts'
import { FAX_LABELS, isSending, MAX_FAX_BYTES, MAX_FAX_PAGES } from '#shared/practice/fax.ts'
import { isRecordObject, oneOf, recordOf, textOf, textOrNull } from '#shared/values/read.ts'
import { dots } from '#shared/values/words.ts'
import { ok, refuse, type Answer, type Request, type Routes } from '#standin/router.ts'
import { type Caller, type World } from '#standin/world.ts'

import { addFax, transmit } from './carrier.ts'
import { withCover } from './faxPdfs.ts'
import {
  announce,
  keyVersionOf,
  sealedIn,
  storeOffice,
  withFax,
  withFaxAsAdmin,
  type FaxRow,
  type PracticeFax,
  type StoredFax,
} from './faxRecords.ts'

const MOST_IN_FLIGHT = 2

/**
 * The id breaks the tie between faxes created at the same moment. Cursors are compared as plain
 * text, so paging follows time only while created_at keeps one sortable format.
 */
const cursorOf = ({ created_at, id }: FaxRow) => `${created_at}|${id}`

/**
 * Wraps a handler about one fax. The search covers just the faxes of the practice passed in, so an
 * id from elsewhere gets the same 404 as one that doesn't exist.
 */
const ofFax =
  (handler: (fax: StoredFax, request: Request, practice: PracticeFax, caller: Caller) => Answer) =>
  (request: Request, practice: PracticeFax, caller: Caller) => {
    const fax = practice.faxes.find(({ row }) => row.id === request.params.fax)
    return fax ? handler(fax, request, practice, caller) : refuse(404, 'FAX_NOT_FOUND')
  }

export function faxRoutes(world: World): Routes {
  async function send({ body }: Request, practice: PracticeFax, { practiceId, person }: Caller): Promise<Answer> {
    const given = recordOf(body)
    const from = practice.numbers.find(({ id, status }) => id === given.fax_number_id && status === 'active')
    // Node skips characters that aren't base64 instead of throwing, so a damaged document isn't
    // noticed here but when withCover returns nothing.
    const [to, document] = [faxE164(textOf(given.to)), Buffer.from(textOf(given.pdf_b64), 'base64')]
    if (!from) return refuse(404, 'FAX_NUMBER_NOT_FOUND')
    if (!to) return refuse(422, 'INVALID_FAX_NUMBER')
    if (to === from.phone_number) return refuse(422, 'INVALID_FAX_NUMBER', {}, 'A number cannot fax itself.')
    if (!keyVersionOf(world, practiceId)) return refuse(409, 'NO_PRACTICE_KEY')
    if (document.length > MAX_FAX_BYTES) return refuse(413, 'PDF_TOO_LARGE')
    // With two faxes still sending, a third is refused until one of them leaves that state.
    if (practice.faxes.filter(({ row }) => isSending(row)).length >= MOST_IN_FLIGHT) {
      return refuse(429, 'FAX_TOO_MANY_IN_FLIGHT')
    }

    const { to_name, subject, note } = recordOf(given.cover)
    const practiceName = world.records.practices.find(({ id }) => id === practiceId)?.displayName
    const hasCover = isRecordObject(given.cover)
    const cover = [
      'FAX',
      `To: ${dots(textOf(to_name), formatPhone(to))}`,
      `From: ${dots(practiceName, formatPhone(from.phone_number))}`,
      textOf(subject),
      textOf(note),
      'This fax is confidential. If it reached you by mistake, tell the sender and destroy it.',
    ]
    // The page limit is compared with sheets.pages, which doesn't count the cover: page_count adds
    // one for it further down.
    const sheets = await withCover(document, hasCover ? cover : null)
    if (!sheets) return refuse(422, 'INVALID_PDF')
    if (sheets.pages > MAX_FAX_PAGES) return refuse(422, 'TOO_MANY_PAGES')

    // Saving the contact comes after the last refusal, so a refused fax leaves no contact behind.
    // An office that already has this number is left as it is, which also prevents duplicates.
    const office = sealedIn(world, practiceId, given.save_contact)
    if (office && !practice.offices.some(({ fax_number }) => fax_number === to)) {
      storeOffice(world, practiceId, { ...office, fax_number: to, source: 'sent' })
    }
    const fax = addFax(world, practiceId, {
      number: to,
      pdf: sheets.file,
      fax_number_id: from.id,
      direction: 'outbound',
      status: 'queued',
      page_count: sheets.pages + Number(hasCover),
      cover_page: hasCover,
      created_by: person.sub,
    })
    transmit(world, practiceId, fax)
    return { status: 201, body: { data: fax.row } }
  }

  const change = ofFax(({ row }, { body }, _practice, { practiceId, person }) => {
    const given = recordOf(body)
    const sealed = sealedIn(world, practiceId, given.label_text)
    const hash = textOrNull(recordOf(given.label_text).hash)
    // A custom name needs both its sealed text and its hash, because the label list groups names
    // by hash.
    const text = sealed && hash ? { ...sealed, hash } : null
    if (given.label === 'other' && !text) return refuse(422, 'LABEL_TEXT_REQUIRED', {}, 'A custom name needs its text.')
    if (typeof given.done === 'boolean')
      Object.assign(row, { done: given.done, done_by: given.done ? person.sub : null })
    // The `in` checks tell a field that was left out, which stays unchanged, from one sent as
    // null.
    if ('contact_id' in given) row.contact_id = textOrNull(given.contact_id)
    // Label and text change together: moving from a custom name to another label without text
    // clears the old text.
    if ('label' in given) Object.assign(row, { label: oneOf(FAX_LABELS, given.label), label_text: text })
    announce(world, practiceId, row, { status: 'updated' })
    return ok({ data: row })
  })

  const remove = ofFax((fax, _request, { faxes }, { practiceId }) => {
    if (isSending(fax.row)) return refuse(409, 'FAX_STILL_SENDING')
    // Splicing changes the practice's own list, where a filtered copy would leave the fax in the
    // records.
    faxes.splice(faxes.indexOf(fax), 1)
    announce(world, practiceId, fax.row, { status: 'deleted' })
    return ok()
  })

  return {
    'GET /faxes': withFax(world, ({ query }, { faxes }) => {
      // A limit of 500 becomes 100; a missing, zero or non-numeric one becomes 50.
      const [cursor, limit] = [query.get('cursor'), Math.min(100, Number(query.get('limit')) || 50)]
      const rows = faxes
        .map(({ row }) => row)
        .filter((row) => !cursor || cursorOf(row) < cursor)
        .sort((one, other) => (cursorOf(one) < cursorOf(other) ? 1 : -1))
      // With 51 rows and a limit of 50, the cursor is that of the 50th row, and the next page
      // starts strictly below it. With exactly 50 rows there is no cursor, so no empty page
      // follows.
      const last = rows.length > limit && rows[limit - 1]
      return ok({ items: rows.slice(0, limit), next_cursor: last ? cursorOf(last) : null })
    }),
    'POST /faxes': withFax(world, send),
    'GET /faxes/:fax': withFax(
      world,
      ofFax(({ row }) => ok({ data: row })),
    ),
    'PATCH /faxes/:fax': withFax(world, change),
    'DELETE /faxes/:fax': withFaxAsAdmin(world, remove),
    'GET /faxes/:fax/file': withFax(
      world,
      ofFax(({ file }) => (file ? ok({ data: file }) : refuse(409, 'FAX_FILE_NOT_READY'))),
    ),
    'GET /faxes/:fax/confirmation': withFax(
      world,
      ofFax(({ confirmation }) => (confirmation ? ok({ data: confirmation }) : refuse(404, 'FAX_FILE_MISSING'))),
    ),
    'GET /fax/labels': withFax(world, (_request, { faxes }) => {
      const texts = faxes.flatMap(({ row }) => row.label_text ?? [])
      // The map leaves one text per hash, the last one found, and uses counts the faxes that share
      // it.
      const counted = [...new Map(texts.map((text) => [text.hash, text])).values()].map((text) => ({
        ...text,
        uses: texts.filter(({ hash }) => hash === text.hash).length,
      }))
      // A name used once isn't listed. Names with three, one and two uses come back as three, two.
      return ok({ items: counted.filter(({ uses }) => uses > 1).sort((one, other) => other.uses - one.uses) })
    }),
  }
}
