import { emergencyCodeOf, formatPhone, toE164Number } from '#shared/clients/phone.ts'
import { mergeChange } from '#shared/values/mergeChange.ts'
import { isRecordObject, listOf, numberOrNull, oneOf, recordOf, textOf, textOrNull } from '#shared/values/read.ts'

const MODES = ['988_only', 'oncall_then_988'] as const
export type CrisisMode = (typeof MODES)[number]

export interface OnCallContact {
  name: string
  /** E.164. Empty for a member of the practice, whose mobile the service rings. */
  number: string
  user_id?: string
}

/** What the service does with a caller who may be in crisis. Nobody is ever hung up on. */
export interface CrisisConfig {
  mode: CrisisMode
  /** In the order of ringing; each must press 1 to be connected. */
  oncall: OnCallContact[]
  ring_secs: number
}

export const MAX_CONTACTS = 3
export const MIN_RING_SECS = 15
export const MAX_RING_SECS = 60
const DEFAULT_RING_SECS = 25
export const CONTACT_NAME_MAX = 60

/** What the service stores, with the defaults for what it lacks. */
export function crisisConfigOf(stored: unknown): CrisisConfig {
  const { mode, oncall, ring_secs, ...others } = recordOf(stored)
  return {
    ...others,
    mode: oneOf(MODES, mode) ?? '988_only',
    oncall: listOf(oncall)
      .filter(isRecordObject)
      .map(({ user_id, ...one }) => {
        const member = textOrNull(user_id)
        return { ...one, name: textOf(one.name), number: textOf(one.number), ...(member && { user_id: member }) }
      }),
    ring_secs: numberOrNull(ring_secs) ?? DEFAULT_RING_SECS,
  }
}

/** Whether the service rings anyone before 988. With nobody listed, it doesn't. */
export const ringsOnCall = ({ mode, oncall }: Pick<CrisisConfig, 'mode' | 'oncall'>): boolean =>
  mode === 'oncall_then_988' && oncall.length > 0

/** Null is a record that wasn't read. */
export function crisisSummary(config: CrisisConfig | null): string {
  if (!config) return '—'
  if (!ringsOnCall(config)) return 'Give 988 and alert you'
  const [only, ...others] = config.oncall
  const who = others.length === 0 ? textOrNull(only?.name) : `${config.oncall.length} on-call people`
  return `Call ${who ?? 'your on-call person'} first, then 988`
}

/** Settings while they are edited. A contact's number is as typed, or as stored until someone types. */
export interface CrisisDraft {
  mode: CrisisMode
  oncall: OnCallContact[]
  /** Null while the field is empty. */
  ring_secs: number | null
}

export interface ContactErrors {
  name?: string
  number?: string
}

export interface CrisisCheck {
  errors: { contacts: ContactErrors[]; form?: string; ring?: string }
  /** What to save; null while there is an error. */
  config: CrisisConfig | null
}

/** The service rings a member's own mobile, so there is nothing to check. */
const isMember = ({ user_id, number }: OnCallContact) => !!user_id && !number.trim()
const isBlank = (contact: OnCallContact) => !contact.name.trim() && !contact.number.trim() && !isMember(contact)

/** E.164, or as typed while it is no whole number. */
export const contactNumber = (typed: string): string => toE164Number(typed) ?? typed

/** A contact's number as its field shows it. The text always reads back as the same number. */
export function contactNumberText(number: string): string {
  const text = formatPhone(number)
  return contactNumber(text) === number ? text : number
}

function nameError(name: string): string | undefined {
  if (!name) return 'Enter a name'
  return name.length > CONTACT_NAME_MAX ? `Use ${CONTACT_NAME_MAX} characters or fewer` : undefined
}

function numberError(typed: string, lineNumber: string | null, claimedBy: number | undefined): string | undefined {
  if (!typed.trim()) return 'Enter a phone number'
  const code = emergencyCodeOf(typed)
  if (code) return `${code} can’t be an on-call contact. Use the clinician’s phone.`
  const number = toE164Number(typed)
  if (!number) return 'Enter a full phone number, like (555) 123-4567'
  if (number === lineNumber) return 'This is the line’s own number. Use the clinician’s phone.'
  return claimedBy === undefined ? undefined : `Same number as contact ${claimedBy + 1}`
}

