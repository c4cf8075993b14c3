/*
 * Keeps the requests to bring numbers in and plays the carriers' side of them. A draft starts from
 * what the number lookup finds; what is still missing and whether the letter holds are not stored
 * but worked out from the transfer each time it is told. Stages change through setStage: by the
 * routes when the practice acts, and by moveOn and sendBack when the carriers do. The last move
 * creates the phone line or the fax number. All practices share one list, so each transfer carries
 * its practice's id.
 */
import { randomUUID } from 'node:crypto'

import { isTollFreeE164 } from '#shared/clients/phone.ts'
import type { PortCorrection, PortRecord, PortStage } from '#shared/lines/porting.ts'
import { DAY_MS } from '#shared/time/day.ts'
import { addFaxNumber } from '#standin/fax/faxRecords.ts'
import { changeLine, lineRecords, type Line } from '#standin/lines.ts'
import { timestamp, type World } from '#standin/world.ts'

/** What follows from the rest, and is worked out for each answer. */
type Derived = 'loa' | 'missing' | 'ready_to_submit' | 'can_cancel' | 'cancel_blocked_reason'

/** A request to bring a number in. The account number and the PIN are kept as "on file" only. */
export interface Transfer extends Omit<PortRecord, Derived> {
  practiceId: string
  /**
   * The text is the letter as it was signed, kept to be compared with what letterText gives now.
   */
  letter: { typed_name: string; signed_at: string; signed_by_email: string; text: string } | null
}

/**
 * The filtered array is new, but the transfers in it are the stored ones. Changing a transfer
 * therefore lasts, while pushing into this array would be lost; startTransfer pushes into the
 * shared list instead.
 */
export const transfersOf = (world: World, practiceId: string): Transfer[] =>
  world.feature<Transfer[]>('transfers', () => []).filter((one) => one.practiceId === practiceId)

/**
 * What the number lookup finds. The last digit decides: 0 to 2 are Verizon and 3 to 4 AT&T mobiles, 5 and 6 cable, 7 and 8
 * a wholesale network, as of an internet phone service, and 9 can't be moved.
 */
export function lookUp(phone: string) {
  const tollFree = isTollFreeE164(phone)
  const digit = Number(phone.at(-1))
  const names = ['CELLCO PARTNERSHIP DBA VERIZON - OR', 'NEW CINGULAR WIRELESS PCS, LLC - OR']
  const landlines = ['COMCAST PHONE OF OREGON, LLC - OR', 'BANDWIDTH.COM CLEC, LLC - OR']
  // Being toll-free goes before the digit: a toll-free number ending in 1 isn't a mobile and gets
  // its own carrier. The 9 still counts for it, as portable looks at the digit alone. For other
  // numbers, 4 gives the second mobile carrier and 7 the second landline one.
  const wireless = !tollFree && digit < 5
  const carrier = wireless
    ? names[digit < 3 ? 0 : 1]
    : tollFree
      ? 'LEVEL 3 COMMUNICATIONS'
      : landlines[digit < 7 ? 0 : 1]
  return {
    portable: digit !== 9,
    number_type: tollFree ? 'toll_free' : wireless ? 'mobile' : 'local',
    wireless,
    toll_free: tollFree,
    carrier_name: carrier ?? null,
    messaging_capable: true,
    fast_portable: wireless,
  }
}

export function startTransfer(
  world: World,
  practiceId: string,
  sub: string,
  given: { phone_number: string; display_name: string; kind: 'voice' | 'fax' },
): Transfer {
  // The carrier found is kept only as carrier_name_detected. carrier_name starts at null and stays
  // among the missing steps until it is given in a PATCH. A mobile number also makes the PIN
  // required.
  const { carrier_name, number_type, wireless, toll_free, messaging_capable } = lookUp(given.phone_number)
  const transfer: Transfer = {
    practiceId,
    letter: null,
    port_id: randomUUID(),
    ...given,
    status: 'draft',
    stage: 'draft',
    carrier_name: null,
    carrier_name_detected: carrier_name,
    number_type,
    wireless,
    toll_free,
    messaging_capable,
    source: null,
    source_variant: null,
    pin_required: wireless,
    exception_at: null,
    details: {
      entity_name: null,
      auth_person_name: null,
      auth_person_title: null,
      btn: null,
      service_address: null,
      account_number_set: false,
      account_number_last4: null,
      pin_set: false,
      pin_saved_at: null,
      other_numbers_stay: null,
      new_billing_phone_number: null,
      authorized_username: null,
    },
    bill: null,
    corrections: [],
    changes_since_exception: [],
    corrections_sent_at: null,
    foc_date: null,
    support_key: null,
    messaging_port_status: null,
    line_id: null,
    completion_error: null,
    last_team_comment_at: null,
    comments: [],
    created_at: timestamp(world),
    created_by: sub,
    submitted_at: null,
    updated_at: timestamp(world),
    answer_subs: [],
    owner_sub: null,
    emergency_address_id: null,
  }
  world.feature<Transfer[]>('transfers', () => []).push(transfer)
  return transfer
}

