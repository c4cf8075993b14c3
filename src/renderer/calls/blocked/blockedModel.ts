// Calls that never rang anyone: those the block list hung up, and those call screening ended.
import { isEndedByScreening, type CallItem } from '#renderer/calls/model/callItems.ts'
import type { CallDay } from '#renderer/calls/model/callList.ts'
import {
  BLOCKED_CALLS_DAYS,
  type BlockedCallRecord,
  type BlockedNumberList,
  type BlockedNumberRow,
} from '#shared/calls/callHistory.ts'
import { phoneKey } from '#shared/clients/phone.ts'
import { eitherName, type ClientName } from '#shared/clients/phoneOwners.ts'
import { DAY_MS, dayLabel, startOfDay } from '#shared/time/day.ts'

export interface BlockedEvent {
  id: string
  lineId: string
  at: number
  /** Empty when it couldn't be opened. */
  phone: string
  source: 'list' | 'screening'
  /** Screening only. */
  item?: CallItem
}

/** One number's calls of one day and one source. */
export interface BlockedGroup {
  key: string
  phone: string
  source: BlockedEvent['source']
  /** Newest first. */
  events: [BlockedEvent, ...BlockedEvent[]]
}

export interface BlockedDay {
  label: string
  dayStart: number
  groups: BlockedGroup[]
}

export interface BlockedContext {
  names: Readonly<Record<string, ClientName>>
  lineName: (lineId: string) => string
  /** Null until the block list has loaded. */
  numbers: BlockedNumberList | null
  /** The numbers unblocked from this page, by phone key, each with the row it had on the list. */
  unblocked: ReadonlyMap<string, BlockedNumberRow | null>
  /** The ids of the calls marked not spam from this page. */
  allowed: ReadonlySet<string>
  canEdit: boolean
}

/** Newest first. */
export function buildBlockedEvents(
  records: readonly BlockedCallRecord[],
  items: readonly CallItem[],
  now: number,
): BlockedEvent[] {
  const listed = records.map(({ id, line_id, created_at, from_number }): BlockedEvent => ({
    id,
    lineId: line_id,
    at: created_at,
    phone: from_number,
    source: 'list',
  }))
  const screened = items.filter(isEndedByScreening).map((item): BlockedEvent => {
    const { id, line_id, created_at } = item.call
    return { id, lineId: line_id, at: created_at, phone: item.phone, source: 'screening', item }
  })
  const since = now - BLOCKED_CALLS_DAYS * DAY_MS
  return [...listed, ...screened].filter(({ at }) => at >= since).sort((one, other) => other.at - one.at)
}

/** Calls without a number are never taken for the same caller. */
export const callerKey = ({ source, phone, id }: BlockedEvent): string => `${source}:${phoneKey(phone) || `?${id}`}`

export const groupKey = (event: BlockedEvent): string => `${callerKey(event)}:${startOfDay(event.at)}`

export function groupBlocked(events: readonly BlockedEvent[], now: number): BlockedDay[] {
  const days: BlockedDay[] = []
  const groups = new Map<string, BlockedGroup>()
  for (const event of events) {
    const key = groupKey(event)
    const known = groups.get(key)
    if (known) {
      known.events.push(event)
      continue
    }
    const group: BlockedGroup = { key, phone: event.phone, source: event.source, events: [event] }
    groups.set(key, group)
    const dayStart = startOfDay(event.at)
    const day = days.at(-1)
    if (day?.dayStart === dayStart) day.groups.push(group)
    else days.push({ label: dayLabel(event.at, now), dayStart, groups: [group] })
  }
  return days
}

export const blockedRow = ({ numbers }: Pick<BlockedContext, 'numbers'>, phone: string): BlockedNumberRow | null =>
  numbers?.numbers.find((row) => phoneKey(row.number) === phoneKey(phone)) ?? null

export const wasUnblockedHere = (context: BlockedContext, phone: string): boolean =>
  context.unblocked.has(phoneKey(phone))

/** Null when it can't be told: the list hasn't loaded, or the caller's number couldn't be opened. */
export function isListed(context: BlockedContext, phone: string): boolean | null {
  if (wasUnblockedHere(context, phone)) return false
  return context.numbers && phoneKey(phone) ? blockedRow(context, phone) !== null : null
}

export const isMarkedNotSpam = (context: BlockedContext, { id, item }: BlockedEvent): boolean =>
  !!item && (!!item.allowed || context.allowed.has(id))

export const isAllowed = (context: BlockedContext, group: BlockedGroup): boolean =>
  group.events.some((event) => isMarkedNotSpam(context, event))

export function contactName({ names }: BlockedContext, phone: string): string | undefined {
  const key = phoneKey(phone)
  if (!key) return undefined
  return (
    eitherName(names[phone] ?? Object.entries(names).find(([number]) => phoneKey(number) === key)?.[1]) || undefined
  )
}

/** Counts by day start. */
export function blockedPerDay(events: readonly BlockedEvent[]): Map<number, number> {
  const counts = new Map<number, number>()
  for (const dayStart of events.map(({ at }) => startOfDay(at))) counts.set(dayStart, (counts.get(dayStart) ?? 0) + 1)
  return counts
}

/** The days of the All tab, with their blocked calls counted. A day may hold nothing else. */
export function mergeAllDays(days: readonly CallDay[], perDay: ReadonlyMap<number, number>, now: number) {
  const onlyBlocked = [...perDay.keys()]
    .filter((dayStart) => !days.some((day) => day.dayStart === dayStart))
    .map((dayStart): CallDay => ({ label: dayLabel(dayStart, now), dayStart, items: [] }))
  return [...days, ...onlyBlocked]
    .map((day) => ({ ...day, blocked: perDay.get(day.dayStart) ?? 0 }))
    .sort((one, other) => other.dayStart - one.dayStart)
}
