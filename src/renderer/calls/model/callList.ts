/*
 * Decides how call items are listed: which tabs they belong to, what counts as new, how a row
 * looks and what it offers, how rows fall into days and which of them a search finds. It works
 * from the kind and the waiting marks of an item and changes neither. The current time is passed
 * in, so the grouping gives the same days for the same input.
 */
import { type CallKind } from '#shared/calls/callKind.ts'
import { dayLabel, startOfDay } from '#shared/time/day.ts'
import { searchNumbers } from '#shared/values/words.ts'
import type { SpineKind, SpineStatus } from '#ui/spine/spineLook.ts'

import {
  hasOpenCallback,
  isEndedByScreening,
  isNewMissed,
  isNewVoicemail,
  isOpenCrisis,
  type CallItem,
} from './callItems.ts'

export const CALLS_TABS = ['all', 'missed', 'voicemail', 'ai', 'blocked'] as const
export type CallsTab = (typeof CALLS_TABS)[number]

/**
 * Kinds may repeat across tabs: a voicemail shows under Missed and Voicemail, a crisis under
 * Missed and AI. The empty list means that no call item matches Blocked.
 */
const TAB_KINDS: Record<Exclude<CallsTab, 'all'>, CallKind[]> = {
  missed: ['missed', 'voicemail', 'crisis'],
  voicemail: ['voicemail'],
  ai: ['ai', 'crisis'],
  blocked: [],
}

/** Where there is a Blocked tab, the calls that screening ended show there instead of under All. */
export function inTab(item: CallItem, tab: CallsTab, blockedTab = false): boolean {
  return tab === 'all' ? !(blockedTab && isEndedByScreening(item)) : TAB_KINDS[tab].includes(item.kind)
}

const isNew = (item: CallItem) => isNewMissed(item) || isNewVoicemail(item)
/** Whoever can't see who called can't tell either whether the caller was served. */
export const callDoneable = (item: CallItem): boolean => item.mine && isNew(item) && !item.call.caller_shut

/**
 * A new voicemail adds to both counts, as it shows under both tabs. An open crisis adds to missed
 * only.
 */
export const tabCounts = (items: readonly CallItem[]) => ({
  missed: items.filter((item) => item.mine && (isNew(item) || isOpenCrisis(item))).length,
  voicemail: items.filter((item) => item.mine && isNewVoicemail(item)).length,
})

export function callLook(item: CallItem): { status: SpineStatus; kind: SpineKind } {
  if (item.kind === 'crisis') return { status: isOpenCrisis(item) ? 'urgent' : 'none', kind: 'task' }
  if (item.kind === 'ai') return { status: 'none', kind: 'ai' }
  return { status: isNew(item) || hasOpenCallback(item) ? 'attention' : 'none', kind: 'task' }
}

/**
 * A missed call that was marked done still offers a call, because only a later call with the
 * client takes the action away.
 */
export function callRowAction(item: CallItem): 'call' | 'play' | null {
  if (item.kind === 'outgoing' || !item.mine) return null
  if (item.kind === 'voicemail') return 'play'
  if (item.kind === 'crisis') return isOpenCrisis(item) ? 'call' : null
  if (item.kind === 'missed') return item.calledBack ? null : 'call'
  return hasOpenCallback(item) ? 'call' : null
}

export interface CallDay {
  label: string
  dayStart: number
  items: CallItem[]
}

export function groupCallsByDay(items: readonly CallItem[], now: number): CallDay[] {
  const days: CallDay[] = []
  for (const item of items.toSorted((one, other) => other.call.created_at - one.call.created_at)) {
    // A clock that runs behind puts calls in the future; they count as today's.
    const dayStart = startOfDay(Math.min(item.call.created_at, now))
    const day = days.at(-1)
    // Comparing with the last day is enough because the items were sorted first. Unsorted, one day
    // could be opened twice.
    if (day?.dayStart === dayStart) day.items.push(item)
    else days.push({ label: dayLabel(dayStart, now), dayStart, items: [item] })
  }
  return days
}

const CALLS_TAB_LABEL_WORDS: Record<CallKind, string> = {
  missed: 'missed',
  voicemail: 'voicemail',
  ai: 'kivo answered ai',
  crisis: 'crisis',
  screened: 'screened',
  outgoing: 'outgoing',
  answered: 'answered incoming',
  forwarded: 'forwarded',
}

export function matchesCallSearch(
  item: CallItem,
  query: string,
  shown: { name: string | undefined; subtitle: string },
) {
  if (searchNumbers(query)(item.phone)) return true
  const text = `${shown.name ?? ''} ${shown.subtitle} ${CALLS_TAB_LABEL_WORDS[item.kind]}`.toLowerCase()
  // Each word must occur somewhere, in no set order. Spaces at the ends give empty words, which
  // match any text, so an empty query finds every item.
  return query
    .toLowerCase()
    .split(/\s+/)
    .every((word) => text.includes(word))
}
