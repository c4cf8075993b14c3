import { validTz } from '#shared/schedule/booking.ts'
import { formatDate } from '#shared/time/day.ts'

export const SUBMISSION_STATUSES = ['new', 'done', 'spam'] as const
export type SubmissionStatus = (typeof SUBMISSION_STATUSES)[number]

/** How many submissions of each status the inbox reads at first. */
export const INBOX_ROWS = 1000
/** For what a single client sent in, which may be years old. */
export const ALL_ROWS = 1_000_000_000

export const MIN_ZIP_PASSWORD = 8
export const MAX_ZIP_PASSWORD = 256
export const ZIP_PASSWORD_TOO_SHORT = `Use at least ${MIN_ZIP_PASSWORD} characters.`
export const ZIP_FAILED = 'The ZIP couldn’t be made. Try again.'

export interface SubmissionContact {
  name: string | null
  email: string | null
  phone: string | null
}

export interface FormsInboxRow extends SubmissionContact {
  submission_id: string
  form_id: string | null
  form_title: string | null
  received_at: number
  status: SubmissionStatus
  /** Set by the practice's automations. */
  tags: string[]
  packet: {
    id: string | null
    sessionId: string
    index: number | null
    total: number | null
    title: string | null
  } | null
}

export interface AnswerFile {
  blob_id: string
  file_name: string
  content_type: string
  size_bytes: number
  /** Its position among the files of the answer. */
  index: number
}

export type InboxAnswer = { id: string; label: string; text: string } & (
  | { kind: 'text' }
  | { kind: 'files'; files: AnswerFile[] }
  | { kind: 'signature'; signatureImage: string | null; signedDate: string | null; signedAt: string | null }
)

export type AnswerOf<Kind extends InboxAnswer['kind']> = Extract<InboxAnswer, { kind: Kind }>

export interface SubmissionDetail extends FormsInboxRow {
  submitted_at: string | null
  answers: InboxAnswer[]
}

export interface InboxState {
  available: boolean
  keys: 'unavailable' | 'not_linked' | 'ready' | 'locked' | 'no_key' | 'waiting'
  newCount: number
  failures: number
  /** Of the failures, those behind which a client may still wait. */
  unopened: number
  syncing: boolean
  /** The last sync read nothing from the service, so an empty list proves nothing. */
  unreachable: boolean
  lastSyncedAt: number | null
  /** Older submissions are still on their way to this computer. */
  readsHistory: boolean
}

export type FailureReason = 'key_missing' | 'cannot_open' | 'bad_payload'

/** An envelope that this computer could not open. */
export interface InboxFailure {
  envelope_id: string
  reason: FailureReason
  reason_text: string
  received_at: number
  form_title: string | null
  attempts: number
}

/** `missing` counts the client's files that an archive lacks. */
export type ExportResult =
  | { ok: true; path: string; missing?: number }
  | { ok: false; canceled: true }
  | { ok: false; error: string }

export const displayNameFor = ({ name, email, phone }: SubmissionContact): string => name ?? email ?? phone ?? 'Unknown'

export const validIso = (value: unknown): string | null =>
  typeof value === 'string' && value.length <= 40 && /^\d{4}-\d\d-\d\dT/.test(value) && !Number.isNaN(Date.parse(value))
    ? value
    : null

/** "Signed Mar 4, 2025, 2:30 PM PST", or in this computer's zone unless a valid one is given. */
export function signedAtText(iso: string | null, timeZone: string | null): string | null {
  if (!iso || !validIso(iso)) return null
  const [at, zone] = [Date.parse(iso), validTz(timeZone) ? timeZone : undefined]
  return `Signed ${formatDate(at, 'date', zone)}, ${formatDate(at, zone ? 'zonedClock' : 'clock', zone)}`
}

/**
 * Wrapping one endless word takes a browser quadratic time: 20,000 letters stop the page, and with it the calls, for
 * seconds. No real word or link needs this many.
 */
const wrappable = (text: string): string => text.replace(/[^ \n]{300}(?=[^ \n])/gu, '$& ')

/** The answer as it is drawn on the screen or in a PDF. */
export function wrappableAnswer(answer: InboxAnswer): InboxAnswer {
  const words = { label: wrappable(answer.label), text: wrappable(answer.text) }
  if (answer.kind === 'text') return { ...answer, ...words }
  if (answer.kind === 'signature')
    return { ...answer, ...words, signedDate: answer.signedDate && wrappable(answer.signedDate) }
  return { ...answer, ...words, files: answer.files.map((file) => ({ ...file, file_name: wrappable(file.file_name) })) }
}
