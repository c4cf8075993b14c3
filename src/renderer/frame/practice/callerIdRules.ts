// What phones can show of a name: 15 plain capitals, digits and blanks.
import { isTollFreeE164 } from '#shared/clients/phone.ts'

import { badCharText, CALLER_ID_COPY, initialsNudgeText, tooManyText, type CallerIdFold } from './callerIdCopy.ts'
import { nameWords, withoutAccents } from './nameWords.ts'

export const CNAM_MAX = 15

const STOPWORDS = 'AND OF THE FOR AT IN A AN'.split(' ')
const GENERIC = 'CENTER CENTRE ASSOCIATES GROUP CLINIC SERVICES PRACTICE OFFICE PARTNERS'.split(' ')
const MODIFIERS =
  'FAMILY MENTAL BEHAVIORAL BEHAVIOURAL PHYSICAL INTEGRATIVE INTEGRATED HOLISTIC PEDIATRIC ADOLESCENT CHILD CHILDREN CHILDRENS MARRIAGE COUPLES SPEECH OCCUPATIONAL SPORTS PRIMARY URGENT GENERAL COSMETIC FUNCTIONAL'.split(
    ' ',
  )
const TITLES = ['DR', 'DOCTOR']

const hasLetter = (word: string) => /[A-Z]/.test(word)

/** Turns what someone types, key by key, into what phones can show. A blank at the end stays: a word may follow. */
export function foldCallerIdInput(raw: string): CallerIdFold {
  const accented = Array.from(raw).find((char) => {
    const plain = withoutAccents(char)
    return plain !== char && /^[A-Za-z]$/.test(plain)
  })
  return {
    text: withoutAccents(raw)
      .toUpperCase()
      .replace(/\s*&\s*/g, ' AND ')
      .replace(/['’.]/g, '')
      .replace(/\s+/g, ' ')
      .replace(/^ /, ''),
    amp: raw.includes('&'),
    accent: accented ? { from: accented.toUpperCase(), to: withoutAccents(accented).toUpperCase() } : null,
  }
}

/** What is checked and saved. */
const callerIdValue = (text: string): string => text.trim()

export interface CallerIdCheck {
  value: string
  count: number
  level: 'empty' | 'error' | 'nudge' | 'max' | 'ok'
  message: string
  canSave: boolean
  /** A name that people recognise more easily. */
  useInstead: string | null
}

type Initials = ReturnType<typeof initialsWithKeyWord>

export function checkCallerId(text: string, initials?: Initials): CallerIdCheck {
  const value = callerIdValue(text)
  const count = value.length
  const result = (level: CallerIdCheck['level'], message: string, useInstead: string | null = null) => ({
    value,
    count,
    level,
    message,
    canSave: level !== 'empty' && level !== 'error',
    useInstead,
  })
  const badChar = /[^A-Z0-9 ]/u.exec(value)?.[0]

  if (!value) return result('empty', CALLER_ID_COPY.empty)
  if (badChar) return result('error', badCharText(badChar))
  if (count > CNAM_MAX) return result('error', tooManyText(count - CNAM_MAX))
  if (!hasLetter(value)) return result('error', CALLER_ID_COPY.noLetter)
  if (value === initials?.initials) return result('nudge', initialsNudgeText(initials.suggestion), initials.suggestion)
  if (count === CNAM_MAX) return result('max', CALLER_ID_COPY.atMax)
  return result('ok', CALLER_ID_COPY.capitals)
}

/** "CMW" and "CMW WELLNESS" for the Center for Mental Wellness; null for a name of one word. */
export function initialsWithKeyWord(name: string): { initials: string; suggestion: string | null } | null {
  const words = nameWords(name).filter((word) => !STOPWORDS.includes(word))
  if (words.length < 2) return null
  const initials = words.map((word) => word.charAt(0)).join('')
  const telling = words.findLast((word) => hasLetter(word) && !GENERIC.includes(word) && !MODIFIERS.includes(word))
  const suggestion = `${initials} ${telling ?? words.at(-1)}`
  return { initials, suggestion: suggestion.length <= CNAM_MAX ? suggestion : null }
}

/** Why the service proposes a name. */
export function suggestionReason(suggestion: string, practiceName: string): string {
  const [first, ...rest] = suggestion.split(' ')
  if (suggestion === nameWords(practiceName).join(' ')) return 'Your practice name'
  if (rest.length > 0 && first === initialsWithKeyWord(practiceName)?.initials) return 'Initials and what you do'
  return rest.length === 0 ? 'First word' : 'Shortened'
}

/** A name for the line of one person, or none where the person's name has no letters. */
export function callerIdFromPerson(name: string): string {
  const words = nameWords(name).filter(hasLetter)
  const [first = ''] = words
  const last = words.at(-1) ?? ''
  if (TITLES.includes(first) && words.length > 1) return `DR ${last}`.slice(0, CNAM_MAX).trim()
  const fitting = [words.join(' '), `${first.charAt(0)} ${last}`].find((text) => text.length <= CNAM_MAX)
  return words.length === 0 ? '' : (fitting ?? last.slice(0, CNAM_MAX))
}

export type LineCallerId =
  | { tollFree: true }
  | { tollFree: false; name: string | null; source: 'line' | 'practice'; failed: boolean }

export interface LineToName {
  telnyx_number?: string | null
  cnam?: string | null
  cnam_status?: string | null
  caller_id_name_override?: string | null
}

/** The name that calls from one line show. Toll-free numbers show none. */
export function lineCallerId(line: LineToName, practiceName: string | null): LineCallerId {
  if (line.cnam_status === 'toll_free' || isTollFreeE164(line.telnyx_number)) return { tollFree: true }
  const own = line.caller_id_name_override?.trim() || null
  const listed = line.cnam_status === 'listed' ? line.cnam?.trim() : null
  return {
    tollFree: false,
    name: own ?? (practiceName || listed || null),
    source: own ? 'line' : 'practice',
    failed: line.cnam_status === 'failed',
  }
}
