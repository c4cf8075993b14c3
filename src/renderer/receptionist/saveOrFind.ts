// Settings that the service keeps without versions, while colleagues may be editing them too.
import { failureOf, beforeSending } from '#renderer/data/reading/failure.ts'
import type { PracticeKnowledge } from '#shared/practice/receptionist.ts'
import { isRecordObject, listOf, recordOf } from '#shared/values/read.ts'
import { stableStringify } from '#shared/values/stableStringify.ts'

interface Calls<Settings> {
  save: (changes: Partial<Settings>) => Promise<Settings>
  read: () => Promise<Settings | null>
}

/** New entries of a list get their ids from the service. */
const comparable = (value: unknown) =>
  stableStringify(
    Array.isArray(value) ? value.map((item) => (isRecordObject(item) ? { ...item, id: null } : item)) : value,
  )

const holds = <Settings extends object>(stored: Settings, changes: Partial<Settings>) =>
  Object.entries(changes).every(
    ([field, value]) => comparable(stored[field as keyof Settings] ?? null) === comparable(value),
  )

/** An entry's words, which tell it apart from the others. */
function wordsOf(entry: unknown): string {
  if (!isRecordObject(entry)) return stableStringify(entry)
  const words = Object.entries(entry).flatMap(([name, value]) =>
    name !== 'id' && typeof value === 'string' && value.trim() ? [[name, value.trim()]] : [],
  )
  return stableStringify(Object.fromEntries(words))
}

/** What an entry holds besides its words, such as that the chat suggests an answer. */
const restOf = (entry: unknown): string => {
  const rest = Object.entries(recordOf(entry)).filter(
    ([name, value]) => name !== 'id' && value && typeof value !== 'string',
  )
  return stableStringify(Object.fromEntries(rest))
}

const byWords = (list: unknown) => new Map(listOf(list).map((entry) => [wordsOf(entry), entry]))

/** `edited` was made from `before`. Keeps what a colleague has changed in the list since. */
function mergeLists(before: unknown, edited: readonly unknown[], newest: unknown): unknown[] {
  const [known, mine, stored] = [byWords(before), byWords(edited), byWords(newest)]
  const kept = edited.flatMap((entry) => {
    const words = wordsOf(entry)
    if (!known.has(words)) return [entry]
    if (!stored.has(words)) return []
    // What wasn't touched here is taken as it is stored now.
    return [restOf(entry) === restOf(known.get(words)) ? stored.get(words) : entry]
  })
  const added = listOf(newest).filter((entry) => !known.has(wordsOf(entry)) && !mine.has(wordsOf(entry)))
  return [...kept, ...added]
}

/**
 * Saves some fields, which were edited over the settings `before`. Lists are stored whole, so the newest are read first.
 * If the answer is lost, the settings are read again: sent again, a new entry would be there twice.
 */
export async function saveOrFind<Settings extends object>(
  changes: Partial<Settings>,
  before: Partial<Settings>,
  { save, read }: Calls<Settings>,
): Promise<Settings> {
  const sent = { ...changes }
  if (Object.values(changes).some(Array.isArray)) {
    const newest = await beforeSending(read())
    for (const [field, value] of Object.entries(changes)) {
      const key = field as keyof Settings
      if (Array.isArray(value)) Object.assign(sent, { [field]: mergeLists(before[key], value, newest?.[key]) })
    }
  }
  try {
    return await save(sent)
  } catch (error) {
    if (failureOf(error).kind !== 'unknown') throw error
    const stored = await read().catch(() => null)
    if (stored && holds(stored, sent)) return stored
    throw error
  }
}

export const savePracticeKnowledge = (changes: PracticeKnowledge, before: PracticeKnowledge = {}) =>
  saveOrFind<PracticeKnowledge>(changes, before, {
    save: (sent) => window.kivo.aiPanel.saveKnowledge(sent),
    read: async () => (await window.kivo.aiPanel.knowledge()).data,
  })
