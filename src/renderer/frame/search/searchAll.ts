/*
 * Ranks everything the palette can offer for one query: pages, settings, forms, fax entries,
 * people and actions. The typed text is folded and split into an optional verb and the rest;
 * people are matched against the rest, places and fixed actions against the whole. The best
 * contact is worked out first, because the call and text actions are derived from it. All
 * candidates then meet in one ranking, where a score of zero or less means "leave out", which is
 * also how missing rights are expressed.
 */
import { conversationPath } from '#renderer/frame/shell/navigation.ts'
import type { NavRoute } from '#renderer/frame/shell/navRoutes.ts'
import { emergencyCodeOf, formatPhone, readDialled, senderLabel } from '#shared/clients/phone.ts'
import { groupBy } from '#shared/values/groupBy.ts'
import { dots, fold } from '#shared/values/words.ts'

import { faxCandidates } from './faxCandidates.ts'
import { digits, foldedScore, keywordScore, looksLikePhone, phoneScore, textScore, wordsScore } from './scores.ts'
import { GROUP_ORDER, groupOf, PER_GROUP, type Candidate, type Searched, type SearchResult } from './searchResult.ts'

/**
 * The empty phone is for opening the dialer with no number. Like the two below, it has no score:
 * an empty query lists it as it is, and a real query adds one.
 */
const START_CALL = { kind: 'call', id: 'action:call', label: 'Start a call', phone: '' } as const
const ADD_LINE = { kind: 'add-line', id: 'action:add-line', label: 'Add a line', path: '/lines?add=1' } as const
const MOVE_NUMBER = {
  kind: 'link',
  id: 'link:move-number',
  label: 'Move a number to another provider',
  detail: 'Lines › the line › ⋯ › Move this number',
  path: '/lines',
} as const

const CALL_WORDS = ['call', 'dial', 'dialer', 'keypad', 'new call', 'phone']
const ADD_LINE_WORDS = ['add line', 'new line', 'new number', 'get a number', 'buy a number']
const NEWSLETTER_WORDS = ['newsletter', 'new newsletter', 'email everyone', 'announcement']
// prettier-ignore
const MOVE_WORDS = [
  'move number', 'move my number', 'port out', 'port my number', 'transfer number', 'switch provider', 'leave kivo',
  'leaving', 'cancel number', 'take my number',
]

/** The best contact gets "Call" and "Text" actions from this score on. */
const ACTIONS_FROM = 60

/**
 * For "text maya", whole is "text maya", verb is "text" and who is "maya". All three are already
 * folded.
 */
interface Query {
  whole: string
  /** "call", "text" or "message", if the query starts with one of them. */
  verb: string | undefined
  /** What follows the verb, or else the whole query. */
  who: string
}

/**
 * For "call", the label "Start a call" gives 65 and the equal keyword gives 95 less 10, so the
 * result is 85.
 */
const scoreOf = (label: string, words: readonly string[], { whole }: Query) =>
  Math.max(textScore(label, whole), wordsScore(words, whole))

const page = ({ id, label, path }: NavRoute): SearchResult => ({ kind: 'page', id: `page:${id}`, label, path })

/**
 * Entries that don't match stay in with a score of 0 until the ranking. A form without a name is
 * shown as "Untitled form", but that label isn't searched. Ids are encoded in the path because
 * they may contain a slash.
 */
function placeCandidates({ routes, fax, canMoveNumber, settings, forms }: Searched, query: Query): Candidate[] {
  const faxesDetail = fax ? dots('More › Faxes', fax.newCount > 0 && `${fax.newCount} new`) : undefined
  return [
    ...routes.map((route) => ({
      ...page(route),
      detail: route.id === 'faxes' ? faxesDetail : undefined,
      score: scoreOf(route.label, route.keywords, query),
    })),
    ...(fax ? faxCandidates(fax, query.whole) : []),
    { ...MOVE_NUMBER, score: canMoveNumber ? scoreOf(MOVE_NUMBER.label, MOVE_WORDS, query) : 0 },
    ...settings.map(({ key, label, group, terms, path }) => ({
      kind: 'setting' as const,
      id: `setting:${key}`,
      label,
      detail: `Settings › ${group}`,
      path,
      score: scoreOf(label, terms.split(/\s+/), query),
    })),
    ...forms.map(({ id, name, live }) => ({
      kind: 'form' as const,
      id: `form:${id}`,
      label: name || 'Untitled form',
      detail: live ? 'Live' : 'Draft',
      path: `/forms/my-forms/${encodeURIComponent(id)}`,
      score: textScore(name, query.whole),
    })),
  ]
}

