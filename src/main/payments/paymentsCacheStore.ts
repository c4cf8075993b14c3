/*
 * Keeps one person's copy of the payment requests in SQLite, with a few plain columns for sorting
 * and filtering and the rest sealed. A note in the meta table says whose copy it is, and a read or
 * write for anyone else empties it first. Writing checks and encrypts the rows, then claims,
 * saves, reconciles and prunes in a single transaction. Reading checks the owner, prunes, and
 * opens the rows one at a time.
 */
import type { Database } from 'better-sqlite3'

import { prunePaymentsCache } from '#main/core/database/paymentsPruneStore.ts'
import { FieldUnreadableError } from '#main/core/secrets/fieldEncryptionCore.ts'
import { PAYMENTS_META_KEYS } from '#main/core/wipeClasses.ts'
import { OPEN_STATUSES, PAID_STATUSES, type PaymentRequestRow, type PaymentsTab } from '#shared/practice/payments.ts'
import { DAY_MS } from '#shared/time/day.ts'
import { isRecordObject, matching, RECORD_ID, recordOf, textOr, textOrNull } from '#shared/values/read.ts'

import { isoOrNull, wholeNumber } from './paymentsReaders.ts'
import { payloadOf } from './requestRecords.ts'

const CACHE_EXPIRED_RECENT_DAYS = 30
const OWNER_KEY = PAYMENTS_META_KEYS.cacheOwner
/**
 * The practice is bound first and the person second, wherever this is used.
 */
const OF_OWNER = 'FROM payment_requests WHERE practice_id = ? AND cached_for_sub = ?'

/** Whose copy it is. The role is what the person may do in Payments; null when that isn't known. */
export interface PaymentsCacheOwner {
  practiceId: string
  sub: string
  role: string | null
}

/** What one page of the service's list tells about the rows that it no longer has. */
export interface ReconcileWindow {
  tab: PaymentsTab
  order: 'date' | 'need'
  firstPage: boolean
  lastPage: boolean
  /** The ids of all rows on the page, expired ones too. */
  returned: string[]
  /** When the page's own rows were created, as ISO strings. */
  createdAt: string[]
  /** The page also listed what expired lately. */
  expiredKnown: boolean
}

export interface PaymentsCacheHit {
  rows: PaymentRequestRow[]
  expired_recent: PaymentRequestRow[]
  /**
   * When the oldest of the rows in this hit was stored, in milliseconds.
   */
  cached_at: number
}

/**
 * The columns that stay readable, since the queries and the tab filter work on them without a key.
 */
interface PlainRow {
  id: string
  status: string
  amount_cents: number
  created_at: string
  updated_at: string
}

interface StoredRow extends PlainRow {
  cached_at: string
  payload_enc: Buffer
}

export interface StoreOptions {
  now: number
  /** False once the session has changed: nothing is written then. */
  isCurrent?: () => boolean
  reconcile?: ReconcileWindow | undefined
}

/**
 * One bad field drops the whole row. An amount of 0 is valid, hence the comparison with null. A
 * row without a usable update time takes its creation time.
 */
function plainOf(row: unknown): PlainRow | null {
  if (!isRecordObject(row)) return null
  const id = matching(row.id, RECORD_ID)
  const status = matching(row.status, /^[a-z_]{1,32}$/)
  const amount_cents = wholeNumber(row.amount_cents)
  const created_at = isoOrNull(row.created_at)
  if (!id || !status || amount_cents === null || !created_at) return null
  return { id, status, amount_cents, created_at, updated_at: isoOrNull(row.updated_at) ?? created_at }
}

function readOwner(db: Database): PaymentsCacheOwner | null {
  const stored = db.prepare<[string], string | null>('SELECT value FROM meta WHERE key = ?').pluck().get(OWNER_KEY)
  let owner: Record<string, unknown>
  try {
    owner = recordOf(JSON.parse(stored ?? ''))
  } catch {
    // A note that can't be parsed counts as no owner, so isOther then treats the rows as someone
    // else's.
    return null
  }
  const [practiceId, sub] = [textOrNull(owner.practiceId), textOrNull(owner.sub)]
  return practiceId && sub ? { practiceId, sub, role: textOr(owner.role, null) } : null
}

