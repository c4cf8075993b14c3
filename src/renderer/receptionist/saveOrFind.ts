import { failureOf } from '#renderer/data/failure.ts'
import { isRecordObject } from '#shared/read.ts'
import type { PracticeKnowledge } from '#shared/receptionist.ts'
import { stableStringify } from '#shared/stableStringify.ts'

/** New entries of a list get their ids from the service. */
const comparable = (value: unknown) =>
  stableStringify(
    Array.isArray(value) ? value.map((item) => (isRecordObject(item) ? { ...item, id: null } : item)) : value,
  )

const holds = <Stored extends object>(stored: Stored, changes: Partial<Stored>) =>
  Object.entries(changes).every(
    ([field, value]) => comparable(stored[field as keyof Stored] ?? null) === comparable(value),
  )

/**
 * Saves some fields of a record. If the answer is lost, it reads the record again: the change may have arrived, and sent
 * again, a new entry would be there twice.
 */
export async function saveOrFind<Stored extends object>(
  changes: Partial<Stored>,
  save: (changes: Partial<Stored>) => Promise<Stored>,
  read: () => Promise<Stored | null>,
): Promise<Stored> {
  try {
    return await save(changes)
  } catch (error) {
    if (failureOf(error).kind !== 'unknown') throw error
    const stored = await read().catch(() => null)
    if (stored && holds(stored, changes)) return stored
    throw error
  }
}

export const savePracticeKnowledge = (changes: PracticeKnowledge): Promise<PracticeKnowledge> =>
  saveOrFind<PracticeKnowledge>(
    changes,
    (sent) => window.kivo.aiPanel.saveKnowledge(sent),
    async () => (await window.kivo.aiPanel.knowledge()).data,
  )
