import { UNKNOWN_ANSWER, type ServiceAnswer } from '#main/core/signedInRequest.ts'
import { faxE164 } from '#shared/clients/phone.ts'
import type {
  ClientOfFax,
  FaxAnswer,
  FaxFeatures,
  FaxRecord,
  FaxSendInput,
  FaxUpdate,
  NewClientFromFax,
  SentFax,
} from '#shared/practice/fax.ts'
import { createInTurn } from '#shared/values/inTurn.ts'
import { recordOf } from '#shared/values/read.ts'

import { bodyOf, hasRow, isNotFound, refused, rowOf, withKey, writeRefusal, type FaxCoreDeps } from './faxApi.ts'
import { createFaxContacts } from './faxContacts.ts'
import { createFaxNumbers } from './faxNumbers.ts'
import { createFaxReading, faxApiPath, FIRST_PAGE } from './faxReading.ts'
import { faxContactRecord, labelHashInput, tidyLabelText } from './faxRecords.ts'

/** Decisions that the service sends with a 429 or 5xx status. */
const SEND_REFUSALS = ['FAX_TOO_MANY_IN_FLIGHT', 'FAX_DAILY_LIMIT_REACHED', 'FAX_NOT_CONFIGURED']

type Changed = FaxAnswer<{ fax: FaxRecord }>

export type FaxCore = ReturnType<typeof createFaxCore>

