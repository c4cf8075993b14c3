import { createHmac } from 'node:crypto'

import type { MetaStore } from '#main/core/database/metaStore.ts'
import { DELETED_CONTACTS_META_KEY } from '#main/core/wipeClasses.ts'

export interface DeletionNotesDeps {
  meta: Pick<MetaStore, 'get' | 'set'>
  /** The practice's key of this computer's database. */
  masterKey: (practiceId: string) => Promise<Buffer>
}

/**
 * Deletion times of contacts, keyed by hashes of their numbers and addresses. Old feed items are processed repeatedly,
 * and must not recreate a deleted contact.
 */
export function createDeletionNotes({ meta, masterKey }: DeletionNotesDeps) {
  async function keyFor(practiceId: string): Promise<(text: string) => string> {
    const key = await masterKey(practiceId)
    return (text) => DELETED_CONTACTS_META_KEY + createHmac('sha256', key).update(text).digest('base64url')
  }

  const timeOf = (key: string) => Number(meta.get(key) ?? 0)

  /** Resolves with a function that answers for many, each with 0 when it was never deleted. */
  async function times(practiceId: string): Promise<(text: string) => number> {
    const keyOf = await keyFor(practiceId)
    return (text) => timeOf(keyOf(text))
  }

  return {
    /** Returns whether anything changed. Writes nothing once `isCurrent` is false. */
    async note(practiceId: string, texts: string[], at: number, isCurrent: () => boolean): Promise<boolean> {
      const keys = texts.map(await keyFor(practiceId))
      const older = isCurrent() ? keys.filter((key) => timeOf(key) < at) : []
      for (const key of older) meta.set(key, String(at))
      return older.length > 0
    },
    /** In ms since 1970; 0 when none of them was ever deleted. */
    last: async (practiceId: string, texts: string[]): Promise<number> =>
      Math.max(0, ...texts.map(await times(practiceId))),
    times,
  }
}

export type DeletionNotes = ReturnType<typeof createDeletionNotes>
