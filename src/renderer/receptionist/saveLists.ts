// Settings that the service keeps without versions, while colleagues may be editing them too.
import { changeNewest } from '#renderer/data/saving/changeNewest.ts'
import type { PracticeKnowledge } from '#shared/practice/receptionist.ts'
import { isRecordObject, listOf, recordOf } from '#shared/values/read.ts'
import { stableStringify } from '#shared/values/stableStringify.ts'

interface Calls<Settings> {
  save: (changes: Partial<Settings>) => Promise<Settings>
  read: () => Promise<Settings | null>
}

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
function mergeLists(before: unknown, edited: unknown, newest: unknown): unknown[] {
  const [known, mine, stored] = [byWords(before), byWords(edited), byWords(newest)]
  const kept = [...mine].flatMap(([words, entry]) => {
    if (!known.has(words)) return [entry]
    if (!stored.has(words)) return []
    // What wasn't touched here is taken as it is stored now.
    return [restOf(entry) === restOf(known.get(words)) ? stored.get(words) : entry]
  })
  const added = listOf(newest).filter((entry) => !known.has(wordsOf(entry)) && !mine.has(wordsOf(entry)))
  return [...kept, ...added]
}

/** Saves some fields, which were edited over the settings `before`. Lists are stored whole, so the newest are read first. */
export async function saveLists<Settings extends object>(
  changes: Partial<Settings>,
  before: Partial<Settings>,
  { save, read }: Calls<Settings>,
): Promise<Settings> {
  const lists = Object.entries(changes).filter(([, value]) => Array.isArray(value))
  if (lists.length === 0) return save(changes)
  const merged = await changeNewest(read, (newest) =>
    lists.map(([field, edited]) => {
      const key = field as keyof Settings
      return [field, mergeLists(before[key], edited, newest?.[key])]
    }),
  )
  return save({ ...changes, ...Object.fromEntries(merged) })
}

export const savePracticeKnowledge = (changes: PracticeKnowledge, before: PracticeKnowledge = {}) =>
  saveLists<PracticeKnowledge>(changes, before, {
    save: (sent) => window.kivo.aiPanel.saveKnowledge(sent),
    read: async () => (await window.kivo.aiPanel.knowledge()).data,
  })