export function missingOf(transfer: Transfer): string[] {
  const { details, wireless, carrier_name, phone_number, letter, bill } = transfer
  // If the account's billing number moves away while its other numbers stay, the account needs a
  // new billing number. With btn equal to this number, other_numbers_stay true asks for one, while
  // false or null doesn't.
  const movesBillingNumber = details.btn === phone_number && details.other_numbers_stay === true
  // The keys are the names told to the client, in this order. other_numbers_stay is compared with
  // null because false is a real answer. Without a letter, undefined differs from any text, so
  // "loa" is missing before the first signature as well as after a change.
  const missing: Record<string, boolean> = {
    carrier_name: !carrier_name,
    account_number: !details.account_number_set,
    pin: wireless && !details.pin_set,
    btn: !details.btn,
    other_numbers_stay: details.other_numbers_stay === null,
    new_billing_phone_number: movesBillingNumber && !details.new_billing_phone_number,
    entity_name: !details.entity_name,
    auth_person_name: !details.auth_person_name,
    service_address: !details.service_address,
    loa: letter?.text !== letterText(transfer),
    bill: !bill?.uploaded,
  }
  return Object.keys(missing).filter((name) => missing[name])
}

/** Whatever of it changes after the signature makes the letter void. */
export function letterText({ phone_number, carrier_name, details }: Transfer): string {
  // The text must depend on the transfer alone. A time or anything else that varies would make
  // each signed letter stale at once, and rewording it makes stale the ones already signed.
  const { entity_name, auth_person_name, btn, service_address: at } = details
  // Empty parts are dropped, so an address without a second line has no doubled comma. Without an
  // address this is null.
  const address = at && [at.street, at.extended, at.city, `${at.state} ${at.postal_code}`].filter(Boolean).join(', ')
  return [
    `${entity_name} asks ${carrier_name} to transfer the phone number ${phone_number} to Kivo.`,
    `The account is billed under ${btn}, at ${address}.`,
    `${auth_person_name} is authorized to make this request and signs below.`,
  ].join('\n')
}

/**
 * Stages that can't be cancelled but aren't listed here get null as their reason, and the cancel
 * route then says that the request is closed.
 */
const BLOCKED: Partial<Record<PortStage, string>> = {
  finishing: 'The number has already moved, so this can’t be cancelled any more.',
  cancelling: 'The cancellation is on its way to the carrier.',
}
/**
 * Cancelling is possible up to the set move date; from "finishing" on the number has already
 * moved.
 */
const CANCELLABLE: readonly PortStage[] = ['draft', 'with_carrier', 'needs_corrections', 'corrections_sent', 'date_set']

/** A request as the service tells of it. */
export function transferAnswer({ practiceId: _practice, letter, ...transfer }: Transfer): PortRecord {
  // missingOf needs the whole transfer, so the two parts taken out in the parameter list are put
  // back for this call.
  const missing = missingOf({ practiceId: _practice, letter, ...transfer })
  // The practice's id and the letter's text stay out of the answer. loa is null without a letter,
  // and stale when a change after signing has made the text differ.
  return {
    ...transfer,
    loa: letter && {
      signed: true,
      stale: missing.includes('loa'),
      typed_name: letter.typed_name,
      signed_at: letter.signed_at,
      signed_by_email: letter.signed_by_email,
    },
    missing,
    ready_to_submit: transfer.stage === 'draft' && missing.length === 0,
    can_cancel: CANCELLABLE.includes(transfer.stage),
    cancel_blocked_reason: BLOCKED[transfer.stage] ?? null,
  }
}

/**
 * The stage and the time are assigned last, so nothing in fields can override them.
 */
export function setStage(world: World, transfer: Transfer, stage: PortStage, fields: Partial<Transfer> = {}): void {
  Object.assign(transfer, fields, { stage, updated_at: timestamp(world) })
}

