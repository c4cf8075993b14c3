/*
 * Turns the built-in automations and their recent sends into the words, paths and changes that the
 * interface uses. The functions keep no state and work only from their arguments and the tables
 * here. Sentences about timing share hoursWords with the reminder settings, so the same number of
 * hours reads alike in both. Codes that come as plain strings are looked up in maps that tolerate
 * unknown ones, while keys and statuses with a fixed type use complete records.
 */
import type { BuiltinAutomation, BuiltinChange, BuiltinKey, RecentSend } from '#shared/email/emailAutomations.ts'
import { clockLabel } from '#shared/schedule/booking.ts'
import { formatDate, timeLabel } from '#shared/time/day.ts'
import { andList, dots } from '#shared/values/words.ts'

import { hoursWords } from './reminderWording.ts'

/**
 * The Record type makes the compiler ask for a name when a key is added to BuiltinKey.
 */
export const BUILTIN_NAMES: Readonly<Record<BuiltinKey, string>> = {
  client_journey: 'New client journey',
  welcome_packet: 'Welcome packet',
  appointment_emails: 'Appointment emails',
  forms_reminder: 'Forms reminder',
}

/** The client journey has a page of its own. */
const EDITOR_KEYS = ['welcome_packet', 'appointment_emails', 'forms_reminder'] as const
/**
 * Taken from the list above, so that the type and the check in isEditorKey can't drift apart.
 */
export type EditorKey = (typeof EDITOR_KEYS)[number]

/**
 * Takes any value, so text from outside the type system, such as part of a path, can be checked
 * before it is used as a key.
 */
export const isEditorKey = (value: unknown): value is EditorKey => EDITOR_KEYS.some((key) => key === value)

export const SAVE_TEXT = { failed: 'That couldn’t be saved. Try again.' }

const BUILTIN_PATH = '/forms/automations/builtin'

/**
 * The key welcome_packet gives /forms/automations/builtin/welcome_packet, while client_journey
 * leads to its own page.
 */
export const builtinPath = (key: BuiltinKey): string =>
  key === 'client_journey' ? '/forms/automations/journey' : `${BUILTIN_PATH}/${key}`

const STOP_WORDS = new Map([
  ['booked', 'They book a visit'],
  ['marked_done', 'Someone marks the inquiry done'],
  ['spam', 'The inquiry is marked as spam'],
  ['all_submitted', 'All the forms are done'],
  ['completed', 'The packet is complete'],
  ['revoked', 'Someone stops the packet link'],
  ['expired', 'The packet link ends'],
  ['deadline_passed', 'The forms’ deadline passes'],
  ['visit_soon', 'The visit is less than an hour away'],
  ['visit_canceled', 'The visit is canceled'],
  ['visit_moved', 'The visit moves (the new time gets its own emails)'],
  ['stop_automatic_emails', 'They turn off automatic emails, or reply STOP to texts'],
])

/**
 * Keeps the order of the codes and drops those without words, so a new code from the service never
 * shows up raw.
 */
export const stopsWords = (codes: readonly string[]): string[] => codes.flatMap((code) => STOP_WORDS.get(code) ?? [])

/** Confirmations only go by email. */
const confirms = ({ timing, channels }: BuiltinAutomation) => timing.confirmations !== false && channels.email

/**
 * Without a set delay this says “2 days”, from 48 hours. Only null and undefined fall back, so a
 * delay of 0 would be kept.
 */
const formsReminderAfter = ({ timing }: BuiltinAutomation) => hoursWords(timing.first_after_hours ?? 48)

export const JOURNEY_PROMISE = 'Answer every new client inquiry within a minute, with your booking link.'

/** What the message does, in one sentence. */
export function builtinLine(builtin: BuiltinAutomation): string {
  // There is no default case: with the declared return type, the compiler points here when a key
  // is added.
  switch (builtin.key) {
    case 'client_journey':
      return JOURNEY_PROMISE
    case 'welcome_packet':
      return 'When someone books their first visit, send the New client packet.'
    case 'appointment_emails': {
      // Missing and empty times both read as 24 hours. Times of 168, 24 and 2 become “1 week, 24
      // hours and 2 hours”.
      const { hours_before: times = [] } = builtin.timing
      const reminders = `Remind ${andList((times.length > 0 ? times : [24]).map(hoursWords))} before.`
      return confirms(builtin) ? `Confirm when a visit is booked, moved or canceled. ${reminders}` : reminders
    }
    case 'forms_reminder':
      return `Remind people whose forms aren’t done ${formsReminderAfter(builtin)} after sending, then daily.`
  }
}

