/*
 * Turns agreement and subprocessor records into short texts for the settings pages. The current
 * time comes in as an argument, and a part without a value is left out of its line.
 */
import type { Subprocessor, SubprocessorField, SubprocessorList } from '#shared/account/legal.ts'
import type { SettingsSnapshot } from '#shared/account/settingsSnapshot.ts'
import { dayOf, formatDate, formatDay } from '#shared/time/day.ts'
import { dots, plural } from '#shared/values/words.ts'

type Compliance = SettingsSnapshot['compliance']

/**
 * An active status isn't enough: a signer or a date of acceptance must be on record too.
 */
export const isSigned = ({ baa_status: status, signer_name: signer, accepted_at: at }: Compliance): boolean =>
  status === 'active' && (signer !== null || at !== null)

export const baaLine = ({ accepted_at: at, baa_version: version }: Compliance): string =>
  dots(formatDate(Date.parse(at ?? ''), 'date'), version && `version ${version}`)

/**
 * Whole years read as years: 730 gives “Up to 2 years”, but 400 gives “Up to 400 days”. Zero
 * counts as no period and gives null.
 */
export function retentionText(days: number | null | undefined): string | null {
  if (!days) return null
  return `Up to ${days % 365 === 0 ? plural(days / 365, 'year') : plural(days, 'day')}`
}

export const isToConfirm = (subprocessor: Subprocessor, field: SubprocessorField): boolean =>
  subprocessor.to_confirm?.includes(field) === true

/** A field that is still to be confirmed gets a tag, so its text needn't say so again. */
export function fieldText(subprocessor: Subprocessor, field: SubprocessorField): string | null {
  const text = subprocessor[field]?.trim() ?? ''
  return (isToConfirm(subprocessor, field) ? text.replace(/^to confirm\.?\s*/i, '') : text) || null
}

/**
 * Days are compared as text, which follows the calendar for YYYY-MM-DD. Text that isn't a day is
 * shown as written.
 */
export function versionLine({ version, updated = '', effective = '' }: SubprocessorList, now: number): string {
  const written = (day: string) => formatDay(day, 'longDate') || day
  return dots(
    version && `Version ${version}`,
    updated && `updated ${written(updated)}`,
    effective > dayOf(now, 'UTC') && `takes effect ${written(effective)}`,
  )
}