function isOther(stored: PaymentsCacheOwner | null, { practiceId, sub, role }: PaymentsCacheOwner): boolean {
  if (!stored || stored.practiceId !== practiceId || stored.sub !== sub) return true
  // Rights differ only when both are known: 'send' against null is the same owner, 'send' against
  // 'send,refund' is another.
  return stored.role !== null && role !== null && stored.role !== role
}

/** Takes the copy over; one that was someone else's is emptied. Returns whether rows went. */
function claim(db: Database, owner: PaymentsCacheOwner): boolean {
  const stored = readOwner(db)
  const changed = isOther(stored, owner)
  // Deletes without a filter, because the table holds the rows of one owner at a time. A change of
  // owner over an empty table returns false.
  const emptied = changed && db.prepare('DELETE FROM payment_requests').run().changes > 0
  const role = owner.role ?? stored?.role ?? null
  if (changed || stored?.role !== role)
    db.prepare('INSERT OR REPLACE INTO meta (key, value) VALUES (?, ?)').run(
      OWNER_KEY,
      JSON.stringify({ practiceId: owner.practiceId, sub: owner.sub, role }),
    )
  return emptied
}

/**
 * ISO times in UTC sort as text in the order of time, so this can be compared with created_at
 * directly.
 */
const recentlyExpiredSince = (now: number) => new Date(now - CACHE_EXPIRED_RECENT_DAYS * DAY_MS).toISOString()

/**
 * Any tab other than 'all' and 'paid' is judged by the open statuses.
 */
function belongsTo(tab: PaymentsTab, status: string): boolean {
  if (tab === 'all') return true
  return (tab === 'paid' ? PAID_STATUSES : OPEN_STATUSES).some((one) => one === status)
}

/** The creation times between which the page lists everything. */
function windowOf({ order, firstPage, lastPage, createdAt }: ReconcileWindow): [from: string, to: string] | null {
  const whole = firstPage && lastPage
  // Sorted by need, neighbouring rows may be months apart, so such a page proves nothing about the
  // time between them. Only a page that is the whole tab does, and then an empty one means that
  // the tab is empty.
  if (order === 'need' || createdAt.length === 0) return whole ? ['', '~'] : null
  const times = createdAt.toSorted()
  // The tilde sorts after every digit, which leaves the first page open towards today. A first
  // page with rows from 2 and 4.5 days ago covers everything since 4.5 days ago.
  return [lastPage ? '' : (times[0] ?? ''), firstPage ? '~' : (times.at(-1) ?? '')]
}

/**
 * Removes rows that the page should have listed but didn't. What the page can't vouch for, such as
 * another tab's status or a time outside its span, stays.
 */
function reconcile(db: Database, owner: PaymentsCacheOwner, page: ReconcileWindow, now: number): void {
  const span = windowOf(page)
  const returned = new Set(page.returned)
  // Expired requests come in a list of their own beside the waiting tab, so they are judged by the
  // 30 days and not by the page's span.
  const expiredSince = page.tab === 'waiting' && page.expiredKnown ? recentlyExpiredSince(now) : null
  const remove = db.prepare('DELETE FROM payment_requests WHERE id = ?')
  const kept = db
    .prepare<[string, string], PlainRow>(`SELECT id, status, created_at ${OF_OWNER}`)
    .all(owner.practiceId, owner.sub)
  for (const { id, status, created_at } of kept) {
    if (returned.has(id)) continue
    const isListed = span && belongsTo(page.tab, status) && created_at >= span[0] && created_at <= span[1]
    const isExpired = expiredSince && status === 'expired' && created_at >= expiredSince
    if (isListed || isExpired) remove.run(id)
  }
}

/**
 * Rows that can't be read are counted and left out; they don't stop the others. The result's
 * stored count is taken before pruning.
 */
