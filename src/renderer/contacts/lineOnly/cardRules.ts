/*
 * Turns contact cards into what a card list shows: label choices, the cards that pass a search,
 * their order by name, groups by first letter and a mail link. The functions take cards and hand
 * back new arrays, leaving their input as it was. They build on each other: groupCards expects the
 * order that sortCards gives, and sortCards orders by cardName, so a card without a name still has
 * a place.
 */
import type { ContactCard } from '#shared/clients/contacts.ts'
import { formatPhone } from '#shared/clients/phone.ts'
import { capitalize, searchFor } from '#shared/values/words.ts'
import type { StatusTone } from '#ui/StatusTag.tsx'

export const BUILT_IN_LABELS: readonly { value: string; label: string; tone: StatusTone }[] = [
  { value: 'client', label: 'Client', tone: 'tint' },
  { value: 'lead', label: 'Lead', tone: 'attention' },
  { value: 'provider', label: 'Provider', tone: 'ai' },
  { value: 'insurance', label: 'Insurance', tone: 'neutral' },
  { value: 'vendor', label: 'Vendor', tone: 'muted' },
]

const builtIn = (value: string) => BUILT_IN_LABELS.find((label) => label.value === value)

export const labelText = (value: string): string => builtIn(value)?.label ?? capitalize(value)
export const labelColor = (value: string): StatusTone => builtIn(value)?.tone ?? 'neutral'

/** The built-in labels, then the custom ones in use. */
export function labelsIn(cards: readonly ContactCard[]) {
  // A Set keeps the order of insertion, so the built-in labels stay first and a custom label on
  // ten cards is listed once.
  const values = new Set([...BUILT_IN_LABELS.map(({ value }) => value), ...cards.map(({ label }) => label)])
  values.delete('')
  return [...values].map((value) => ({ value, label: labelText(value) }))
}

export function filterCards(cards: readonly ContactCard[], query: string, label: string | null): ContactCard[] {
  const matches = searchFor(query)
  return cards.filter(
    (card) =>
      (!label || card.label === label) && matches([card.display_name, card.email, card.company], [card.phone_norm]),
  )
}

/** A note makes a card for a number that nobody has named yet. */
export const cardName = ({ display_name, phone_norm }: ContactCard): string => display_name || formatPhone(phone_norm)

const collator = new Intl.Collator()

export const sortCards = (cards: readonly ContactCard[]): ContactCard[] =>
  cards.toSorted((one, other) => collator.compare(cardName(one), cardName(other)))

/**
 * Array.from splits by code point, so a name that starts with an emoji isn't cut in the middle of
 * a surrogate pair.
 */
export const initialOf = (name: string): string => (Array.from(name)[0] ?? '').toUpperCase()

export function groupCards(sorted: readonly ContactCard[]) {
  const groups: { letter: string; cards: ContactCard[] }[] = []
  for (const card of sorted) {
    const letter = initialOf(card.display_name) || '#'
    // Only the last group is compared: A, A, B gives two groups, but unsorted A, B, A would give
    // three.
    const last = groups.at(-1)
    if (last?.letter === letter) last.cards.push(card)
    else groups.push({ letter, cards: [card] })
  }
  return groups
}

/** Encoded, because a "?" in an address would add fields such as a second recipient to the mail. */
export const mailtoOf = (email: string): string => `mailto:${encodeURIComponent(email).replace('%40', '@')}`
