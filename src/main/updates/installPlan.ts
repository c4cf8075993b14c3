/*
 * Decides when a downloaded update installs and words what the person sees of it. A plan starts
 * from the overnight setting, the person's choice or a saved file, and may change when that
 * setting does; decideInstall then weighs it against the time, running work and idleness. No state
 * is kept and no plan is altered in place, so saving plans and acting on decisions fall to the
 * caller.
 */
import type { UpdateStatus } from '#shared/account/updates.ts'
import { GENERIC_RELEASE_NOTES, nextMorning, nextQuietTime } from '#shared/account/updateTimes.ts'
import { listOf, recordOf, numberOrNull, oneOf, textOrNull } from '#shared/values/read.ts'

import type { UpdateBlocker } from './updateGuard.ts'

/** When a downloaded update installs. */
export interface UpdatePlan {
  version: string
  /**
   * "manual" also marks a cancelled plan, and it is the only choice that switching overnight
   * installs on replaces.
   */
  choice: 'auto' | 'manual' | 'tonight' | 'later'
  /** Null: only when the person restarts or quits. */
  installAt: number | null
  /**
   * In milliseconds, like the other times. Of the plans made here, only "later" has a reminder.
   */
  remindAt: number | null
  decidedAt: number
}

const IDLE_BEFORE_INSTALL_S = 600
const NOTES_CHARACTERS = 140

export const cancelledPlan = (version: string, now: number): UpdatePlan => ({
  version,
  choice: 'manual',
  installAt: null,
  remindAt: null,
  decidedAt: now,
})

export const initialPlan = (version: string, autoOvernight: boolean, now: number): UpdatePlan =>
  autoOvernight
    ? { ...cancelledPlan(version, now), choice: 'auto', installAt: nextQuietTime(now) }
    : cancelledPlan(version, now)

export function planForChoice(
  version: string,
  choice: 'tonight' | 'later',
  autoOvernight: boolean,
  now: number,
): UpdatePlan {
  const base = { version, choice, decidedAt: now }
  if (choice === 'tonight') return { ...base, installAt: nextQuietTime(now), remindAt: null }
  // Feeding one quiet time into the next skips a night: Monday 15:00 gives Tuesday 2:00, then
  // Wednesday 2:00. This needs nextQuietTime to return a time after the one it gets, even when
  // that is itself a quiet time.
  return {
    ...base,
    installAt: autoOvernight ? nextQuietTime(nextQuietTime(now)) : null,
    remindAt: nextMorning(now),
  }
}

/** The person switched the overnight installs on or off. */
export function planAfterAutoChange(plan: UpdatePlan, autoOvernight: boolean, now: number): UpdatePlan {
  if (autoOvernight) return plan.choice === 'manual' ? initialPlan(plan.version, true, now) : plan
  if (plan.choice === 'auto') return cancelledPlan(plan.version, now)
  // "later" loses its night but keeps its reminder. "tonight" was asked for expressly, so it
  // stands even with overnight installs off.
  return plan.choice === 'later' ? { ...plan, installAt: null } : plan
}

/**
 * Without a version or a known choice there is no plan to restore. An unreadable install time
 * becomes null, so a damaged file can't make an install due.
 */
export function planFromFile(value: unknown): UpdatePlan | null {
  const { version, choice, installAt, remindAt, decidedAt } = recordOf(value)
  const known = oneOf(['auto', 'manual', 'tonight', 'later'], choice)
  if (typeof version !== 'string' || !known) return null
  return {
    version,
    choice: known,
    installAt: numberOrNull(installAt),
    remindAt: numberOrNull(remindAt),
    decidedAt: numberOrNull(decidedAt) ?? 0,
  }
}

export type InstallDecision =
  | { kind: 'nothing' }
  | { kind: 'wait'; reason: NonNullable<UpdateStatus['waitingFor']> }
  | { kind: 'install'; reason: 'user' | 'scheduled' }

/** A restart that the person asked for waits only for calls, sends and uploads. */
export function decideInstall(given: {
  now: number
  plan: Pick<UpdatePlan, 'installAt'> | null
  restartRequested: boolean
  blockers: readonly UpdateBlocker[]
  idleSeconds: number
  needsAdmin: boolean
}): InstallDecision {
  const { now, plan, restartRequested, blockers, idleSeconds, needsAdmin } = given
  // The loose comparison covers both a missing plan (undefined) and a plan without a time (null).
  const isDue = restartRequested || (plan?.installAt != null && now >= plan.installAt)
  if (!isDue) return { kind: 'nothing' }
  // Only the first is reported, so the caller's order decides which one the person reads about.
  const [blocker] = blockers
  if (blocker) return { kind: 'wait', reason: blocker }
  // Belongs between the blockers and the idle test: whoever has just asked for a restart is at the
  // computer, and would otherwise wait until it had been idle for ten minutes.
  if (restartRequested) return { kind: 'install', reason: 'user' }
  if (idleSeconds < IDLE_BEFORE_INSTALL_S) return { kind: 'wait', reason: 'in_use' }
  // By now the computer is idle, so nobody would be there to answer for the administrator.
  if (needsAdmin) return { kind: 'wait', reason: 'needs_admin' }
  return { kind: 'install', reason: 'scheduled' }
}

