/*
 * Holds the fax state of each practice and the helpers through which the fax routes and the
 * carrier reach it. faxOf returns the one record that all of them change in place, so a change is
 * visible to the next request without a save. Content is sealed to the practice's key, while ids,
 * states and times stay readable. Whoever changes a fax or an office then announces it, which
 * sends a signal without the content. The two wrappers at the end guard the routes.
 */
import { randomUUID } from 'node:crypto'

import type { FaxContactKind, FaxStatus } from '#shared/practice/fax.ts'
import { recordOf } from '#shared/values/read.ts'
import { sealedTo } from '#standin/envelopes.ts'
import { currentVersion, keyOf } from '#standin/keyRecords.ts'
import { isAdmin } from '#standin/lines.ts'
import { refuse, type Answer, type Handler, type Request } from '#standin/router.ts'
import { signedIn, timestamp, type Caller, type World } from '#standin/world.ts'

export interface Sealed {
  ciphertext_b64: string
  key_version: number
}

/** What the service tells of a fax. */
export interface FaxRow {
  id: string
  /**
   * The first active number when the fax was stored, unless the caller gave another; null if there
   * was none.
   */
  fax_number_id: string | null
  direction: 'inbound' | 'outbound'
  status: FaxStatus
  contact_sealed_b64: string | null
  /**
   * The key for contact_sealed_b64 only; the file and the confirmation carry their own versions.
   */
  key_version: number | null
  page_count: number | null
  failure_code: string | null
  has_file: boolean
  has_confirmation: boolean
  cover_page: boolean
  contact_id: string | null
  /**
   * Links to an OfficeRow with the same number when the fax was stored; set back to null when that
   * office is deleted.
   */
  fax_contact_id: string | null
  label: string | null
  label_text: (Sealed & { hash: string }) | null
  done: boolean
  done_by: string | null
  created_by: string | null
  created_at: string
  completed_at: string | null
  escalated_at: string | null
}

/**
 * Keeps the sealed files beside the row, so that announcing or listing a row needn't carry them.
 */
export interface StoredFax {
  row: FaxRow
  file?: Sealed
  confirmation?: Sealed
}

export interface OfficeRow extends Sealed {
  id: string
  source: string
  /**
   * Starts at 1 and rises by one with each saved edit; an edit must name the current value.
   */
  rev: number
  created_at: string
  updated_at: string
  /** Kept to match faxes; never sent back. */
  fax_number: string
}

export interface NumberRow {
  id: string
  phone_number: string
  display_name: string
  source: 'ordered' | 'ported'
  created_at: string
  status: 'active' | 'released'
}

export interface PracticeFax {
  /**
   * When false, every route behind withFax answers 404, for admins too.
   */
  enabled: boolean
  faxes: StoredFax[]
  offices: OfficeRow[]
  numbers: NumberRow[]
  /** How the next send ends: "delivered", a failure code, or "held" until `finishFax` is called. */
  nextOutcome: string
}

export function faxOf(world: World, practiceId: string): PracticeFax {
  const all = world.feature<Record<string, PracticeFax>>('fax', () => ({}))
  // Creates the record on first use, so a practice needs no setup and callers never get undefined.
  return (all[practiceId] ??= { enabled: true, faxes: [], offices: [], numbers: [], nextOutcome: 'delivered' })
}

const scopeOf = (practiceId: string) => ({ scope_type: 'practice', scope_id: practiceId })

/**
 * Throws when the practice has no key, so callers that may run before there is one check
 * keyVersionOf first.
 */
export const sealedToPractice = (world: World, practiceId: string, payload: unknown): Sealed =>
  sealedTo(world, scopeOf(practiceId), payload)

/**
 * Undefined while the practice has no key.
 */
export const keyVersionOf = (world: World, practiceId: string) =>
  currentVersion(keyOf(world, scopeOf(practiceId)))?.key_version

/** What a member's computer sealed, if it used the practice's current key. */
export function sealedIn(world: World, practiceId: string, value: unknown): Sealed | null {
  const { ciphertext_b64, key_version } = recordOf(value)
  const current = keyVersionOf(world, practiceId)
  // With current version 3, a record sealed under 2 gives null. The test of current itself matters
  // too: without a key, a missing key_version would otherwise equal undefined and pass.
  return typeof ciphertext_b64 === 'string' && current && key_version === current
    ? { ciphertext_b64, key_version: current }
    : null
}

/**
 * Carries only the id and status, so a computer has to fetch the rest. Entries in more come last
 * and can add to the frame or replace its fields.
 */
export const announce = (world: World, practiceId: string, { id, status }: FaxRow, more = {}): void =>
  world.signal({ type: 'envelope:new', content_type: 'fax', fax_id: id, status, ...more }, { practiceId })

export const announceOffices = (world: World, practiceId: string): void =>
  world.signal({ type: 'envelope:new', content_type: 'fax_contact' }, { practiceId })

/**
 * Doesn't look for duplicates; the ordering route checks that the number is free before calling
 * this.
 */
export function addFaxNumber(world: World, practiceId: string, phone_number: string, display_name: string): NumberRow {
  const number: NumberRow = {
    id: randomUUID(),
    phone_number,
    display_name,
    source: 'ordered',
    created_at: timestamp(world),
    status: 'active',
  }
  faxOf(world, practiceId).numbers.push(number)
  return number
}

export function storeOffice(world: World, practiceId: string, fields: Sealed & { fax_number: string; source: string }) {
  // A new id is made on each call, even for a known number, so the route searches for an existing
  // office first.
  const office = { id: randomUUID(), rev: 1, created_at: timestamp(world), updated_at: timestamp(world), ...fields }
  faxOf(world, practiceId).offices.push(office)
  announceOffices(world, practiceId)
  return office
}

/** Plays a colleague's computer that saves an office. */
export function addOffice(
  world: World,
  practiceId: string,
  office: { name: string; fax_number: string; kind: FaxContactKind; phone?: string; note?: string },
): OfficeRow {
  // The number goes in twice: sealed for members, and in the clear for matching. Matching is by
  // exact string, so it must be written just as it is on the faxes.
  const sealed = sealedToPractice(world, practiceId, { type: 'fax_contact_record', v: 1, ...office })
  return storeOffice(world, practiceId, { ...sealed, fax_number: office.fax_number, source: 'manual' })
}

type FaxHandler = (request: Request, fax: PracticeFax, caller: Caller) => Answer | Promise<Answer>

export const withFax = (world: World, handler: FaxHandler): Handler =>
  signedIn(world, (request, caller) => {
    // Looked up for each request from the caller's own practice, so a handler never receives
    // another practice's record.
    const fax = faxOf(world, caller.practiceId)
    return fax.enabled ? handler(request, fax, caller) : refuse(404, 'FAX_DISABLED')
  })

/**
 * The admin check runs inside withFax, so a disabled fax service gives 404 before a non-admin
 * could get 403.
 */
export const withFaxAsAdmin = (world: World, handler: FaxHandler): Handler =>
  withFax(world, (request, fax, caller) =>
    isAdmin(world, caller) ? handler(request, fax, caller) : refuse(403, 'ADMIN_REQUIRED'),
  )
