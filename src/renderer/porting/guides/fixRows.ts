/*
 * Builds what the practice sees when a carrier sends a transfer back: one row per correction, the
 * heading, the days left and the transfer team's last note. `fixRows` finds the guide for the
 * port's source, passes each correction to `fixHelp`, then compares the fields named in the help
 * with those changed since. `fixHead` works from the finished rows and the result of `daysLeft`.
 */
import { formatPhone } from '#shared/clients/phone.ts'
import type { PortCorrection, PortRecord } from '#shared/lines/porting.ts'
import { DAY_MS, formatDate } from '#shared/time/day.ts'
import { plural } from '#shared/values/words.ts'

import { fixHelp, SIGN_AGAIN, type FixHelp } from './fixHelp.ts'
import { guideFor } from './guideFor.ts'

export interface FixRow {
  correction: PortCorrection
  help: FixHelp
  /** The practice has changed it since the carrier sent the request back. */
  changed: boolean
}

/** What the transfer team wrote last. */
export interface TeamNote {
  when: string | null
  body: string
}

/**
 * A missing date is parsed as an empty string, which gives NaN. Callers add `|| null`, so an empty
 * text becomes null.
 */
const fmtDate = (iso: string | null) => formatDate(Date.parse(iso ?? ''), 'monthDay')

/**
 * Raised here, not by the carrier, when the letter on file no longer matches the details. Its help
 * is built in `fixRows` and doesn't pass through `fixHelp`.
 */
const STALE_LETTER: PortCorrection = {
  code: 'LOA_STALE',
  title: 'Sign the letter again',
  fix: 'You changed details printed on the letter, so it needs your signature again.',
  step: 'loa',
  carrier_action: false,
  no_action: false,
  detail: null,
}

/** What the practice has to put right in a request that was sent back. `carrier` is its `carrierLabel`. */
export function fixRows(port: PortRecord, carrier: string): FixRow[] {
  const phone = formatPhone(port.phone_number)
  const guide = port.source
    ? guideFor(port.source, port.source_variant ?? null, { phone, fax: port.kind === 'fax' })
    : null
  const options = {
    carrier,
    repliedOn: fmtDate(port.exception_at) || null,
    pinSavedAt: port.details.pin_saved_at,
    fmtDate,
  }
  const corrections = port.corrections.filter(({ no_action }) => !no_action)
  const rows = corrections.map((correction) => {
    const help = fixHelp(guide, correction, options)
    // An inline field is the one value to watch; otherwise any of the step's fields will do. With
    // neither, the list is empty and the row never counts as changed.
    const fields = help.inline ? [help.inline.field] : (help.goTo?.fields ?? [])
    return { correction, help, changed: fields.some((field) => port.changes_since_exception.includes(field)) }
  })
  // A correction that already leads to the letter covers the new signature, so no second row is
  // added.
  if (!port.loa?.stale || corrections.some(({ step }) => step === 'loa')) return rows

  const help = { how: STALE_LETTER.fix, item: null, inline: null, goTo: SIGN_AGAIN, reason: 'the letter changed' }
  return [...rows, { correction: STALE_LETTER, help, changed: false }]
}

export function teamNoteOf({ comments = [] }: Pick<PortRecord, 'comments'>): TeamNote | null {
  // Takes the last match in list order without comparing dates, so it relies on `comments` running
  // from oldest to newest.
  const last = comments.findLast(({ from }) => from === 'transfer_team')
  return last ? { when: fmtDate(last.created_at) || null, body: last.body } : null
}

const DAYS_TO_CORRECT = 14

/** Whole days left to send corrections. */
export function daysLeft(exceptionAt: string | null, now = Date.now()): number | null {
  const at = Date.parse(exceptionAt ?? '')
  // Part of a day counts as a whole one: 13 days and 1 hour after the reply, −13.04 + 14 is 0.96,
  // which gives 1. Past the deadline it stays at 0, while null means the date is unknown.
  return Number.isNaN(at) ? null : Math.max(0, Math.ceil((at - now) / DAY_MS + DAYS_TO_CORRECT))
}

/**
 * The position is the count, so the order can't change. From seven on, `countWord` writes digits.
 */
const COUNT_WORDS = ['no', 'one', 'two', 'three', 'four', 'five', 'six']

const countWord = (count: number): string => COUNT_WORDS[count] ?? `${count}`

export interface FixHead {
  heading: string
  intro: string
}

export function fixHead(
  rows: readonly FixRow[],
  { carrier, fax, days }: { carrier: string; fax: boolean; days: number | null },
): FixHead {
  const things = rows.length === 1 ? 'thing' : `${countWord(rows.length)} things`
  // Sentences that don't apply become `false` and are filtered out before joining. The deadline is
  // left out when there is nothing to fix or the date is unknown.
  const intro = [
    rows.length > 0 && `Fix the ${things} below and send it again.`,
    rows.length > 0 && days !== null && `You have ${plural(days, 'day')}, then the request closes.`,
    `Your ${fax ? 'fax number' : 'number'} still works at ${carrier}.`,
  ]
  return { heading: `${carrier} sent your transfer back`, intro: intro.filter(Boolean).join(' ') }
}