/**
 * "v1.3.0-beta.2" gives [1, 3, 0], since only what precedes the first hyphen is kept. A part that
 * isn't a number counts as 0.
 */
const partsOf = (version: string): number[] =>
  version
    .replace(/^v/, '')
    .split('-', 1)
    .flatMap((numbers) => numbers.split('.'))
    .map((part) => Number.parseInt(part, 10) || 0)

export function isNewerVersion(a: string | null, b: string | null): boolean {
  if (!a || !b) return false
  const [one, other] = [partsOf(a), partsOf(b)]
  // Missing parts count as 0, so 1.2 equals 1.2.0. The first difference decides: 1.2.10 against
  // 1.2.9 gives 1 in the third place, which means newer.
  for (let at = 0; at < Math.max(one.length, other.length); at += 1) {
    const difference = (one[at] ?? 0) - (other[at] ?? 0)
    if (difference !== 0) return difference > 0
  }
  return false
}

const ENTITIES = [
  ['&amp;', '&'],
  ['&lt;', '<'],
  ['&gt;', '>'],
  ['&quot;', '"'],
  ['&#39;', "'"],
  ['&nbsp;', ' '],
] as const

/** One short line from notes in HTML or Markdown. */
export function releaseNotesLine(notes: unknown, limit = NOTES_CHARACTERS): string {
  // Of a list of notes only the first entry that has a text is used.
  const note = Array.isArray(notes)
    ? listOf(notes).flatMap((entry) => textOrNull(recordOf(entry).note) ?? [])[0]
    : textOrNull(notes)
  // Closing tags of blocks become line breaks before the other tags go, or list items would run
  // together. Entities are decoded last, so a written "&lt;b&gt;" stays as text and isn't removed
  // as a tag.
  let text = (note ?? '').replaceAll(/<\/(?:p|li|div|h\d)>|<br\s*\/?>/gi, '\n').replaceAll(/<[^<>]*>/g, '')
  for (const [entity, character] of ENTITIES) text = text.replaceAll(entity, character)
  // Marks are stripped before the filter, so "## What’s new" is recognised as a mere heading. The
  // cut to two comes after it, so headings and empty lines don't use up a place.
  const line = text
    .split(/\r?\n/)
    .map((one) =>
      one
        .replace(/^\s*(?:#+|[-*•]|\d+[.)])\s*/, '')
        .replaceAll(/[*_`]/g, '')
        .trim(),
    )
    .filter((one) => one && !/^(?:what['’]?s new|release notes|changes):?$/i.test(one))
    .slice(0, 2)
    .map((one) => (/[.!?]$/.test(one) ? one : `${one}.`))
    .join(' ')
  if (!line) return GENERIC_RELEASE_NOTES
  // One character is kept free for the ellipsis. The last word goes because the cut may have split
  // it; a text without spaces is simply cut.
  return line.length <= limit ? line : `${line.slice(0, limit - 1).replace(/ [^ ]*$/, '')}…`
}

export interface TrayUpdateItem {
  label: string
  action: 'check' | 'restart' | 'none'
}

export function trayUpdateItem(status: UpdateStatus): TrayUpdateItem {
  const { version, unfinishedVersion, restartQueued, onCall } = status
  const restart = (to: string | null): TrayUpdateItem => ({
    label: `Restart to Update${to ? ` (${to})` : ''}`,
    action: 'restart',
  })
  // The first case that fits wins, from installing to downloaded to unfinished. An unfinished
  // version with updates disabled falls through to the plain check.
  if (status.status === 'installing') return { label: 'Installing Update…', action: 'none' }
  // A queued restart changes the label only during a call; without one the item still offers the
  // restart.
  if (status.status === 'downloaded')
    return restartQueued && onCall ? { label: 'Restarts After Your Call', action: 'none' } : restart(version)
  if (unfinishedVersion && status.status !== 'disabled')
    return restartQueued ? { label: 'Getting the Update Ready…', action: 'none' } : restart(unfinishedVersion)
  return { label: 'Check for Updates', action: 'check' }
}
