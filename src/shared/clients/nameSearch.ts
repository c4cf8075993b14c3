import { fold, searchFor, startsWord } from '#shared/values/words.ts'

import { fullName } from './contacts.ts'

const wordsOf = (text: string): string[] =>
  fold(text)
    .split(/[^\p{L}\p{N}]+/u)
    .filter(Boolean)

/** Whether every typed word begins a word of the name. */
export function matchesName(name: string, typed: string): boolean {
  const words = wordsOf(name)
  return wordsOf(typed).every((start) => words.some((word) => word.startsWith(start)))
}

/** People write their name shorter or longer from one form to the next. Without a name it may be anybody. */
export const mayBeSamePerson = (name: string | null, other: string | null): boolean =>
  !name || !other || matchesName(name, other) || matchesName(other, name)

/** The name of something that went to a phone or an address that a family shares. Clients may have changed theirs. */
export const mayBeNamed = (
  contact: { first_name: string; last_name: string; former_names?: string[] | undefined },
  name: string | null,
): boolean =>
  [fullName(contact), ...(contact.former_names ?? [])].some((theirs) => mayBeSamePerson(theirs || null, name))

interface Named {
  person_id?: string | null
  merged_ids?: string[] | undefined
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
      const folded = fold(name)
      // What was paid before a merge is listed under the merged contact.
      return {
        ids: [contact.person_id, ...(contact.merged_ids ?? [])],
        name: folded,
        rank: folded.startsWith(start) ? 0 : 1,
      }
    })
    .toSorted((one, other) => one.rank - other.rank || (one.name < other.name ? -1 : Number(one.name > other.name)))
    .flatMap(({ ids }) => ids)
    .slice(0, max)
}

interface ShownPerson {
  name: string | null
  phones: readonly (string | null)[]
}

/**
 * For a list from which a client is picked: whoever matches by the name and numbers that it shows, and first those whose name
 * begins with what was typed, since Enter takes the first.
 */
export function searchPeople<Item>(items: readonly Item[], typed: string, shown: (item: Item) => ShownPerson): Item[] {
  const [matches, start] = [searchFor(typed), fold(typed).trim()]
  const rankOf = (name: string) => (name.startsWith(start) ? 0 : startsWord(name, start) ? 1 : 2)
  const found = items.flatMap((item) => {
    const { name, phones } = shown(item)
    return matches([name], phones) ? { item, rank: start ? rankOf(fold(name ?? '')) : 0 } : []
  })
  return found.toSorted((one, other) => one.rank - other.rank).map(({ item }) => item)
}
