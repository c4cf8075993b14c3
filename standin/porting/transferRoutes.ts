/*
 * Builds the routes by which an admin brings a number in, from the first check through details,
 * letter and bill to sending, correcting and cancelling. The wrappers narrow step by step: an
 * admin, then a request of the caller's practice, then one that may be edited now. Handlers change
 * the stored transfer in place and answer through told, which works out anew what is missing and
 * whether the letter still fits. A request can be sent, or sent again, only when nothing is
 * missing.
 */
import { randomUUID } from 'node:crypto'

import { toUsE164 } from '#shared/clients/phone.ts'
import { BILL_TYPES } from '#shared/lines/porting.ts'
import { listOf, oneOf, recordOf, textOf, textOrNull } from '#shared/values/read.ts'
import { emergencyRecords } from '#standin/emergencyAddresses.ts'
import { isAdmin, lineRecords } from '#standin/lines.ts'
import { ok, refuse, type Answer, type Handler, type Request, type Routes } from '#standin/router.ts'
import { signedIn, timestamp, type Caller, type World } from '#standin/world.ts'

import {
  letterText,
  lookUp,
  missingOf,
  setStage,
  startTransfer,
  transferAnswer,
  transfersOf,
  type Transfer,
} from './transfers.ts'

/**
 * What a PATCH may write into the transfer's details as given. The account number and the PIN
 * aren't in the list because only traces of them are kept.
 */
const DETAILS = [
  'btn',
  'other_numbers_stay',
  'new_billing_phone_number',
  'entity_name',
  'auth_person_name',
  'auth_person_title',
  'service_address',
  'authorized_username',
] as const
/**
 * What a PATCH may write on the transfer itself. Stage and status are in neither list, so a client
 * can't move a request on by editing it.
 */
const FIELDS = ['carrier_name', 'source', 'source_variant', 'answer_subs', 'emergency_address_id', 'owner_sub'] as const

/**
 * Case and extra spaces don't count, so "  ana   LEE " equals "Ana Lee". A missing middle initial
 * or accent does count.
 */
const sameName = (one: string, other: string) =>
  one.trim().replace(/\s+/g, ' ').toLowerCase() === other.trim().replace(/\s+/g, ' ').toLowerCase()

const told = (transfer: Transfer): Answer => ok({ data: transferAnswer(transfer) })

