// The fax carrier: it hands over what offices send, and takes a sent fax through its states.
import { randomUUID } from 'node:crypto'

import { isSending } from '#shared/practice/fax.ts'
import { timestamp, type World } from '#standin/world.ts'

import { pdfOf } from './faxPdfs.ts'
import { announce, faxOf, keyVersionOf, sealedToPractice, type FaxRow, type StoredFax } from './faxRecords.ts'

/**
 * A fax stays queued for one second and sending for four, so an ordinary send ends about five
 * seconds after transmit is called.
 */
const DIAL_MS = 1000
const TRANSMIT_MS = 4000

/**
 * Fields given here replace the defaults that addFax sets, because they are spread last into the
 * row.
 */
export interface NewFax extends Partial<FaxRow> {
  /** The other party's number. */
  number: string
  pdf?: Buffer
}

/** Stores a fax, by default a received one. Without a practice key, the carrier keeps its content. */
export function addFax(world: World, practiceId: string, { number, pdf, ...fields }: NewFax): StoredFax {
  const { faxes, numbers, offices } = faxOf(world, practiceId)
  // Sealing throws when the practice has no key, so the key is looked up first and null stands for
  // content that can't be sealed yet.
  const seal = (payload: unknown) =>
    keyVersionOf(world, practiceId) ? sealedToPractice(world, practiceId, payload) : null
  // Made before the row because the sealed file carries the same id.
  const id = randomUUID()
  const [contact, file] = [seal({ number }), pdf && seal({ type: 'fax', fax_id: id, pdf_b64: pdf.toString('base64') })]
  const row: FaxRow = {
    id,
    fax_number_id: numbers.find(({ status }) => status === 'active')?.id ?? null,
    direction: 'inbound',
    status: contact ? 'received' : 'pending_key',
    contact_sealed_b64: contact?.ciphertext_b64 ?? null,
    key_version: contact?.key_version ?? null,
    page_count: null,
    failure_code: null,
    has_file: !!file,
    has_confirmation: false,
    cover_page: false,
    contact_id: null,
    fax_contact_id: offices.find(({ fax_number }) => fax_number === number)?.id ?? null,
    label: null,
    label_text: null,
    done: false,
    done_by: null,
    created_by: null,
    created_at: timestamp(world),
    completed_at: null,
    escalated_at: null,
    ...fields,
  }
  // The file property is left out when there was no PDF or no key, in line with has_file being
  // false.
  const fax = { row, ...(file && { file }) }
  faxes.push(fax)
  announce(world, practiceId, row)
  return fax
}

/** Ends a send as "delivered" or with a failure code. */
export async function finishFax(world: World, practiceId: string, fax: StoredFax, outcome: string): Promise<void> {
  const { row } = fax
  // A fax that has already ended is left alone, so a timer that fires after an earlier finish
  // can't change its outcome.
  if (!isSending(row)) return
  if (outcome !== 'delivered') {
    Object.assign(row, { status: 'failed', failure_code: outcome, completed_at: timestamp(world) })
    return announce(world, practiceId, row, { recipient_subs: [row.created_by] })
  }
  // The confirmation is made and sealed before the status changes, so nobody is told of a delivery
  // whose confirmation isn't there yet. Sealing needs a practice key and throws without one.
  const pdf = await pdfOf([['Delivery confirmation', `Fax ${row.id}`, `Pages: ${row.page_count}`, timestamp(world)]])
  const confirmation = { type: 'fax_confirmation', fax_id: row.id, pdf_b64: pdf.toString('base64') }
  fax.confirmation = sealedToPractice(world, practiceId, confirmation)
  Object.assign(row, { status: 'delivered', has_confirmation: true, completed_at: timestamp(world) })
  announce(world, practiceId, row)
}

export function transmit(world: World, practiceId: string, fax: StoredFax): void {
  const practice = faxOf(world, practiceId)
  // Read now rather than when the timers fire, then reset, so a chosen outcome applies to this one
  // send and not to the next.
  const outcome = practice.nextOutcome
  practice.nextOutcome = 'delivered'
  setTimeout(() => {
    // The fax may have changed state during the dialling delay; only one still queued goes on.
    if (fax.row.status !== 'queued') return
    fax.row.status = 'sending'
    announce(world, practiceId, fax.row)
    // A held fax gets no second timer and stays in sending until finishFax is called. With unref,
    // a waiting timer doesn't keep the process running.
    if (outcome !== 'held') setTimeout(() => void finishFax(world, practiceId, fax, outcome), TRANSMIT_MS).unref()
  }, DIAL_MS).unref()
}
