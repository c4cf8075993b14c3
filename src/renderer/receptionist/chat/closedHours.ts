// What the chat does while the practice is closed, and whether visitors can book in it.
import { DAY_KEYS, hoursSummary } from '#shared/lines/practiceHours.ts'
import type { ChatWidgetConfig } from '#shared/messages/webChat.ts'
import { isRecordObject } from '#shared/values/read.ts'

export const AFTER_HOURS_CHOICES = [
  {
    value: 'answer',
    label: 'Keep answering (recommended)',
    description: 'The assistant answers any time and says your team follows up during open hours.',
  },
  {
    value: 'close',
    label: 'Close until we open',
    description: 'Visitors see your after-hours message, your number, and booking or leave a message if on.',
  },
] as const

export const afterHoursOf = ({ after_hours }: ChatWidgetConfig) => (after_hours === 'close' ? 'close' : 'answer')

export type BookingMode = 'off' | 'chat' | 'page'

export function bookingOf({ scheduling_enabled, scheduling_form_id }: ChatWidgetConfig): BookingMode {
  if (!scheduling_enabled) return 'off'
  return scheduling_form_id ? 'chat' : 'page'
}

/** The page that visitors book on, if it still exists. "auto" leaves the choice to the service. */
export function chatBookingPage(
  { scheduling_form_id: id }: ChatWidgetConfig,
  pages: readonly { id: string }[] | undefined,
): string | null {
  if (!id || id === 'auto') return null
  return !pages || pages.some((page) => page.id === id) ? id : null
}

export function bookingPatch(
  mode: BookingMode,
  config: ChatWidgetConfig,
  pages: readonly { id: string }[] | undefined,
): ChatWidgetConfig {
  return {
    scheduling_enabled: mode !== 'off',
    scheduling_form_id: mode === 'chat' ? (chatBookingPage(config, pages) ?? pages?.[0]?.id ?? null) : null,
    scheduling_url: mode === 'page' ? (config.scheduling_url ?? null) : null,
  }
}

/** "Mon–Fri 9–5 · Sat 10–2", or null for a chat without hours of its own. */
function chatHoursWords(hours: ChatWidgetConfig['business_hours']): string | null {
  if (!isRecordObject(hours)) return null
  const weekly = Object.fromEntries(
    DAY_KEYS.map((day) => {
      const { open, close, closed } = hours[day] ?? {}
      const isOpen = closed !== true && typeof open === 'string' && typeof close === 'string'
      return [day, isOpen ? [{ start: open, end: close }] : []]
    }),
  )
  const words = hoursSummary({ timezone: '', weekly, closed_days: [] })
  return words === 'Closed' ? 'Closed every day' : words
}

/** Which hours count for the chat. `practiceHours` is the summary of the practice's. */
export function hoursLine(config: ChatWidgetConfig, practiceHours: string | null): { text: string; isOwn: boolean } {
  const own = chatHoursWords(config.business_hours)
  if (own) return { text: `The chat’s own hours: ${own}`, isOwn: true }
  const hasHours = practiceHours && practiceHours !== 'Closed'
  return {
    text: hasHours ? `Your open hours: ${practiceHours}` : 'No open hours set yet, so the chat is never closed.',
    isOwn: false,
  }
}