export async function storeRows(
  db: Database,
  seal: (text: string) => Promise<Uint8Array>,
  owner: PaymentsCacheOwner,
  rows: readonly unknown[],
  { now, isCurrent = () => true, reconcile: page }: StoreOptions,
) {
  const cached_at = new Date(now).toISOString()
  const sealed: Record<string, unknown>[] = []
  for (const row of rows) {
    const plain = plainOf(row)
    if (!plain) continue
    // Encrypted one by one, and before the transaction, which has to be synchronous.
    const payload_enc = await seal(JSON.stringify(payloadOf(recordOf(row))))
    sealed.push({ ...plain, practice_id: owner.practiceId, cached_for_sub: owner.sub, cached_at, payload_enc })
  }
  const skipped = rows.length - sealed.length
  // Encrypting takes time, in which the session may have changed. Nothing is awaited between this
  // check and the transaction, so the answer still holds while the rows are written.
  if (!isCurrent()) return { stored: 0, skipped, pruned: 0, emptied: false }
  return db
    .transaction(() => {
      // Comes before saving, since a change of owner empties the whole table and would take the
      // new rows along. If a later step throws, the deletion is rolled back too.
      const emptied = claim(db, owner)
      const save = db.prepare(
        `INSERT OR REPLACE INTO payment_requests (
           id, practice_id, status, amount_cents, created_at, updated_at, cached_for_sub, cached_at, payload_enc
         ) VALUES (
           @id, @practice_id, @status, @amount_cents, @created_at, @updated_at, @cached_for_sub, @cached_at, @payload_enc
         )`,
      )
      for (const row of sealed) save.run(row)
      if (page) reconcile(db, owner, page, now)
      return { stored: sealed.length, skipped, pruned: prunePaymentsCache(db, now), emptied }
    })
    .immediate()
}

export async function readRows(
  db: Database,
  open: (payload: Uint8Array) => Promise<Uint8Array>,
  owner: PaymentsCacheOwner,
  tab: PaymentsTab,
  now: number,
): Promise<PaymentsCacheHit | null> {
  // Whoever isn't the owner gets nothing and becomes the owner of an emptied copy.
  if (isOther(readOwner(db), owner)) {
    noteOwner(db, owner)
    return null
  }
  prunePaymentsCache(db, now)
  // Infinity is only the start for the minimum below. It never gets out, because a hit without
  // rows is returned as null.
  const hit: PaymentsCacheHit = { rows: [], expired_recent: [], cached_at: Number.POSITIVE_INFINITY }
  // Fetched all at once, because the loop awaits and deletes, and better-sqlite3 refuses other
  // writes while a statement is being iterated.
  const stored = db
    .prepare<[string, string], StoredRow>(`SELECT * ${OF_OWNER} ORDER BY created_at DESC, id DESC`)
    .all(owner.practiceId, owner.sub)
  for (const { payload_enc, cached_at, id, status, amount_cents, created_at, updated_at } of stored) {
    // Only the waiting tab lists expired requests apart; under 'all' they are ordinary rows.
    const isExpired = tab === 'waiting' && status === 'expired' && created_at >= recentlyExpiredSince(now)
    if (!isExpired && !belongsTo(tab, status)) continue
    const payload = await openPayload(open, payload_enc)
    if (!payload) {
      forgetRow(db, id)
      continue
    }
    // The columns come after the payload, so they win wherever both have a field.
    const row = { ...payload, id, status, amount_cents, created_at, updated_at, method_hint: null }
    hit[isExpired ? 'expired_recent' : 'rows'].push(row)
    hit.cached_at = Math.min(hit.cached_at, Date.parse(cached_at) || now)
  }
  return hit.rows.length + hit.expired_recent.length > 0 ? hit : null
}

async function openPayload(open: (payload: Uint8Array) => Promise<Uint8Array>, sealed: Buffer) {
  // A payload that no key opens, or that isn't JSON, gives null, and readRows then deletes the
  // row. Any other error ends the read and leaves the rows alone.
  try {
    const payload: unknown = JSON.parse(Buffer.from(await open(sealed)).toString('utf8'))
    return isRecordObject(payload) ? payloadOf(payload) : null
  } catch (error) {
    // While the keychain doesn't answer, the rows are as good as ever.
    if (!(error instanceof FieldUnreadableError) && !(error instanceof SyntaxError)) throw error
    return null
  }
}

/**
 * Claiming reads the note and then writes it. An immediate transaction takes the write lock before
 * that read, so no other connection can change the owner in between.
 */
export const noteOwner = (db: Database, owner: PaymentsCacheOwner): boolean =>
  db.transaction(() => claim(db, owner)).immediate()

export function forgetRow(db: Database, id: string): void {
  db.prepare('DELETE FROM payment_requests WHERE id = ?').run(id)
}

/**
 * The note about the owner stays, so the same person can go on storing.
 */
export function forgetAll(db: Database): void {
  db.prepare('DELETE FROM payment_requests').run()
}