type Described = { id: string; detail: string } & (
  | { kind: 'contact'; path?: string }
  | { kind: 'conversation'; path: string }
)

/**
 * A person without a name is labelled from the phone number. What is in more counts as a keyword,
 * so it scores 40 at most and never leads to call or text actions.
 */
interface Person {
  name: string | null
  phone: string
  more?: string
}

/**
 * Keyed by the array itself, so a changed list must be a new array: editing one in place would
 * keep the old words. The entries go when the lists are no longer used.
 */
const foldedWords = new WeakMap<readonly Person[], { name: string; more: string }[]>()

/** Every key looks at each of them. */
function wordsOf(people: readonly Person[]) {
  const words =
    foldedWords.get(people) ?? people.map(({ name, more }) => ({ name: fold(name ?? ''), more: fold(more ?? '') }))
  foldedWords.set(people, words)
  return words
}

/** One letter matches thousands of people, so only the few that can be shown become results. */
function bestPeople<Found extends Person>(
  people: readonly Found[],
  { who }: Query,
  describe: (person: Found) => Described,
) {
  // Digits count only if the whole text looks like a number, so "maya 555" doesn't match by phone.
  // An empty string scores 0 there.
  const whoDigits = looksLikePhone(who) ? digits(who) : ''
  const words = wordsOf(people)
  // People are gathered by score instead of being sorted one by one; there are few distinct
  // scores, so even a long list needs one pass and a tiny sort. Equal scores keep the order of the
  // list.
  const byScore = new Map<number, Found[]>()
  for (const [index, person] of people.entries()) {
    const { name = '', more = '' } = words[index] ?? {}
    // The extra words are looked at only if neither name nor phone matches.
    const score = Math.max(foldedScore(name, who), phoneScore(person.phone, whoDigits)) || keywordScore(more, who)
    if (score === 0) continue
    const equals = byScore.get(score)
    if (equals) equals.push(person)
    else byScore.set(score, [person])
  }
  const best = new Map<string, Candidate & { phone: string }>()
  for (const [score, matches] of [...byScore].toSorted(([one], [other]) => other - one)) {
    for (const person of matches) {
      // Leaves just the inner loop; any later score stops at its first person in the same way.
      if (best.size === PER_GROUP) break
      const { name, phone } = person
      const result = describe(person)
      // The highest scores come first, so of several people with one id the best match stays.
      if (!best.has(result.id)) best.set(result.id, { ...result, label: name || senderLabel(phone), phone, score })
    }
  }
  return [...best.values()]
}

/**
 * The action that the verb names gets the full lead and the other one less. For "text" and a lead
 * of 101, Text gets 101 and Call 100.
 */
function callAndText(
  to: { id: string; label: string; detail?: string | undefined; phone: string },
  lead: number,
  { verb }: Query,
): Candidate[] {
  const { id, label, detail, phone } = to
  const wantsText = verb === 'text' || verb === 'message'
  return [
    { kind: 'call', id: `call:${id}`, label: `Call ${label}`, detail, phone, score: wantsText ? lead - 1 : lead },
    { kind: 'text', id: `text:${id}`, label: `Text ${label}`, detail, phone, score: wantsText ? lead : lead - 1 },
  ]
}