export function createFaxCore(deps: FaxCoreDeps) {
  const { request, seal, matchHash, createPerson, sendOnce, repeated, earliestAt, guard, log } = deps
  const features: FaxFeatures = { contacts: true, labels: true, confirmation: true }
  const { faxOf, faxesOf, forget, clear, ...reading } = createFaxReading(deps, features)
  /** Faxes that a send from this computer has accounted for; no other send may adopt them. */
  const claimed = new Set<string>()
  const inTurn = createInTurn()

  async function patch(faxId: string, body: object): Promise<Changed> {
    const answer = await request(faxApiPath(faxId), { method: 'PATCH', body, usable: hasRow, repeatable: true })
    const fax = await faxOf(rowOf(answer))
    return fax ? { ok: true, fax } : writeRefusal(answer)
  }

  async function update(faxId: string, { done, contactId, label, labelText }: FaxUpdate): Promise<Changed> {
    const fields: Record<string, unknown> = { done, contact_id: contactId, label }
    if (label === 'other') {
      const text = tidyLabelText(labelText ?? '')
      if (!text) return refused('LABEL_TEXT_REQUIRED')
      fields.label_text = withKey(() => ({ ...seal(text), hash: matchHash(labelHashInput(text)) }))
      if (!fields.label_text) return refused('NO_PRACTICE_KEY')
    }
    const given = Object.entries(fields).filter(([, value]) => value !== undefined)
    if (given.length === 0) return refused('NOTHING_TO_CHANGE')
    const result = await patch(faxId, Object.fromEntries(given))
    if (result.ok) log('fax_updated', { faxId, fields: given.map(([name]) => name).join(',') })
    else log('fax_update_refused', { faxId, code: result.code })
    return result
  }

  async function createContact(faxId: string, input: NewClientFromFax): Promise<FaxAnswer<ClientOfFax>> {
    const created = await createPerson(input, faxId)
    if (!created.ok) return created
    const { personId, name } = created
    log('fax_contact_created_from_fax', { faxId })
    if (!input.attach) return { ...created, fax: null }
    const attached = await patch(faxId, { contact_id: personId })
    return attached.ok ? { ...created, ...attached } : { ...attached, extra: { personId, name } }
  }

  async function remove(faxId: string): Promise<FaxAnswer> {
    const answer = await request(faxApiPath(faxId), { method: 'DELETE' })
    if (answer.outcome !== 'done' && !isNotFound(answer, 'FAX_NOT_FOUND')) return writeRefusal(answer)
    forget(faxId)
    log('fax_deleted', { faxId })
    return { ok: true }
  }

  function sendBody({ faxNumberId, pdfB64, cover, toName, saveContact }: FaxSendInput, to: string) {
    const name = toName?.trim().slice(0, 120)
    const office = saveContact && features.contacts && faxContactRecord({ ...saveContact, faxNumber: to })
    const sealedOffice = office && withKey(() => seal(office))
    return {
      fax_number_id: faxNumberId,
      to,
      pdf_b64: pdfB64,
      cover:
        cover && (cover.toName || cover.subject || cover.note)
          ? { to_name: cover.toName || null, subject: cover.subject || null, note: cover.note || null }
          : null,
      ...(name && { to_name: name }),
      ...(sealedOffice && { save_contact: sealedOffice }),
    }
  }

  /** Looks for the fax that a request without an answer created. */
  async function findSent(faxNumberId: string, to: string, since: number): Promise<ServiceAnswer | null> {
    const { items } = bodyOf(await request(FIRST_PAGE))
    if (!Array.isArray(items)) throw new Error('FAXES_NOT_READ')
    // The service may round its times down to a second.
    const earliest = earliestAt(since) - 1000
    const candidates = (await faxesOf(items)).filter(
      (fax) => fax.mine && fax.faxNumberId === faxNumberId && fax.createdAt >= earliest && !claimed.has(fax.id),
    )
    const found = candidates.findLast(({ number }) => number === to)
    if (!found && candidates.some(({ number }) => number === null)) throw new Error('FAX_RECIPIENT_UNREADABLE')
    const data = found && items.find((row) => recordOf(row).id === found.id)
    return data ? { status: 201, outcome: 'done', data: { data } } : null
  }

  async function post(body: object): Promise<ServiceAnswer> {
    const answer = await request('/faxes', { method: 'POST', body, refusals: SEND_REFUSALS, usable: hasRow })
    // An error that comes with the record of the failed attempt leaves no doubt about the outcome.
    return answer.outcome === 'unknown' && hasRow(answer.data) ? { ...answer, outcome: 'refused' } : answer
  }

  async function send(input: FaxSendInput): Promise<FaxAnswer<SentFax>> {
    const to = faxE164(input.to)
    if (!to) return refused('INVALID_FAX_NUMBER')
    if (!input.pdfB64) return refused('INVALID_PDF')
    const isCurrent = guard()
    // Its own send may still be unsettled here. Found in place of the repeat, it would count as sent.
    if (input.failedId) claimed.add(input.failedId)
    const { subject = null, note = null } = input.cover ?? {}
    const answer = await sendOnce(
      {
        operation: 'fax',
        target: to,
        // Without the cover page: it is on by itself for the first fax to a number, and off once that one has gone out.
        content: [input.faxNumberId, input.pdfB64],
        ...((subject || note) && { added: [subject, note] }),
        outlivesRestart: true,
      },
      () => null,
      // One at a time to each number, so that a lost send can't adopt the fax of one that is still unanswered.
      () => inTurn(to, async () => (isCurrent() ? post(sendBody(input, to)) : UNKNOWN_ANSWER)),
      async ({ at }) => (isCurrent() ? findSent(input.faxNumberId, to, at) : null),
    )
    // The next practice's session must not carry this one's pages, client or label.
    if (!isCurrent()) return refused('UNKNOWN')
    const fax = await faxOf(recordOf(answer.data).data)
    if (fax) claimed.add(fax.id)
    const sent = fax && (await describe(fax, input))
    // From here on there is a newer record of it, also if the repeat has failed. Sent again from both, it would arrive twice.
    if (fax && input.failedId && (await patch(input.failedId, { done: true })).ok) repeated(input.failedId)
    if (sent && answer.status === 201) {
      log('fax_send_accepted', { faxId: sent.fax.id })
      return { ok: true, ...sent }
    }
    const refusal = writeRefusal(answer, 'FAX_SEND_FAILED')
    log('fax_send_refused', { code: refusal.code })
    // A failed attempt keeps its client too, so that "Send again" starts with it.
    return sent ? { ...refusal, extra: { ...refusal.extra, fax: sent.fax } } : refusal
  }

  async function describe(fax: FaxRecord, { contactId, label, labelText }: FaxSendInput): Promise<SentFax> {
    const labelled = label && (label !== 'other' || labelText?.trim())
    if (!contactId && !labelled) return { fax }
    const updated = await update(fax.id, { ...(contactId && { contactId }), ...(labelled && { label, labelText }) })
    return updated.ok ? { fax: updated.fax } : { fax, attachFailed: true }
  }

  return {
    ...reading,
    ...createFaxContacts(deps, features),
    ...createFaxNumbers(deps),
    setDone: (faxId: string, done: boolean) => patch(faxId, { done }),
    update,
    createContact,
    remove,
    send,
    clear: () => {
      clear()
      claimed.clear()
    },
  }
}
