/*
 * Turns calls, visits and forms into the rows, counts and overall state of the Today screen. The
 * functions share no state: each works from its arguments, with `now` or ready counts handed in by
 * the caller. Visits are filtered and sorted first and then worded one by one in `visitRow`, while
 * the AI rows and the week's numbers both rest on `kindOf` to tell what became of a call. Sorting
 * makes new arrays, so the caller's lists keep their order.
 */
import { aiTransferLabel } from '#renderer/calls/model/callLabels.ts'
import { isLive, type ScheduleItem } from '#renderer/data/visits/scheduleItems.ts'
import type { CallHistoryRow } from '#shared/calls/callHistory.ts'
import { kindOf, type CallKind } from '#shared/calls/callKind.ts'
import { addDays, dayOf, dayOffset, formatDate, MINUTE_MS, startOfDay } from '#shared/time/day.ts'
import { dots } from '#shared/values/words.ts'
import { spineTime } from '#ui/spine/spineText.ts'

/**
 * A crisis call counts as answered here, although `aiRowsToday` leaves it out.
 */
const ANSWERED: CallKind[] = ['answered', 'forwarded', 'ai', 'crisis']
/**
 * These are outcomes, not kinds. Such calls enter neither the total nor the percentage, so a call
 * that is still ringing doesn't lower the rate.
 */
const NOT_COUNTED = ['screened_out', 'ringing', 'screening']

/** The clock time, and under it "am" or "pm" for today, the day for what is past, and both for what is to come. */
export function spineWhen(at: number, now: number): { time: string; ampm: string } {
  const { time, ampm } = spineTime(new Date(at))
  // Positive for the past, negative for the future. For today this can be -0, which still equals
  // 0.
  const daysAgo = -dayOffset(at, now)
  if (daysAgo === 0) return { time, ampm }
  if (daysAgo < 0) return { time, ampm: `${ampm} ${formatDate(at, 'shortWeekday')}` }
  // Weekday names stop at six days, because the seventh day back has the same name as today.
  return {
    time: `${time} ${ampm}`,
    ampm: daysAgo === 1 ? 'Yest.' : formatDate(at, daysAgo <= 6 ? 'shortWeekday' : 'monthDay'),
  }
}

export interface AiTodayRow {
  key: string
  callId: string
  phone: string
  lineId: string
  at: number
  detail: string
}

/** Calls with an open callback request are left out: those still wait among the "need you" rows. */
export const aiRowsToday = (calls: readonly CallHistoryRow[], now: number): AiTodayRow[] =>
  calls
    .filter(({ direction, created_at }) => direction !== 'outbound' && dayOffset(created_at, now) === 0)
    .filter((call) => kindOf(call, false) === 'ai')
    .filter(({ callback }) => !callback?.waits)
    .toSorted((one, other) => other.created_at - one.created_at)
    .map((call) => ({
      key: `ai:${call.id}`,
      callId: call.id,
      phone: call.from_number,
      lineId: call.line_id,
      at: call.created_at,
      detail: aiTransferLabel(call.ai_transfer) ?? (call.callback ? 'Took a callback request' : 'Answered the call'),
    }))

export interface VisitRow {
  key: string
  item: ScheduleItem
  at: number
  status: 'attention' | 'none'
  detail: string
  video: boolean
}

/**
 * A group is one row for all its clients, so a single Cancel reply or failed reminder among the
 * members marks the whole visit.
 */
function visitRow(item: ScheduleItem, cancelReplies: ReadonlySet<string>, visitType: string | null): VisitRow {
  const { key, start, end, isVideo, group } = item
  const clients = [item, ...(group?.members ?? [])]
  // The order of the two checks ranks them: a Cancel reply hides a failed reminder. With neither,
  // `problem` is false and the plain text is used.
  const problem = clients.some(({ id }) => cancelReplies.has(id))
    ? 'Replied Cancel · check this visit'
    : clients.some(({ reminderFailed }) => reminderFailed) && 'Reminder didn’t send · check with the client'
  // A visit without an end gives no positive length here, and its minutes are then left out of the
  // text.
  const minutes = Math.round((end - start) / MINUTE_MS)
  // A visit from 9:00 to 9:50 reads "Visit · 50 min". The visit type is named only when it isn't a
  // video visit.
  const plain = dots(
    isVideo ? 'Video visit' : 'Visit',
    minutes > 0 && `${minutes} min`,
    !isVideo && visitType,
    group && `Group · ${group.members.length} of ${group.capacity}`,
  )
  return { key, item, at: start, status: problem ? 'attention' : 'none', detail: problem || plain, video: !!isVideo }
}

