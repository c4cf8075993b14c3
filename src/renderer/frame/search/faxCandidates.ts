/*
 * Turns the fax data into scored search candidates: fixed links and the send action, fax contacts,
 * and single faxes. A query that is about faxes in general lifts the fixed entries and brings in a
 * few sample contacts, even if no name matches. Entries may leave here with a score of zero or
 * less; searchAll drops those.
 */
import type { SearchedFaxes } from '#renderer/frame/shell/feature.ts'
import { formatPhone } from '#shared/clients/phone.ts'
import { dots, fold } from '#shared/values/words.ts'

import { digits, phoneScore, textScore, wordsScore } from './scores.ts'
import type { Candidate } from './searchResult.ts'

const FAX_WORDS = ['fax', 'faxes', 'fax contacts', 'offices', 'fax number', 'send a fax', 'referral', 'records']
const FAXES_SEARCHED = 300
const FAXES_FOUND = 5
/** How many fax contacts are offered for a query that is merely about faxes. */
const SAMPLE_CONTACTS = 2

function contactCandidates(contacts: SearchedFaxes['contacts'], query: string, aboutFaxes: boolean): Candidate[] {
  // A sample is used up only by a contact that doesn't match by itself. For "referral" and the
  // contacts North, South and West, the first two get 20 and the third gets 0.
  let samples = aboutFaxes ? SAMPLE_CONTACTS : 0
  return (contacts ?? []).map(({ id, name, faxNumber, kind }) => ({
    kind: 'fax-contact',
    id: `faxc:${id}`,
    label: name,
    detail: dots(formatPhone(faxNumber), kind),
    path: `/faxes/contacts/${encodeURIComponent(id)}`,
    score: Math.max(textScore(name, query), phoneScore(faxNumber, digits(query))) || (samples-- > 0 ? 20 : 0),
  }))
}

/** Faxes are found by sender, title and label, never by what is on their pages. */
function matchingFaxes(faxes: SearchedFaxes['faxes'], query: string): Candidate[] {
  const found: Candidate[] = []
  for (const { id, title, label, when, path } of faxes.slice(0, FAXES_SEARCHED)) {
    const words = fold(`${title} ${label}`)
    // Lets the words of a query be spread over title and label, in any order.
    const hasEveryWord = query.includes(' ') && query.split(' ').every((word) => words.includes(word))
    const match = Math.max(
      textScore(title, query),
      textScore(label, query),
      wordsScore(words.split(/\s+/), query),
      hasEveryWord ? 55 : 0,
    )
    // Skipped here, as a fax that doesn't match would otherwise use up one of the five places.
    if (match === 0) continue
    // Keeps single faxes below strong matches elsewhere: an exact title scores 95, is capped at 70
    // and ends at 66.
    const score = Math.min(match, 70) - 4
    found.push({ kind: 'link', id: `fax:${id}`, label: dots(label, title), detail: `Fax · ${when}`, path, score })
    // The first five matches in list order are kept, not the five best.
    if (found.length === FAXES_FOUND) break
  }
  return found
}

export function faxCandidates({ contacts, number, canSend, faxes }: SearchedFaxes, query: string): Candidate[] {
  // The floor of 60 serves fragments such as "ax", which is inside "fax" but starts no word, so
  // wordsScore gives 0.
  const faxy = Math.max(wordsScore(FAX_WORDS, query), textScore('fax', query) > 0 ? 60 : 0)
  const scoreOf = (label: string) => Math.max(textScore(label, query), faxy)
  // The small deductions keep a fixed order when all three score alike: "referral" gives 85, hence
  // 84, 83 and 82. An empty contact list still gets its link; null contacts don't.
  const fixed: (Candidate | null | false)[] = [
    contacts && {
      kind: 'link',
      id: 'link:fax-contacts',
      label: 'Fax contacts',
      detail: `Faxes › Fax contacts · ${contacts.length} saved`,
      path: '/faxes/contacts',
      score: scoreOf('Fax contacts') - 1,
    },
    number && {
      kind: 'link',
      id: 'link:fax-number',
      label: 'Fax number',
      detail: `Lines › ${number.name} · ${formatPhone(number.phone)}`,
      path: '/lines?fax=number',
      score: scoreOf('Fax number') - 2,
    },
    canSend && { kind: 'send-fax', id: 'action:send-fax', label: 'Send a fax…', score: scoreOf('Send a fax') - 3 },
  ]
  return [
    ...fixed.filter((candidate) => !!candidate),
    ...contactCandidates(contacts, query, faxy > 0),
    ...matchingFaxes(faxes, query),
  ]
}
