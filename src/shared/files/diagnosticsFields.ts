// What support may learn of a computer. Both processes pass everything through this list, so that no names, numbers,
// messages, answers or passwords leave with it.
import { DAY_MS, dayOffset, formatDate, timeLabel } from '#shared/time/day.ts'
import { booleanOrNull, countOf, matching, numberOrNull, oneOf, recordOf } from '#shared/values/read.ts'

const MAX_CALLING = 20

export interface RingingLine {
  lineId: string
  via: 'own identity' | 'line login'
  ready: boolean
}

/**
 * Makes a sanitiser that cuts long text instead of rejecting it. Empty text and values that aren't
 * strings both become null.
 */
const short = (length: number) => (value: unknown) => (typeof value === 'string' ? value.slice(0, length) : '') || null
const orUnknown = (value: string | null) => value ?? 'unknown'

/** An id may not be a phone number in disguise. */
function safeId(value: unknown): string | null {
  // 'dev_7f3a' passes, while '5551234567' gives null because it is seven or more digits and
  // nothing else.
  return typeof value === 'string' && /^[\w-]{1,64}$/.test(value) && !/^\d{7,}$/.test(value) ? value : null
}

/** Only codes in the service's own format are kept: anything else may contain user input. */
export const serviceErrorCode = (value: unknown): string | null => matching(value, /^[A-Z][A-Z0-9_]{1,47}$/)

const SECRET_WORD = /\b(Bearer|Basic)\s+[\w.~+/=-]+/gi
const EMAIL = /[\w.%+-]+@[a-z0-9.-]+\.[a-z]{2,}/gi
/** What may be a phone number, in any writing. */
export const PHONE = /\+?\d[\d\s().-]{7,}\d/g
const LONG_WORD = /(?<![\w-])[\w-]{32,}(?![\w-])/g

export function scrubText(text: string): string {
  return text
    .replace(SECRET_WORD, '$1 [redacted]')
    .replace(EMAIL, '[email]')
    .replace(PHONE, '[number]')
    .replace(LONG_WORD, '[redacted]')
    .slice(0, 120)
}

function ringingLines(value: unknown): RingingLine[] | null {
  if (!Array.isArray(value)) return null
  // The cut comes before the checks, so malformed entries count towards the 20 as well. An entry
  // without a usable id or a known `via` is dropped, and a missing `ready` counts as false.
  return value.slice(0, MAX_CALLING).flatMap((entry) => {
    const { lineId: id, via: way, ready } = recordOf(entry)
    const lineId = safeId(id)
    const via = oneOf(['own identity', 'line login'], way)
    return lineId && via ? [{ lineId, via, ready: ready === true }] : []
  })
}

/** The report's fields in order, each with its sanitiser. Called with null, a sanitiser gives the field's default. */
const SANITIZE = {
  // A version with any other character is replaced as a whole: '1.8 2' becomes 'unknown'.
  appVersion: (value: unknown) =>
    typeof value === 'string' && /^[0-9A-Za-z.+-]{1,32}$/.test(value) ? value : 'unknown',
  updateChannel: short(32),
  platform: (value: unknown) => orUnknown(short(16)(value)),
  osRelease: (value: unknown) => orUnknown(short(40)(value)),
  arch: (value: unknown) => orUnknown(short(16)(value)),
  // Everything except 'staging' is reported as production, including a missing value.
  environment: (value: unknown) => (value === 'staging' ? 'staging' : 'production'),
  deviceId: safeId,
  practiceId: safeId,
  signedIn: (value: unknown) => value === true,
  sessionRenewedAt: numberOrNull,
  lastError: (value: unknown) => {
    const { at, message } = recordOf(value)
    const time = numberOrNull(at)
    return time !== null && typeof message === 'string' ? { at: time, message: scrubText(message) } : null
  },
  // Without a time and a status there is no error to report, but a rejected code only becomes null
  // and the error stays.
  lastApiError: (value: unknown) => {
    const record = recordOf(value)
    const [at, status] = [numberOrNull(record.at), numberOrNull(record.status)]
    return at !== null && status !== null ? { at, status, code: serviceErrorCode(record.code) } : null
  },
  unauthorized24h: countOf,
  lastSyncAt: numberOrNull,
  signalConnected: booleanOrNull,
  calling: ringingLines,
  e911Set: booleanOrNull,
  // Zero, fractions and numeric strings give null, so the report can treat any version it gets as
  // a real one.
  inboxKeyVersion: (value: unknown) => (Number.isInteger(value) && Number(value) > 0 ? Number(value) : null),
  inboxKeyState: (value: unknown) => oneOf(['locked', 'no_key', 'waiting', 'ready'], value),
}

type Field = keyof typeof SANITIZE
/**
 * Derived from the sanitisers, so a new entry above extends this type by itself. Its line in the
 * report, and its place in the signed-out list if it belongs there, must be added by hand.
 */