/**
 * `cancelReplies` holds the ids of appointments that a client replied "Cancel" about. Far from the practice, its day goes on
 * after this computer's midnight, and so do the visits of today.
 */
export const visitsLeftToday = (
  items: readonly ScheduleItem[],
  now: number,
  zone: string | null = null,
  cancelReplies: ReadonlySet<string> = new Set(),
  visitTypeOf: (item: ScheduleItem) => string | null = () => null,
): VisitRow[] =>
  items
    .filter(({ status, end, start }) => isLive(status) && (end || start) > now)
    .filter(({ start }) => [dayOf(start), dayOf(start, zone ?? undefined)].includes(dayOf(now)))
    .toSorted((one, other) => one.start - other.start)
    .map((item) => visitRow(item, cancelReplies, visitTypeOf(item)))

/** Null for what isn't known. */
export interface WeekStats {
  calls: number | null
  /**
   * Also null when the calls are known but none counts, since there is nothing to divide by.
   */
  answeredPct: number | null
  forms: number | null
}

/** The week starts on Sunday. */
export function weekStats(
  calls: readonly CallHistoryRow[] | null,
  forms: readonly { received_at: number; status: string }[] | null,
  now: number,
): WeekStats {
  // `getDay` is 0 on Sunday, so Sunday goes back no days, and Tuesday the 10th goes back two, to
  // midnight on Sunday the 8th.
  const since = startOfDay(addDays(now, -new Date(now).getDay()))
  const counted = (calls ?? []).filter(
    ({ direction, created_at, outcome }) =>
      direction !== 'outbound' && created_at >= since && !NOT_COUNTED.includes(outcome),
  )
  const answered = counted.filter((call) => ANSWERED.includes(kindOf(call, false)))
  // An empty list is truthy and gives 0, while a list that is null stays null. The screen can so
  // tell "none" from "not known".
  return {
    calls: calls && counted.length,
    answeredPct: counted.length > 0 ? Math.round((answered.length / counted.length) * 100) : null,
    forms: forms && forms.filter(({ received_at, status }) => received_at >= since && status !== 'spam').length,
  }
}

export interface SummaryPart {
  /**
   * Null for a part that is words alone.
   */
  n: number | null
  /** A "|" marks where the number goes; otherwise it comes first. */
  text: string
  tone?: 'urgent'
}

interface SummaryCounts {
  urgent: number
  needYou: number
  visitsLeft: number
  aiToday: number
  /** False while a source is missing or a to-do is open. */
  mayReassure: boolean
}

/**
 * The parts come in the order in which they are listed. One person waiting and two visits give 1
 * "needs you" and 2 "visits left"; three AI calls read "Kivo answered 3 today". "Nothing needs
 * you" takes more than two zero counts: without `mayReassure` that part is dropped, so a missing
 * source isn't mistaken for calm.
 */
export function summaryParts({ urgent, needYou, visitsLeft, aiToday, mayReassure }: SummaryCounts): SummaryPart[] {
  const parts: (SummaryPart | false)[] = [
    urgent > 0 && { n: urgent, text: 'urgent', tone: 'urgent' },
    needYou > 0 && { n: needYou, text: needYou === 1 ? 'needs you' : 'need you' },
    urgent + needYou === 0 && mayReassure && { n: null, text: 'Nothing needs you' },
    visitsLeft > 0 && { n: visitsLeft, text: visitsLeft === 1 ? 'visit left' : 'visits left' },
    aiToday > 0 && { n: aiToday, text: 'Kivo answered|today' },
  ]
  return parts.filter((part) => part !== false)
}

interface TodayFacts {
  loading: boolean
  failed: boolean
  urgent: number
  needYou: number
  todos: number
  /** Some source is still loading, or failed. */
  othersUnknown: boolean
  firstRun: boolean
}

export type TodayState = 'loading' | 'error' | 'caught-up' | 'day'

/**
 * The order of the checks is the rule. What is urgent or needs someone shows even while other data
 * loads or has failed, and loading goes before failure when both hold.
 */
export function todayState({
  loading,
  failed,
  urgent,
  needYou,
  todos,
  othersUnknown,
  firstRun,
}: TodayFacts): TodayState {
  if (urgent + needYou > 0) return 'day'
  if (loading) return 'loading'
  if (failed) return 'error'
  // An open to-do, an unknown source or the first-run list is each enough to rule out "caught-up".
  return todos === 0 && !othersUnknown && !firstRun ? 'caught-up' : 'day'
}