function reachCandidates(query: Query, contact: (Candidate & { phone: string }) | undefined): Candidate[] {
  const { who, verb } = query
  if (looksLikePhone(who) && digits(who).length >= 10) {
    // The number is read whole: ten digits cut from a longer one would be a stranger's.
    const dialled = readDialled(who)
    // A long number that can't be read gives no action at all, not even for a contact.
    if (!('number' in dialled)) return []
    return callAndText({ id: digits(who), label: formatPhone(dialled.number), phone: dialled.number }, 90, query)
  }
  // A name that merely contains the query scores 50 and gets no actions; a match at the start of a
  // word scores 65 and does.
  if (!contact?.phone || contact.score < ACTIONS_FROM) return []
  // With a verb, 101 puts the action above any name match, which reaches 95 at most. Without one
  // it follows the contact: 80 for "maya" gives Call 79 and Text 78.
  return callAndText({ ...contact, id: contact.phone }, verb ? 101 : contact.score - 1, query)
}

/**
 * With a verb the query is about a person, so these are left out. "call" alone has no verb, as
 * nothing follows it, and still finds "Start a call". A missing right sets the score to 0.
 */
function fixedActions({ canAddLine, canSendNewsletter, newNewsletterPath }: Searched, query: Query): Candidate[] {
  if (query.verb) return []
  return [
    { ...START_CALL, score: scoreOf(START_CALL.label, CALL_WORDS, query) },
    { ...ADD_LINE, score: canAddLine ? scoreOf(ADD_LINE.label, ADD_LINE_WORDS, query) : 0 },
    {
      kind: 'send-newsletter',
      id: 'action:send-newsletter',
      label: 'Write a newsletter…',
      path: newNewsletterPath ?? '',
      score: canSendNewsletter ? scoreOf('Write a newsletter', NEWSLETTER_WORDS, query) : 0,
    },
  ]
}

/** The best of each group, and the groups by their best. */
function ranked(candidates: readonly Candidate[]): SearchResult[] {
  const groups = groupBy(
    candidates.filter(({ score }) => score > 0),
    groupOf,
  )
  // Sorting is stable, so groups with equal best scores keep GROUP_ORDER, and candidates with
  // equal scores keep the order they came in. Empty groups count as 0 and vanish when flattened.
  return GROUP_ORDER.map((group) =>
    (groups.get(group) ?? []).toSorted((one, other) => other.score - one.score).slice(0, PER_GROUP),
  )
    .toSorted((one, other) => (other[0]?.score ?? 0) - (one[0]?.score ?? 0))
    .flat()
}

/** Runs in the page: what someone types here is never sent anywhere. */
export function searchAll(typed: string, data: Searched): SearchResult[] {
  // Single spaces matter later: the verb is recognised by exactly one space after it, and names
  // are compared with the text as a whole.
  const whole = fold(typed).trim().replace(/\s+/g, ' ')
  // Before the first key, which would otherwise wait for it.
  for (const people of [data.contacts, data.conversations]) wordsOf(people)
  // Nothing is ranked or cut here, so all pages appear, in route order, and no people.
  if (!whole) return [START_CALL, ...(data.canAddLine ? [ADD_LINE] : []), ...data.routes.map(page)]

  // If the pattern doesn't match, verb stays undefined and who falls back to the whole query.
  const [, verb, who = whole] = /^(call|text|message) (.+)$/.exec(whole) ?? []
  const query = { whole, verb, who }
  const contacts = bestPeople(data.contacts, query, ({ phone, path }) => ({
    kind: 'contact',
    // Family members may share a number.
    id: `contact:${path ?? phone}`,
    detail: formatPhone(phone),
    ...(path && { path }),
  }))
  const conversations = bestPeople(data.conversations, query, ({ id, line, name, phone }) => ({
    kind: 'conversation',
    id: `conv:${id}`,
    // Two clients may have one name.
    detail: dots('Messages', line, name && senderLabel(phone)),
    path: conversationPath(id),
  }))
  // An emergency number is only ever called, whatever the verb says.
  const code = emergencyCodeOf(who)
  // The code replaces all other actions, so "text 988" gives one call at 100. People and places
  // that match are still listed.
  const actions: Candidate[] = code
    ? [{ kind: 'call', id: `call:${code}`, label: `Call ${code}`, phone: code, score: 100 }]
    : [...reachCandidates(query, contacts[0]), ...fixedActions(data, query)]

  return ranked([...placeCandidates(data, query), ...contacts, ...conversations, ...actions])
}