/** Checks every row, blank ones aside, and makes the record to save. `lineNumber` is the line's own, in E.164. */
export function validateCrisisDraft(draft: CrisisDraft, lineNumber: string | null): CrisisCheck {
  const claims = new Map<string, number>()
  const contacts = draft.oncall.map((contact, place): ContactErrors => {
    if (isBlank(contact) || isMember(contact)) return {}
    const name = nameError(contact.name.trim())
    const number = toE164Number(contact.number)
    const claimedBy = number ? claims.get(number) : undefined
    if (number && claimedBy === undefined) claims.set(number, place)
    const problem = numberError(contact.number, lineNumber, claimedBy)
    return { ...(name && { name }), ...(problem && { number: problem }) }
  })

  const oncall = draft.oncall
    .filter((contact) => !isBlank(contact))
    .map((contact) => ({ ...contact, name: contact.name.trim(), number: toE164Number(contact.number) ?? '' }))
  const form =
    oncall.length > MAX_CONTACTS
      ? `Add up to ${MAX_CONTACTS} contacts`
      : draft.mode === 'oncall_then_988' && oncall.length === 0
        ? 'Add at least one on-call contact, or choose 988 only'
        : undefined
  const { ring_secs: secs } = draft
  const inRange = secs !== null && secs >= MIN_RING_SECS && secs <= MAX_RING_SECS
  const ring = inRange ? undefined : `Choose ${MIN_RING_SECS} to ${MAX_RING_SECS} seconds`

  const ok = inRange && !form && contacts.every(({ name, number }) => !name && !number)
  return {
    errors: { contacts, ...(form && { form }), ...(ring && { ring }) },
    config: ok ? { ...draft, oncall, ring_secs: Math.round(secs) } : null,
  }
}

/** Blank rows never count, nor does another way to write the same number. */
export function crisisDraftChanged(saved: CrisisConfig, draft: CrisisDraft): boolean {
  const rows = draft.oncall.filter((contact) => !isBlank(contact))
  return (
    draft.mode !== saved.mode ||
    draft.ring_secs !== saved.ring_secs ||
    rows.length !== saved.oncall.length ||
    saved.oncall.some((contact, place) => {
      const { name = '', number = '', user_id } = rows[place] ?? {}
      return (
        name.trim() !== contact.name.trim() ||
        user_id !== contact.user_id ||
        contactNumber(number) !== contactNumber(contact.number)
      )
    })
  )
}

/** Whom an entry of the list is, however the name is written. */
const personIn = (entry: unknown): string => {
  const { user_id, number } = recordOf(entry)
  return textOrNull(user_id) ?? contactNumber(textOf(number))
}

/** Makes the change from `before` to `after` in the newest settings: whom a colleague took off call stays off. */
export function mergeCrisis(before: CrisisConfig, after: CrisisConfig, newest: CrisisConfig): CrisisConfig {
  const merged = mergeChange(before, after, newest, personIn)
  if (merged.oncall.length === 0) return { ...merged, mode: '988_only' }
  // On-call ended here for want of people, and now there is someone.
  return after.oncall.length === 0 ? { ...merged, mode: newest.mode } : merged
}

export interface CrisisTestStatus {
  /** "running", then "done". */
  status: string
  results: { name?: string; result: string }[]
  contacts: number
  /** Whom the test is calling now, counted from 0. */
  current: number
}

export function crisisTestOf(answer: unknown): CrisisTestStatus {
  const { status, results, contacts, current } = recordOf(answer)
  return {
    status: textOf(status),
    results: listOf(results)
      .map(recordOf)
      .map(({ name, result }) => ({ result: textOf(result), ...(typeof name === 'string' && { name }) })),
    contacts: numberOrNull(contacts) ?? 0,
    current: numberOrNull(current) ?? 0,
  }
}

const ANSWER_SECS = 25
const SPARE_SECS = 30

/** How long a test may take before the screen stops waiting. */
export const crisisTestTimeoutMs = (contacts: number, ringSecs: number): number =>
  (contacts * (ringSecs + ANSWER_SECS) + SPARE_SECS) * 1000

export const testPassed = (result: string | undefined): boolean => result === 'confirmed'

const TEST_RESULTS = new Map([
  ['confirmed', 'confirmed'],
  ['no_answer', 'didn’t answer'],
  ['no_press', 'answered but didn’t press 1 (it may have gone to voicemail)'],
  ['dial_failed', 'couldn’t be called. Check the number.'],
  ['ended:busy', 'was busy'],
  ['ended:user_busy', 'was busy'],
  ['ended:call_rejected', 'declined the call'],
])

export function testResultText(result: string | undefined): string {
  const words = TEST_RESULTS.get(result ?? '')
  if (words) return words
  return result?.startsWith('ended:') ? 'the call ended before they pressed 1' : 'didn’t confirm'
}

const OUTCOMES = new Map([
  ['lifeline', 'Transferred to 988'],
  ['988_given', 'Given the 988 number'],
  ['caller_left', 'Caller hung up before connecting'],
  ['failed', 'Transfer to 988 failed'],
  ['dialing', 'Calling on-call contacts'],
  ['awaiting_press', 'Calling on-call contacts'],
])

/** How a crisis call's escalation ended, or where it stands. Null while the service hasn't said. */
export function crisisStanding(status: string | null, connectedTo: string | null): string | null {
  if (status === 'connected') return `Connected to ${connectedTo || 'an on-call contact'}`
  return OUTCOMES.get(status ?? '') ?? null
}

export const crisisOutcomeText = (status: string | null, connectedTo: string | null): string =>
  crisisStanding(status, connectedTo) ?? 'Crisis call'