export type SupportDiagnostics = { [Name in Field]: ReturnType<(typeof SANITIZE)[Name]> }

/** The only fields reported while nobody is signed in. */
const SIGNED_OUT_FIELDS: readonly string[] = [
  'appVersion',
  'updateChannel',
  'platform',
  'osRelease',
  'arch',
  'environment',
  'deviceId',
  'signedIn',
  'lastError',
  'lastApiError',
  'unauthorized24h',
] satisfies Field[]

/**
 * Walks through the known fields, not the input's, so an extra key such as `patient` cannot get
 * into the result. Unless `signedIn` is exactly true, the practice's fields are sanitised from
 * null and come out as their defaults, whatever the record held.
 */
export function allowListed(value: unknown): SupportDiagnostics {
  const record = recordOf(value)
  const signedIn = record.signedIn === true
  const fields = Object.entries(SANITIZE).map(([name, sanitize]) => [
    name,
    sanitize(signedIn || SIGNED_OUT_FIELDS.includes(name) ? record[name] : null),
  ])
  return Object.fromEntries(fields) as SupportDiagnostics
}

function when(at: number | null, now: number): string {
  if (at === null) return 'never'
  // A time from today is shown without its date: "9:14 am", but "Mar 4, 10:02 am" for the day
  // before.
  return dayOffset(at, now) === 0 ? timeLabel(at) : `${formatDate(at, 'monthDay')}, ${timeLabel(at)}`
}

const OS_NAMES: Record<string, string> = { darwin: 'Mac', win32: 'Windows' }
const UPDATE_WORDS: Record<string, string> = {
  not_available: 'up to date',
  available: 'update ready',
  downloading: 'update ready',
  downloaded: 'update ready',
}

const yesOrNo = (value: boolean | null, yes: string, no: string) => (value === null ? 'unknown' : value ? yes : no)

function callingText(calling: RingingLine[] | null): string {
  if (!calling) return 'unknown'
  const each = calling.map(({ lineId, via, ready }) => `${lineId} (${via}, ${ready ? 'ready' : 'connecting'})`)
  // An empty list joins to an empty string, which selects the fallback. Null, meaning that no list
  // was given, has already returned 'unknown'.
  return each.join('; ') || 'not registered on any line'
}

export interface DiagnosticsNow {
  online: boolean
  /** The updater's status. */
  update: string | null
  now?: number
}

/** The report as people read it and paste it into an e-mail. */
export function diagnosticsLines(about: SupportDiagnostics, { online, update, now = Date.now() }: DiagnosticsNow) {
  // Exactly 24 hours still counts as recent. With a clock at 3:07 pm, an error one hour old ends
  // in "at 2:07 pm", and one 25 hours old gives 'none in 24 hours'.
  const recent = <Event extends { at: number }>(event: Event | null, words: (event: Event) => string) =>
    event && now - event.at <= DAY_MS ? `${words(event)} at ${timeLabel(event.at)}` : 'none in 24 hours'
  const updateWord = UPDATE_WORDS[update ?? '']
  // Stays null without a state, so that the line below adds nothing. Replacing one underscore is
  // enough, as 'no_key' is the only state that has one.
  const keyState = about.inboxKeyState && ` (${about.inboxKeyState.replace('_', ' ')})`

  // The order here is the order people read. Signed out, the nine lines about the practice shrink
  // to a single "Signed in: no", while the system and error lines stay.
  return [
    `App: Kivo for ${OS_NAMES[about.platform] ?? about.platform} ${about.appVersion}${updateWord ? ` · ${updateWord}` : ''}`,
    `Update channel: ${about.updateChannel ?? 'unknown'}`,
    `System: ${about.platform} ${about.osRelease} (${about.arch})`,
    `Device ID: ${about.deviceId ?? 'not set up'}`,
    `Environment: ${about.environment}`,
    ...(about.signedIn
      ? [
          `Practice ID: ${about.practiceId ?? 'none'}`,
          'Signed in: yes',
          `Session started: ${when(about.sessionRenewedAt, now)}`,
          `Connection: ${online ? 'online' : 'offline'}`,
          `Live updates: ${yesOrNo(about.signalConnected, 'connected', 'not connected')}`,
          `Last sync: ${when(about.lastSyncAt, now)}`,
          `Calls on this computer: ${callingText(about.calling)}`,
          `911 address set: ${yesOrNo(about.e911Set, 'yes', 'no')}`,
          `Inbox key: ${about.inboxKeyVersion ? `version ${about.inboxKeyVersion}` : 'none'}${keyState ?? ''}`,
        ]
      : ['Signed in: no']),
    `Last API error: ${recent(about.lastApiError, ({ code, status }) => `${code ?? 'no code'} (HTTP ${status})`)}`,
    `401s in 24 hours: ${about.unauthorized24h}`,
    `Last error: ${recent(about.lastError, ({ message }) => message)}`,
  ]
}
