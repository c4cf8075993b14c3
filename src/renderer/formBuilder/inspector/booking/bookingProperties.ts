import { BUFFERS, capacityOf, rangesFor, SLOT_LENGTHS, type SchedulingConfig } from '#shared/schedule/booking.ts'
import { hasWaitlist, type BookingCalendar } from '#shared/schedule/bookingStep.ts'
import { FORM_VIDEO_LINK, VIDEO_LINK_MAX } from '#shared/schedule/videoLink.ts'
import { isDay, minutesOfTime, timeOfMinutes } from '#shared/time/day.ts'
import { dots } from '#shared/values/words.ts'

export interface BookingFieldsProps {
  config: SchedulingConfig
  onChange: (config: SchedulingConfig) => void
}

const LENGTH_LABEL: Partial<Record<number, string>> = { 60: '1 hour', 90: '1½ hours', 120: '2 hours' }
export const LENGTH_OPTIONS = SLOT_LENGTHS.map((value) => ({ value, label: LENGTH_LABEL[value] ?? `${value} minutes` }))
export const GAP_OPTIONS = BUFFERS.map((value) => ({ value, label: value === 0 ? 'No gap' : `${value} minutes` }))
export const ADVANCE_OPTIONS = [
  { value: 7, label: '1 week' },
  { value: 14, label: '2 weeks' },
  { value: 30, label: '30 days' },
  { value: 60, label: '60 days' },
  { value: 90, label: '90 days' },
]

const LAST_START = 23 * 60
const LAST_END = 23 * 60 + 45

/** Another range an hour after the day's last one. A day that has no room left stays as it is. */
export function addBookingRange(config: SchedulingConfig, day: number): SchedulingConfig {
  const lastEnd = rangesFor(config, day).at(-1)?.end_time
  const start = lastEnd ? Math.min(minutesOfTime(lastEnd) + 60, LAST_START) : 9 * 60
  const end = Math.min(start + 60, LAST_END)
  if (lastEnd && start < minutesOfTime(lastEnd)) return config
  const range = { day, start_time: timeOfMinutes(start), end_time: timeOfMinutes(end) }
  return { ...config, weekly_hours: [...config.weekly_hours, range] }
}

/** `index` counts the day's ranges in start order. The last one goes with the day's switch. */
export function removeBookingRange(config: SchedulingConfig, day: number, index: number): SchedulingConfig {
  const ranges = rangesFor(config, day)
  const removed = ranges.length > 1 && ranges[index]
  return removed ? { ...config, weekly_hours: config.weekly_hours.filter((range) => range !== removed) } : config
}

export function setBlockedDates(
  { blocked_dates: _old, ...config }: SchedulingConfig,
  dates: string[],
): SchedulingConfig {
  const days = [...new Set(dates)].filter(isDay).toSorted()
  return { ...config, ...(days.length > 0 && { blocked_dates: days }) }
}

const VISIT_TYPES = ['in_person', 'virtual', 'phone'] as const
type VisitType = (typeof VISIT_TYPES)[number]

export const visitTypesOf = ({ modality_options }: SchedulingConfig): VisitType[] => modality_options ?? ['in_person']

export function setVisitType(config: SchedulingConfig, type: VisitType, on: boolean): SchedulingConfig {
  const chosen = visitTypesOf(config)
  const modality_options = VISIT_TYPES.filter((one) => (one === type ? on : chosen.includes(one)))
  return modality_options.length > 0 ? { ...config, modality_options } : config
}

export const SAMPLE_VIDEO_LINK = 'https://video.example.com/your-room'

export function videoLinkProblem({ video_link }: SchedulingConfig): string | null {
  const link = video_link?.trim() ?? ''
  if (!link || (link.length <= VIDEO_LINK_MAX && FORM_VIDEO_LINK.test(link))) return null
  return `Use a full https:// link, like ${SAMPLE_VIDEO_LINK}.`
}

/** The schedule's booking settings, at that line's calendar. */
export const bookingSettingsPath = (lineId?: string): string =>
  `/schedule?booking=1${lineId ? `&calendar=${encodeURIComponent(lineId)}` : ''}`

export function linkedCapacityLine(config: BookingCalendar['config']): string {
  const { max_per_slot } = config
  const capacity = capacityOf(typeof max_per_slot === 'number' ? { max_per_slot } : null)
  return dots(
    capacity === 1 ? 'One client per time' : `Up to ${capacity} clients per time`,
    `Waitlist ${hasWaitlist(config) ? 'on' : 'off'}`,
  )
}