/** When it sends, in sentences. */
export function whenWords(builtin: BuiltinAutomation): string[] {
  // Only the forms reminder uses the daily time. For 18:30 its sentence ends in “once a day at
  // 6:30 pm”, and without a time it ends in “once a day”.
  const { then_daily_at: dailyAt } = builtin.timing
  switch (builtin.key) {
    case 'client_journey':
      return ['A new client inquiry comes in.']
    case 'welcome_packet':
      return ['Someone books their first visit.']
    case 'appointment_emails':
      return [
        ...(confirms(builtin) ? ['A visit is booked, moved or canceled: a confirmation.'] : []),
        'Before each visit: a reminder at each time below.',
      ]
    case 'forms_reminder': {
      const at = dailyAt ? ` at ${clockLabel(dailyAt)}` : ''
      return [`Forms aren’t done ${formsReminderAfter(builtin)} after they were sent, then once a day${at}.`]
    }
  }
}

/**
 * When both channels are off the joined text is empty, and the fallback takes its place.
 */
export const channelsWords = ({ email, sms }: BuiltinAutomation['channels']): string =>
  dots(email && 'Email', sms && 'Text') || 'Nothing picked'

/**
 * A capped count is a lower bound, so 50 is shown as “50+”.
 */
const counted = (count: number, { counts_capped: capped }: BuiltinAutomation) => `${count}${capped ? '+' : ''}`

export const sentWords = (builtin: BuiltinAutomation): string =>
  `Sent ${counted(builtin.sent_this_week, builtin)} this week`

/**
 * Gives null for zero, so that the caller can leave the line out altogether.
 */
export const didntArriveWords = (builtin: BuiltinAutomation): string | null =>
  builtin.didnt_arrive_this_week === 0 ? null : `${counted(builtin.didnt_arrive_this_week, builtin)} didn’t arrive`

/**
 * A Map finds only its own entries. With a plain object, an event called “constructor” would find
 * an inherited property instead of nothing. Both spellings of canceled lead to the same word.
 */
const EVENT_WORDS = new Map([
  ['first_reply', 'First reply'],
  ['reminder', 'Reminder'],
  ['confirmation', 'Confirmation'],
  ['booked', 'Booked'],
  ['moved', 'Moved'],
  ['canceled', 'Canceled'],
  ['cancelled', 'Canceled'],
  ['welcome_packet', 'Welcome packet'],
  ['packet', 'Welcome packet'],
  ['forms_reminder', 'Forms reminder'],
])

/**
 * A delayed message isn't a warning, because it may still arrive. The warn tone is kept for
 * messages that didn't arrive or whose emails are off.
 */
const STATUS_WORDS: Readonly<Record<RecentSend['status'], { text: string; tone: 'ok' | 'muted' | 'warn' }>> = {
  queued: { text: 'Waiting to send', tone: 'muted' },
  sent: { text: 'Sent', tone: 'ok' },
  delivered: { text: 'Delivered', tone: 'ok' },
  delayed: { text: 'Delayed · Kivo is still trying', tone: 'ok' },
  didnt_arrive: { text: 'Didn’t arrive', tone: 'warn' },
  emails_off_spam: { text: 'Emails off · marked as spam', tone: 'warn' },
  not_sent: { text: 'Not sent', tone: 'muted' },
}

/**
 * An event without words leaves just the channel, and a channel other than sms is called an email.
 */
export function recentWords({ event, channel, status }: Pick<RecentSend, 'event' | 'channel' | 'status'>) {
  const { text, tone } = STATUS_WORDS[status]
  return { what: dots(EVENT_WORDS.get(event), channel === 'sms' ? 'Text' : 'Email'), status: text, tone }
}

/** "Mar 7, 9:05 am", or empty without a valid time. */
export function sendTimeWords(iso: string | null): string {
  // Date.parse gives NaN for a time it can't read, and this has to be caught before the formatters
  // get it.
  const at = Date.parse(iso ?? '')
  return Number.isNaN(at) ? '' : `${formatDate(at, 'monthDay')}, ${timeLabel(at)}`
}

/** The change that switches a message on or off. */
export function toggleInput({ key }: Pick<BuiltinAutomation, 'key'>, on: boolean): BuiltinChange {
  // The forms reminder only goes by email, and must not come back on without a channel.
  return key === 'forms_reminder' && on ? { key, enabled: on, channels: { email: true } } : { key, enabled: on }
}

/**
 * Keeps the order and changes neither the list nor its items. A message whose key isn't in the
 * list is not added.
 */
export const replaceBuiltin = (list: readonly BuiltinAutomation[], builtin: BuiltinAutomation): BuiltinAutomation[] =>
  list.map((one) => (one.key === builtin.key ? builtin : one))
