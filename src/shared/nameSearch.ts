import { fullName } from './contacts.ts'

/** Without accents and capitals. */
const foldText = (text: string): string =>
  text
    .normalize('NFD')
    .replace(/[\u0300-\u036F]/g, '')
    .toLowerCase()

const wordsOf = (text: string): string[] =>
  foldText(text)
    .split(/[^\p{L}\p{N}']+/u)
    .filter(Boolean)

/** Whether every typed word begins a word of the name. */
export function matchesName(name: string, typed: string): boolean {
  const words = wordsOf(name)
  return wordsOf(typed).every((start) => words.some((word) => word.startsWith(start)))
}

interface Named {
  person_id?: string | null
  first_name?: string
  last_name?: string
}

/** The ids of matching contacts; first those whose name begins with what was typed. */
export function matchPeopleByName(contacts: readonly Named[], typed: string, max: number): string[] {
  const start = wordsOf(typed).join(' ')
  if (!start || max <= 0) return []
  return contacts
    .flatMap((contact) => {
      const name = fullName(contact)
      if (!contact.person_id || wordsOf(name).length === 0 || !matchesName(name, typed)) return []
      const folded = foldText(name)
      return { id: contact.person_id, name: folded, rank: folded.startsWith(start) ? 0 : 1 }
    })
    .toSorted((one, other) => one.rank - other.rank || (one.name < other.name ? -1 : Number(one.name > other.name)))
    .slice(0, max)
    .map(({ id }) => id)
}
