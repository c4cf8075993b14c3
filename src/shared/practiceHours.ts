/*
 * Turns stored opening hours of unknown shape into typed records and words them as one short line.
 * `practiceHoursOf` reads the value, and `hoursSummary` accepts its result, null included. Reading
 * doesn't check that a range ends after it starts; `endsTooEarly` tests that separately.
 */
import { listOf, isRecordObject, recordOf, textOf, textOrNull } from './read.ts'
import { capitalize } from './words.ts'

/**
 * The order matters: `hoursSummary` joins neighbours in this list, so Sunday and Monday never
 * share a run.
 */
export const DAY_KEYS = ['mon', 'tue', 'wed', 'thu', 'fri', 'sat', 'sun'] as const
export type DayKey = (typeof DAY_KEYS)[number]

/** Both are "HH:MM"; the end is excluded and may be "24:00". */
export interface HoursRange {
  start: string
  end: string
}

export interface ClosedDay {
  /** "YYYY-MM-DD" in the practice's zone. */
  date: string
  reason?: string
}

export interface PracticeHours {
  /** An IANA zone, or empty for the default one. */
  timezone: string
  /** A day without ranges is closed. */
  weekly: Partial<Record<DayKey, HoursRange[]>>
  closed_days: ClosedDay[]
}

const rangesOf = (value: unknown): HoursRange[] =>
  listOf(value)
    .map(recordOf)
    .map(({ start, end }) => ({ start: textOf(start), end: textOf(end) }))

function closedDayOf(value: unknown): ClosedDay {
  const day = recordOf(value)
  const reason = textOrNull(day.reason)
  return { date: textOf(day.date), ...(reason && { reason }) }
}

/** Null while the practice has saved no hours. */
export function practiceHoursOf(value: unknown): PracticeHours | null {
  if (!isRecordObject(value)) return null
  const weekly = recordOf(value.weekly)
  return {
    timezone: textOf(value.timezone),
    weekly: Object.fromEntries(DAY_KEYS.filter((day) => day in weekly).map((day) => [day, rangesOf(weekly[day])])),
    closed_days: listOf(value.closed_days).map(closedDayOf),
  }
}

/** "8", "9:30"; with `ampm` "8 am". */
function shortTime(time: string, ampm: boolean): string {
  const [hour = '', minute = '00'] = time.split(':')
  // The remainder makes an end of "24:00" count as hour 0, so it reads "12 am", while "12:30"
  // gives "12:30 pm".
  const half = Number(hour) % 24 < 12 ? ' am' : ' pm'
  return `${Number(hour) % 12 || 12}${minute === '00' ? '' : `:${minute}`}${ampm ? half : ''}`
}

/** "Mon–Fri 8–6 · Sat 9–1" */
export function hoursSummary(hours: PracticeHours | null, { ampm = false } = {}): string | null {
  if (!hours) return null
  const runs: { days: string[]; text: string }[] = []
  for (const day of DAY_KEYS) {
    const ranges = hours.weekly[day] ?? []
    const text = ranges.map(({ start, end }) => `${shortTime(start, ampm)}–${shortTime(end, ampm)}`).join(', ')
    const last = runs.at(-1)
    if (last?.text === text) last.days.push(capitalize(day))
    else runs.push({ days: [capitalize(day)], text })
  }
  // Closed days have an empty text and go only now, because they must first split the runs: with
  // Tuesday closed, equal hours give "Mon 8–6 · Wed 8–6", not "Mon–Wed 8–6".
  const open = runs.filter(({ text }) => text)
  return (
    open.map(({ days, text }) => `${[...new Set([days[0], days.at(-1)])].join('–')} ${text}`).join(' · ') || 'Closed'
  )
}

/**
 * Comparing as text works because "HH:MM" is zero-padded, and "24:00" sorts after "23:59". Equal
 * times count as too early, as does a range past midnight such as "22:00" to "02:00".
 */
export const endsTooEarly = ({ start, end }: HoursRange): boolean => end <= start
