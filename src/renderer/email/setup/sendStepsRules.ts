// The e-mail that tells whoever manages the website what to add. The note goes to a stranger under the service's name, so
// it may hold nothing that leads anywhere.
import {
  STEPS_ADDRESS_MAX,
  STEPS_NOTE_MAX,
  type NoteCode,
  type SendStepsInput,
  type StepsCode,
} from '#shared/email/emailDomains.ts'
import { DOMAIN_LABEL } from '#shared/values/links.ts'

const LOCAL_PART = String.raw`[^\s@<>()[\]\\,;:"]{1,64}`
const ADDRESS = new RegExp(`^${LOCAL_PART}@${DOMAIN_LABEL}(?:\\.${DOMAIN_LABEL})+$`, 'i')

/** The typed address, if it is a single plain one. */
export function stepsAddress(typed: string): string | null {
  const address = typed.trim()
  return address.length <= STEPS_ADDRESS_MAX && ADDRESS.test(address) ? address : null
}

/** Line breaks are fine; tabs, other controls and what can't be seen are not. */
const NOT_PLAIN = /[^\P{Cc}\n]|[\u200b-\u200f\u2028-\u202e\u2066-\u2069\ufeff]/u
const MARKUP = /[<>]|&(?:#x?[0-9a-f]+|[a-z][a-z0-9]{1,31});?/i
const AT_SIGN = /[@\uff20\ufe6b]/
const FULL_STOPS = /[\u3002\uff0e\uff61]/g

const URLISH = new RegExp(
  [
    String.raw`[a-z][a-z0-9+.-]*://`,
    String.raw`\b(?:https?|ftp|mailto|javascript|data|tel|sms|file|wss?):`,
    String.raw`\bwww\.`,
    String.raw`(?<![a-z0-9-])(?:${DOMAIN_LABEL}\.)+(?:xn--[a-z0-9-]{2,59}|[a-z]{2,63})(?![a-z0-9-])`,
    String.raw`\b\d{1,3}(?:\.\d{1,3}){3}\b`,
    '//',
  ].join('|'),
  'iu',
)

const codePoints = (text: string) => Array.from(text).length

const tidied = (note: string) => note.replaceAll(/\r\n?/g, '\n').trim().normalize('NFC')

export function noteProblem(typed: string): NoteCode | null {
  const note = tidied(typed)
  if (codePoints(note) > STEPS_NOTE_MAX) return 'note_too_long'
  if (NOT_PLAIN.test(note) || MARKUP.test(note)) return 'note_html'
  const folded = note.normalize('NFKC').replaceAll(FULL_STOPS, '.')
  return AT_SIGN.test(note) || URLISH.test(folded) ? 'note_link' : null
}

export const noteCount = (typed: string): number => codePoints(typed.trim())

export function stepsRequest(domain_id: string, to: string, note: string): SendStepsInput | StepsCode {
  const address = stepsAddress(to)
  if (!address) return 'INVALID_ADDRESS'
  return noteProblem(note) ?? { domain_id, to: address, note: tidied(note) || null }
}
