/*
 * Ties the stored copy of payment requests to whoever is signed in. Each store and read asks for
 * the member afresh and adds the fingerprint of rights that role() last noted for that same
 * member. Until role() has run, the rights count as unknown, which the store doesn't take for a
 * change of owner.
 */
import type { Database } from 'better-sqlite3'

import type { LogEvent } from '#main/core/logEvent.ts'
import type { FieldEncryption } from '#main/core/secrets/fieldEncryptionCore.ts'

import { forgetAll, forgetRow, noteOwner, readRows, storeRows, type PaymentsCacheOwner } from './paymentsCacheStore.ts'
import type { PaymentsCache } from './paymentsCall.ts'

interface Member {
  practiceId: string
  sub: string
}

export interface PaymentsCacheDeps {
  getDb: () => Database
  member: () => Promise<Member | null>
  fields: Pick<FieldEncryption, 'encryptFieldFor' | 'decryptFieldFor'>
  now: () => number
  info: LogEvent
}

/** The requests that were fetched lately, encrypted, for when the service can't be reached. */
export function createPaymentsCache({ getDb, member, fields, now, info }: PaymentsCacheDeps): PaymentsCache {
  // Kept with its member, so that one person's fingerprint is never applied to the next.
  let known: (Member & { fingerprint: string }) | null = null

  async function owner(): Promise<PaymentsCacheOwner | null> {
    const me = await member()
    if (!me) return null
    const isKnown = known?.practiceId === me.practiceId && known.sub === me.sub
    return { ...me, role: isKnown ? (known?.fingerprint ?? null) : null }
  }

  return {
    async store(rows, isCurrent, page) {
      const own = await owner()
      // The session may have changed while the member was looked up. storeRows asks once more
      // after encrypting.
      if (!own || !isCurrent()) return
      const seal = (text: string) => fields.encryptFieldFor(own.practiceId, 'payments', text)
      const done = await storeRows(getDb(), seal, own, rows, { now: now(), isCurrent, reconcile: page })
      if (done.emptied || done.pruned > 0 || done.skipped > 0) info('payments_cache_stored', done)
    },
    async forget(requestId) {
      forgetRow(getDb(), requestId)
    },
    async forgetAll() {
      forgetAll(getDb())
      info('payments_cache_emptied', { reason: 'list_refused' })
    },
    async role(fingerprint) {
      const me = await member()
      if (!me) return
      known = { ...me, fingerprint }
      // True only when rows were deleted, so a new owner of an empty copy logs nothing.
      if (noteOwner(getDb(), { ...me, role: fingerprint })) info('payments_cache_emptied', { reason: 'owner_changed' })
    },
    async read(tab) {
      const own = await owner()
      // Without an owner this function never runs, because the return below stops at own.
      const open = (payload: Uint8Array) => fields.decryptFieldFor(own?.practiceId ?? '', 'payments', payload)
      return own && readRows(getDb(), open, own, tab, now())
    },
  }
}
