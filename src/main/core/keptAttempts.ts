import { REPEAT_MS } from '#shared/values/repeats.ts'

import type { MetaStore } from './database/metaStore.ts'
import { warnOf, type LogEvent } from './logEvent.ts'
import type { FieldEncryption } from './secrets/fieldEncryptionCore.ts'
import type { KeptAttempt, KeptAttempts } from './unsettledCore.ts'
import { UNSETTLED_META_KEY } from './wipeClasses.ts'

export interface KeptAttemptsDeps {
  meta: MetaStore
  fields: Pick<FieldEncryption, 'encryptFieldFor' | 'decryptFieldFor'>
  practiceId: () => Promise<string | null>
  epochGuard: () => () => boolean
  warn: LogEvent
}

/** Encrypted, because short messages could be guessed from their hashes. */
export function createKeptAttempts({ meta, fields, practiceId, epochGuard, warn }: KeptAttemptsDeps) {
  let loading: Promise<Map<string, KeptAttempt>> | null = null
  let changes = 0

  const load = () =>
    (loading ??= read().catch((error: unknown) => {
      warnOf(warn, 'unsettled_not_read')(error)
      return new Map()
    }))

  async function read(): Promise<Map<string, KeptAttempt>> {
    const practice = await practiceId()
    const stored = practice && meta.get(UNSETTLED_META_KEY + practice)
    if (!stored) return new Map()
    const opened = await fields.decryptFieldFor(practice, 'messages', Buffer.from(stored, 'base64'))
    return new Map(JSON.parse(opened.toString()) as [string, KeptAttempt][])
  }

  async function change(work: (attempts: Map<string, KeptAttempt>) => unknown): Promise<void> {
    const isCurrent = epochGuard()
    const attempts = await load()
    if (!isCurrent()) return
    work(attempts)
    const own = (changes += 1)
    try {
      const practice = await practiceId()
      if (!practice) return
      const sealed = await fields.encryptFieldFor(practice, 'messages', JSON.stringify([...attempts]))
      // A later change has stored, or will store, this one too.
      if (isCurrent() && own === changes) meta.set(UNSETTLED_META_KEY + practice, sealed.toString('base64'))
    } catch (error) {
      warnOf(warn, 'unsettled_not_kept')(error)
    }
  }

  const kept: KeptAttempts = {
    find: async (key) => (await load()).get(key) ?? null,
    keep: (key, attempt) =>
      change((attempts) => {
        for (const [old, { lastSentAt }] of attempts)
          if (attempt.lastSentAt - lastSentAt > REPEAT_MS) attempts.delete(old)
        attempts.set(key, attempt)
      }),
    forget: (key) => change((attempts) => attempts.delete(key)),
  }
  return { ...kept, clear: () => void (loading = null) }
}