/** Bringing a number in: the request as the service keeps it until it is sent, and again while it is corrected. */
export function transferRoutes(world: World): Routes {
  const asAdmin = (handler: (request: Request, caller: Caller) => Answer): Handler =>
    signedIn(world, (request, caller) =>
      isAdmin(world, caller) ? handler(request, caller) : refuse(403, 'ADMIN_REQUIRED', {}, 'Only admins can do this.'),
    )

  const ofTransfer = (handler: (transfer: Transfer, request: Request, caller: Caller) => Answer): Handler =>
    asAdmin((request, caller) => {
      const transfer = transfersOf(world, caller.practiceId).find(({ port_id }) => port_id === request.params.id)
      return transfer ? handler(transfer, request, caller) : refuse(404, 'PORT_NOT_FOUND', {}, 'This request is gone.')
    })

  // Only a draft or a request sent back for corrections may change; in other stages the handler
  // isn't called.
  const whileOpen = (handler: (transfer: Transfer, request: Request, caller: Caller) => Answer): Handler =>
    ofTransfer((transfer, request, caller) =>
      transfer.stage === 'draft' || transfer.stage === 'needs_corrections'
        ? handler(transfer, request, caller)
        : refuse(409, 'PORT_NOT_EDITABLE', {}, 'The carrier is working on this request, so it can’t be changed now.'),
    )

  // Names are gathered only while corrections are due, and the Set keeps each one once: saving
  // "btn" twice lists it once. For a draft only the time of the change is noted. sendBack empties
  // the list for the next round.
  function changed(transfer: Transfer, ...names: string[]): void {
    transfer.updated_at = timestamp(world)
    if (transfer.stage === 'needs_corrections') {
      transfer.changes_since_exception = [...new Set([...transfer.changes_since_exception, ...names])]
    }
  }

  return {
    'POST /lines/port/check': asAdmin(({ body }) => {
      const phone_number = toUsE164(textOf(recordOf(body).phone_number))
      if (!phone_number) return refuse(422, 'INVALID_NUMBER', {}, 'Enter a 10-digit US phone number.')
      const found = lookUp(phone_number)
      const own = lineRecords(world).some(({ number }) => number === phone_number)
      const reason = own ? 'already_on_kivo' : found.portable ? null : 'no_agreement'
      const message = own
        ? 'This number is already on Kivo.'
        : 'Its phone company is in a rural area where numbers can’t be moved yet.'
      // portable must come after the spread to override what the lookup found. A number ending in
      // 2 is portable by the lookup, but if it is already on Kivo the answer has portable false
      // and the reason already_on_kivo. Without a reason, the message is null too.
      return ok({ data: { phone_number, ...found, portable: !reason, reason, message: reason && message } })
    }),

    'POST /lines/port': asAdmin(({ body }, { practiceId, person }) => {
      const given = recordOf(body)
      const phone_number = toUsE164(textOf(given.phone_number))
      const display_name = textOf(given.display_name).trim()
      if (!phone_number || !display_name) return refuse(422, 'INVALID_REQUEST')
      // Anything other than "fax" counts as voice, and voice is the kind that needs the emergency
      // calling notice acknowledged first.
      const kind = given.kind === 'fax' ? 'fax' : 'voice'
      if (kind === 'voice' && !emergencyRecords(world, practiceId).acknowledged) return refuse(409, 'E911_ACK_REQUIRED')
      // A request that is done, cancelled or expired doesn't count as open, so the same number can
      // be tried again after a cancellation.
      const open = transfersOf(world, practiceId).some(
        (one) => one.phone_number === phone_number && !['done', 'cancelled', 'expired'].includes(one.stage),
      )
      if (open) return refuse(409, 'PORT_EXISTS', {}, 'This number is already being moved. Open its request in Lines.')
      return told(startTransfer(world, practiceId, person.sub, { phone_number, display_name, kind }))
    }),

    'GET /lines/ports': asAdmin((_request, { practiceId }) =>
      ok({ data: transfersOf(world, practiceId).map(transferAnswer) }),
    ),
    'GET /lines/port/:id': ofTransfer(told),

    'PATCH /lines/port/:id': whileOpen((transfer, { body }) => {
      const given = recordOf(body)
      const account = textOrNull(given.account_number)
      // Neither secret is stored. An account number 12345678 leaves only account_number_set and
      // the last four, 5678, and a PIN leaves a flag and a time. Spreading null adds nothing, so a
      // PATCH without them keeps what is on file.
      const secrets = {
        ...(account && { account_number_set: true, account_number_last4: account.slice(-4) }),
        ...(textOrNull(given.pin) && { pin_set: true, pin_saved_at: timestamp(world) }),
      }
      // Tests whether the name was sent, not whether it has a value: a field sent as null clears
      // the stored one, and a field left out stays as it is.
      const only = (names: readonly string[]) =>
        Object.fromEntries(names.flatMap((name) => (name in given ? [[name, given[name]]] : [])))
      Object.assign(transfer.details, only(DETAILS), secrets)
      Object.assign(transfer, only(FIELDS))
      // Passes on the names of the given fields, not their values, so the PIN itself doesn't end
      // up in the list.
      changed(transfer, ...Object.keys(given))
      return told(transfer)
    }),

    'GET /lines/port/:id/loa': ofTransfer((transfer) => {
      // The letter names its signer, so without one its text would read "null is authorized".
      const must_sign_as = transfer.details.auth_person_name
      if (!must_sign_as) return refuse(409, 'SIGNER_REQUIRED', {}, 'Say first who signs for the account.')
      return ok({ data: { must_sign_as, paragraphs: letterText(transfer).split('\n') } })
    }),

    'POST /lines/port/:id/loa': whileOpen((transfer, { body }, { person }) => {
      const given = recordOf(body)
      const typed_name = textOf(given.typed_name)
      const drawn = given.signature_style === 'drawn'
      // Only the boolean true is consent; a string such as "true" is refused.
      if (given.consent !== true) return refuse(422, 'CONSENT_REQUIRED')
      if (!sameName(typed_name, transfer.details.auth_person_name ?? ''))
        return refuse(422, 'SIGNATURE_NAME_MISMATCH', {}, 'The letter must be signed by the authorized person.')
      if (drawn && listOf(given.signature_strokes).length === 0) return refuse(422, 'SIGNATURE_REQUIRED')
      const signed = { typed_name, signed_at: timestamp(world), signed_by_email: person.email }
      // Keeps the exact text that was signed. missingOf compares it with a freshly made one, so
      // changing the service address afterwards brings "loa" back among the missing steps.
      transfer.letter = { ...signed, text: letterText(transfer) }
      changed(transfer, 'loa')
      return told(transfer)
    }),

    'POST /lines/port/:id/bill': whileOpen((transfer, { body }) => {
      const { filename, mime, data_b64, document_type } = recordOf(body)
      if (!Object.values(BILL_TYPES).includes(textOf(mime)) || !data_b64) return refuse(422, 'INVALID_DOCUMENT')
      // Takes the place of an earlier bill. Only these facts are kept, not the file's data, and
      // any document type other than "screenshot" is noted as "bill".
      transfer.bill = {
        uploaded: true,
        filename: textOf(filename),
        uploaded_at: timestamp(world),
        document_type: oneOf(['screenshot'], document_type) ?? 'bill',
      }
      changed(transfer, 'bill')
      return told(transfer)
    }),

    'POST /lines/port/:id/submit': ofTransfer((transfer, _request, { practiceId }) => {
      // A request sent back for corrections is refused here too; it goes through resubmit, which
      // keeps its submitted_at and support_key.
      if (transfer.stage !== 'draft') return refuse(409, 'ALREADY_SENT', {}, 'This request was already sent.')
      if (missingOf(transfer).length > 0) return refuse(409, 'NOT_READY', {}, 'Finish the remaining steps first.')
      const { default_id } = emergencyRecords(world, practiceId)
      // A fax or toll-free number needs no emergency address. Other numbers need one of their own
      // or the practice's default.
      const hasAddress = transfer.kind === 'fax' || transfer.toll_free || transfer.emergency_address_id || default_id
      if (!hasAddress) return refuse(409, 'E911_ADDRESS_REQUIRED')
      setStage(world, transfer, 'with_carrier', {
        status: 'in-process',
        submitted_at: timestamp(world),
        support_key: `T-${randomUUID().slice(0, 6).toUpperCase()}`,
      })
      return told(transfer)
    }),

    'POST /lines/port/:id/resubmit': ofTransfer((transfer, { body }, _caller) => {
      if (transfer.stage !== 'needs_corrections') return refuse(409, 'NOTHING_TO_CORRECT')
      if (missingOf(transfer).length > 0) return refuse(409, 'NOT_READY', {}, 'Finish the remaining steps first.')
      // The note is added after the checks, so a refused attempt leaves no comment behind.
      addComment(transfer, recordOf(body).note)
      setStage(world, transfer, 'corrections_sent', { corrections: [], corrections_sent_at: timestamp(world) })
      return told(transfer)
    }),

    'POST /lines/port/:id/comments': ofTransfer((transfer, { body }) => {
      addComment(transfer, recordOf(body).body)
      return { status: 204 }
    }),

    'POST /lines/port/:id/cancel': ofTransfer((transfer) => {
      // Asks the same function that fills the client's answer, so what the client is told about
      // cancelling and what this route allows can't differ.
      const { can_cancel, cancel_blocked_reason } = transferAnswer(transfer)
      if (!can_cancel) return refuse(409, 'CANNOT_CANCEL', {}, cancel_blocked_reason ?? 'This request is closed.')
      // A draft has not reached a carrier, so it closes at once. A request that was sent waits in
      // "cancelling" until moveOn makes it "cancelled".
      setStage(world, transfer, transfer.stage === 'draft' ? 'cancelled' : 'cancelling')
      return told(transfer)
    }),
  }

  // A blank text adds nothing, so resubmitting without a note works, and the comments route still
  // answers 204. As a function declaration it can be called from the handlers above.
  function addComment(transfer: Transfer, value: unknown): void {
    const body = textOf(value).trim()
    if (body) transfer.comments?.push({ id: randomUUID(), body, from: 'you', created_at: timestamp(world) })
  }
}
