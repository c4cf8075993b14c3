import { addDay, formatDate } from '#shared/time/day.ts'

export const TEMPLATES = [
  {
    label: 'Tomorrow reminder',
    text: 'Hi {{name}}, this is a reminder about your appointment tomorrow, {{date}}, at {{time}} with {{therapist}}. Reply to confirm or reschedule.',
  },
  {
    label: 'Same-day reminder',
    text: 'Hi {{name}}, just a reminder about your appointment today at {{time}} with {{therapist}}. Looking forward to seeing you!',
  },
  {
    label: 'Follow-up',
    text: 'Hi {{name}}, thank you for your session with {{therapist}}. Your next appointment is {{date}} at {{time}}. Let us know if you need to make changes.',
  },
  { label: 'Custom message', text: '' },
]

/** The words of a template for an appointment on that day: "today", "tomorrow", or the date alone. */
export function templateFor(text: string, day: string, today: string): string {
  const near = day === today ? 'today' : day === addDay(today) && 'tomorrow'
  if (!day) return text
  return text.replace(/\b(?:today|tomorrow)\b(, \{\{date\}\},)?/, (_whole, date: string | undefined) =>
    near ? `${near}${date ?? ''}` : 'on {{date}}',
  )
}

export const REMINDER_FIELDS = ['name', 'date', 'time', 'therapist'] as const
export type ReminderValues = Record<(typeof REMINDER_FIELDS)[number], string>

export const NO_VALUES: ReminderValues = { name: '', date: '', time: '', therapist: '' }

const PLACEHOLDER = /\{\{(name|date|time|therapist)\}\}/g

/** In one pass, since a name may itself hold braces. A placeholder without a value stays. */
export const fillReminder = (text: string, values: ReminderValues): string =>
  text.replace(PLACEHOLDER, (whole, name: keyof ReminderValues) => values[name] || whole)

/** Whether the text still has something to fill in. Braces in a value don't count. */
export const isUnfinished = (text: string, values: ReminderValues): boolean =>
  text.replace(PLACEHOLDER, (whole, name: keyof ReminderValues) => (values[name] ? '' : whole)).includes('{{')

/** "Tuesday, March 4" of "2026-03-04" */
export const reminderDate = (day: string): string =>
  day && formatDate(Date.parse(`${day}T12:00:00`), 'longWeekdayMonthDay')

/** "2:30 PM" of "14:30" */
export const reminderTime = (time: string): string => time && formatDate(Date.parse(`2026-01-01T${time}:00`), 'clock')