/**
 * What a carrier can object to, ready to be given to sendBack. The step says where in the form the
 * fix belongs; it is null where the practice has nothing to do. "satisfies" checks each entry and
 * still keeps the exact keys, so a misspelt one doesn't compile.
 */
export const CORRECTIONS = {
  pin: {
    code: 'PASSCODE_PIN_INVALID',
    title: 'The PIN doesn’t match.',
    fix: 'Ask your carrier for a new transfer PIN and enter it here.',
    step: 'account',
    carrier_action: true,
    no_action: false,
    detail: 'PIN INVALID OR EXPIRED',
  },
  address: {
    code: 'LOCATION_MISMATCH',
    title: 'The service address is different.',
    fix: 'Copy the service address from your bill, letter for letter.',
    step: 'address',
    carrier_action: false,
    no_action: false,
    detail: 'SVC ADDR DOES NOT MATCH CSR',
  },
  bill: {
    code: 'INVALID_OR_MISSING_INVOICE',
    title: 'The bill is too old.',
    fix: 'Upload a bill from the last 30 days.',
    step: 'bill',
    carrier_action: false,
    no_action: false,
    detail: null,
  },
  team: {
    code: 'OTHER',
    title: 'The carrier asked the transfer team a question.',
    fix: 'Nothing to do.',
    step: null,
    carrier_action: false,
    no_action: true,
    detail: null,
  },
} satisfies Record<string, PortCorrection>

/**
 * The comment and both times share one timestamp, so they can be matched. The new stage opens the
 * request for editing again, and the list of changes is emptied so that it holds only what is
 * changed after this return.
 */
export function sendBack(world: World, transfer: Transfer, corrections: PortCorrection[]): void {
  const at = timestamp(world)
  transfer.comments?.push({
    id: randomUUID(),
    body: 'The carrier sent your request back. Fix what it names, and we’ll pass it on the same day.',
    from: 'transfer_team',
    created_at: at,
  })
  setStage(world, transfer, 'needs_corrections', {
    exception_at: at,
    last_team_comment_at: at,
    corrections,
    changes_since_exception: [],
  })
}

/** The move date is a day, told as midnight UTC. */
const moveDay = (world: World) => `${new Date(world.now() + 5 * DAY_MS).toISOString().slice(0, 10)}T00:00:00.000Z`

/** What the carriers do next with a request that was sent. */
export function moveOn(world: World, transfer: Transfer): void {
  // A call makes one move: "date_set" becomes "finishing", and "finishing" becomes "done". A
  // cancellation under way only has to be confirmed.
  if (transfer.stage === 'cancelling') return setStage(world, transfer, 'cancelled')
  if (transfer.stage === 'date_set') return setStage(world, transfer, 'finishing')
  // A request that is with the carrier, or was sent again after corrections, gets its move date
  // here, five days from now.
  if (transfer.stage !== 'finishing') return setStage(world, transfer, 'date_set', { foc_date: moveDay(world) })
  const { practiceId, phone_number, display_name, kind } = transfer
  // A fax number gets no phone line, so line_id stays null on its transfer.
  if (kind === 'fax') {
    addFaxNumber(world, practiceId, phone_number, display_name).source = 'ported'
    return setStage(world, transfer, 'done')
  }
  const line = lineOf(world, transfer)
  // The line is in the records before the transfer names it by line_id and before changeLine is
  // called for it.
  lineRecords(world).push(line)
  setStage(world, transfer, 'done', { line_id: line.id })
  changeLine(world, line, {})
}

/** The line has no key: only a computer of the practice can make one. */
function lineOf(world: World, transfer: Transfer): Line {
  const { practiceId, phone_number, display_name, owner_sub, answer_subs, created_by } = transfer
  // An owner_sub that is null or matches nobody gives undefined, and the spread below then leaves
  // the owner out.
  const owner = world.records.people.find(({ sub }) => sub === owner_sub)
  // When nobody was chosen to answer, whoever created the request becomes the only member, so the
  // line has at least one. The chosen list is copied, so changing the line's members later doesn't
  // change the transfer.
  return {
    id: randomUUID(),
    practiceId,
    displayName: display_name,
    number: phone_number,
    members: answer_subs.length > 0 ? [...answer_subs] : [created_by],
    fields: {
      created_at: timestamp(world),
      emergency_address_id: transfer.emergency_address_id,
      ...(owner && {
        owner: { kind: 'person', person_user_id: owner.sub, person_name: `${owner.firstName} ${owner.lastName}` },
      }),
    },
  }
}
