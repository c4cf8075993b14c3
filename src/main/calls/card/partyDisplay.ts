/*
 * Turns what is known of a call into the texts and flags that the card draws. The title is the
 * name, else the screening label, else the number; the number moves to the subtitle when something
 * better took the title.
 */
import type { RingingScreening } from '#shared/calls/callScreening.ts'
import { formatPhone } from '#shared/clients/phone.ts'

import type { PartyDisplay } from './page/cardState.ts'

const UNKNOWN_CALLER = 'Unknown caller'
const NAME_HINT = 'When you answer, you’ll hear the name they said first. The caller doesn’t.'

/** Whom the call is with, and on which line. */
export interface CallParty {
  number?: string
  name?: string | null
  line?: string
  practice?: string
  /** The caller-ID name that the other end sees. */
  showsAs?: string | null
  /** The 911 address notice. */
  note?: string | null
  screening?: RingingScreening | null
  /** Anyone may be looking at the screen, so nothing may tell who is calling, or why. */
  locked?: boolean
}

const trimmed = (text: string | null | undefined) => text?.trim() ?? ''

export const isContactable = (number: string): boolean => /^\+?\d+$/.test(number)

function formatCallNumber(number: string): string {
  if (!number) return UNKNOWN_CALLER
  // An address with letters in it isn't a phone number and is shown as it is.
  return /[a-z]/i.test(number) ? number : formatPhone(number)
}

function whisperHint(screening: RingingScreening | null | undefined, known: boolean): string {
  if (screening?.method === 'say_name' && !known) return NAME_HINT
  return screening?.whisper ? `When you answer, you’ll hear “${screening.whisper}” first. The caller doesn’t.` : ''
}

export function partyDisplay(party: CallParty): PartyDisplay {
  const locked = party.locked === true
  // Without a screening, the label, the whisper and the screened mark below come out empty too.
  const screening = locked ? null : party.screening
  // A name without a single letter, such as a repeated phone number, counts as no name.
  const name = !locked && /\p{L}/u.test(party.name ?? '') ? trimmed(party.name) : ''
  const label = screening?.method === 'say_name' ? UNKNOWN_CALLER : trimmed(screening?.label)
  // The word "unknown" in place of a number becomes empty, which formatCallNumber shows as
  // "Unknown caller".
  const number = trimmed(party.number).replace(/^unknown$/i, '')
  const [practice, line] = [trimmed(party.practice), trimmed(party.line)]
  return {
    title: name || label || formatCallNumber(number),
    subtitle: (name || label) && number ? formatCallNumber(number) : '',
    known: name !== '',
    screened: label !== '' && !name,
    whisper: whisperHint(screening, name !== ''),
    note: trimmed(party.note),
    contactable: !locked && isContactable(number),
    place: practice || line ? { practice, line, showsAs: trimmed(party.showsAs) } : null,
  }
}
