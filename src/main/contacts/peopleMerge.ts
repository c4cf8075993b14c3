import type { PersonRecord } from '#shared/contacts.ts'

import { withConsentsOf } from './consentRecords.ts'
import { mergePayloads, payloadOf } from './contactPayload.ts'
import type { createPeopleEdits } from './peopleEdits.ts'
import type { PeopleRecords, PeopleStoreDeps } from './peopleRecords.ts'
import type { MergeNote } from './peopleStorage.ts'

/**
 * A merge deletes one contact before the other takes its data, because the service allows each number only once. A
 * journal entry is kept until the merge is complete, so that a failure or a kill loses nothing.
 */
export function createPeopleMerge(
  { storage, moveFaxes, info }: PeopleStoreDeps,
  records: PeopleRecords,
  { create, update, remove }: ReturnType<typeof createPeopleEdits>,
) {
  const underWay = new Set<string>()

  async function merge(keepId: string, dropId: string): Promise<PersonRecord> {
    await records.load()
    const cached = records.cached().get(dropId)
    const found = cached && !(await records.isComplete()) ? await records.refresh(dropId) : cached
    if (keepId === dropId || !found || !records.cached().get(keepId)) throw new Error('contact_not_found')
    const dropped = payloadOf(found)
    const note: MergeNote = { keepId, dropId, dropped }
    underWay.add(dropId)
    try {
      await storage.saveMerge(note)
      await remove(dropId)
      const saved = await update(keepId, (kept) => withConsentsOf(mergePayloads(kept, dropped), dropped))
      if (!saved) throw new Error('contact_not_found')
      await storage.saveMerge({ ...note, dropped: null })
      void finish({ ...note, dropped: null })
      return saved.contact
    } catch (error) {
      await finish(note)
      throw error
    } finally {
      underWay.delete(dropId)
    }
  }

  /**
   * Restores the dropped contact if the merge didn't complete, and otherwise moves its references. Failures are retried
   * at the next sync.
   */
  async function finish(note: MergeNote): Promise<void> {
    try {
      if (!note.dropped) await moveFaxes(note.dropId, note.keepId)
      else if (!(await records.refresh(note.dropId))) await create(note.dropped, { allowExisting: true })
      await storage.endMerge(note)
    } catch (error) {
      info('contact_merge_unfinished', { error: String(error) })
    }
  }

  async function finishAll(): Promise<void> {
    for (const note of await storage.merges()) if (!underWay.has(note.dropId)) await finish(note)
  }

  return { merge, finishAll }
}
