/*
 * Holds the wording for caller ID: fixed texts in one table, and small functions for texts that
 * depend on a name, a count or a line. `callerIdRules.ts` imports from here and decides which text
 * applies, so nothing here checks a name.
 */
import { formatPhone } from '#shared/clients/phone.ts'
import { formatDate } from '#shared/time/day.ts'

export interface CallerIdFold {
  text: string
  /**
   * True when the typed text held an &, which the fold turned into AND.
   */
  amp: boolean
  /** The first letter that lost its accent. */
  accent: { from: string; to: string } | null
}

/**
 * The limit of 15 is written out in `atMax` and in `tooManyText`, so a change to `CNAM_MAX` must
 * be made in both as well.
 */
export const CALLER_ID_COPY = {
  label: 'Caller ID name',
  explain: 'The name people see when you call them. Every line uses it.',
  writeOwn: 'Write your own',
  save: 'Save caller ID',
  saving: 'Saving…',
  cancel: 'Cancel',
  capitals: 'Phones show names in capitals.',
  atMax: '15 is the most phones show.',
  empty: 'Type a name, or pick a suggestion above.',
  noLetter: 'Add at least one letter.',
  whyLink: 'Why some phones show only the number',
  goodToKnow: 'Good to know',
  goodToKnowItems: [
    'Carriers take 1–3 days to show a new name.',
    'Many mobile phones show names only on some plans. Clients who saved your number see the name they saved.',
    'Toll-free numbers don’t show a name.',
  ],
  previewCaption: 'How it can look when you call a client. Some phones show only the number.',
  forbidden: 'Only an owner or admin can change caller ID. Nothing was changed.',
  close: 'Close',
  tryAgain: 'Try again',
  undo: 'Undo',
  membersOnly: 'Only owners and admins can change caller ID.',
}

/**
 * `over` is the excess, not the length: a name of 18 characters gives "3 too many."
 */
export const tooManyText = (over: number) => `${over} too many. Phones show 15 characters at most.`

export const badCharText = (char: string) => `Phones can’t show “${char}”. Use letters, numbers and spaces.`

/**
 * The example is null when initials and key word together exceed 15 characters; the sentence then
 * ends after "what you do".
 */
export const initialsNudgeText = (example: string | null) =>
  `Initials alone are hard to recognise. Add what you do${example ? `, like ${example}` : ''}.`

/** What became of letters and signs that phones can't show. */
export function foldNoteText({ amp, accent }: Pick<CallerIdFold, 'amp' | 'accent'>): string | null {
  // The & note explains accents too, so it needs a pair even when none was typed: "A & B" borrows
  // É and E, while "Zoë & Co" uses its own Ë and E.
  const { from, to } = accent ?? { from: 'É', to: 'E' }
  if (amp)
    return `You typed &. Phones can’t show symbols, so it reads AND. Accents are dropped the same way: ${from} becomes ${to}.`
  return accent ? `Phones can’t show accents, so ${from} reads ${to}.` : null
}

export function savedOn(iso: string | null | undefined): string {
  return formatDate(Date.parse(iso ?? ''), 'monthDay')
}

interface FailedLine {
  display_name: string | null
  telnyx_number: string | null
}

/**
 * A missing or blank name is filtered out, which leaves the number without a blank before it.
 */
const failedLineWords = ({ display_name: name, telnyx_number: number }: FailedLine): string =>
  [name?.trim(), formatPhone(number)].filter(Boolean).join(' ')

/** Of lines that the carrier didn't take the new name for. */
export const partialFailureText = (lines: readonly FailedLine[]): string =>
  lines.length === 1 && lines[0]
    ? `Saved. ${failedLineWords(lines[0])} didn’t update at the carrier. It still shows the old name.`
    : `Saved. ${lines.length} lines didn’t update at the carrier. They still show the old name.`
