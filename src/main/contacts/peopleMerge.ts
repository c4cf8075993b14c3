import { attempt } from '#main/core/async/attempt.ts'
import { warnOf } from '#main/core/logEvent.ts'
import type { PersonRecord } from '#shared/clients/contacts.ts'

import { mergePayloads, payloadOf } from './contactPayload.ts'
import { EditError, type createPeopleEdits } from './peopleEdits.ts'
import type { PeopleRecords, PeopleStoreDeps } from './peopleRecords.ts'
import type { MergeNote } from './peopleStorage.ts'

const hasNoAnswer = (error: unknown) => error instanceof EditError && error.outcome !== 'refused'

/** False for a refusal, which repeating won't change. Rejects when there was no answer. */
async function isAccepted(edit: Promise<unknown>): Promise<boolean> {
  try {
    await edit
    return true
  } catch (error) {
    if (hasNoAnswer(error)) throw error
    return false
  }
}

/**
 * The contact that stays gets everything before the other one is deleted, and that one only if it is still as it was
 * merged. So nothing is lost when a step fails, nor when a colleague merges the same two the other way round. A journal
 * entry lets an interrupted merge finish at the next sync.
 */
export function createPeopleMerge(
  { storage, moveFaxes, info }: PeopleStoreDeps,
  records: PeopleRecords,
  { update, remove }: ReturnType<typeof createPeopleEdits>,
) {
  const underWay = new Set<string>()

  async function merge(keepId: string, dropId: string): Promise<PersonRecord> {
    await records.load()
    // The copies here may be older than what a colleague has made of them.
    const [kept, dropped] = await Promise.all([records.refresh(keepId), records.refresh(dropId)])
    if (!kept || !dropped || keepId === dropId) throw new Error('CONTACT_GONE')
    const note: MergeNote = { keepId, dropId, dropRev: dropped.rev }
    underWay.add(dropId)
    try {
      await storage.merges.save(note)
      const merged = await join(note, dropped)
      void finish(note, settle)
      return merged
    } catch (error) {
      underWay.delete(dropId)
      if (hasNoAnswer(error)) throw new Error('MERGE_WAITS', { cause: error })
      await storage.merges.end(note)
      throw error
    }
  }

  async function join({ keepId, dropId, dropRev }: MergeNote, dropped: PersonRecord): Promise<PersonRecord> {
    const merged_ids = [...(dropped.merged_ids ?? []), dropId]
    const saved = await update(keepId, (kept) => mergePayloads(kept, { ...payloadOf(dropped), merged_ids }))
    if (!saved) throw new Error('CONTACT_GONE')
    await remove(dropId, dropRev)
    return saved.contact
  }

  /** Once the dropped contact is gone: hands over what the service keeps under its numbers and its id. */
  async function settle({ dropId }: MergeNote): Promise<void> {
    const holder = records.cached().find(dropId)
    if (!holder || holder.person_id === dropId) return
    // Until then the service recognised a shared number as the dropped contact's.
    await isAccepted(update(holder.person_id, (kept) => kept))
    await moveFaxes(dropId, holder.person_id)
  }

  async function resume(note: MergeNote): Promise<void> {
    const dropped = await records.refresh(note.dropId)
    // Whoever has changed it since sees both contacts, and can merge them again.
    if (dropped && dropped.rev !== note.dropRev) return
    if (!dropped || (await isAccepted(join(note, dropped)))) await settle(note)
  }

  async function finish(note: MergeNote, work: typeof settle): Promise<void> {
    underWay.add(note.dropId)
    const isDone = await attempt(() => work(note), warnOf(info, 'contact_merge_unfinished'))
    if (isDone) await storage.merges.end(note)
    underWay.delete(note.dropId)
  }

  async function finishAll(): Promise<void> {
    for (const note of await storage.merges.list()) if (!underWay.has(note.dropId)) await finish(note, resume)
  }

  return { merge, finishAll }
}
