import { EMAIL_SETTINGS_PATH, TEXTING_PATH } from '#renderer/frame/shell/navigation.ts'
import type { BuiltinKey } from '#shared/email/emailAutomations.ts'
import { andList } from '#shared/values/words.ts'

/** Why a message doesn't go out, or leads nowhere. */
export interface Missing {
  /** Fits a row of a list. */
  text: string
  /** What follows from it for clients. */
  detail: string
  /** Where it can be put right, if that is another page. */
  action?: string
  path?: string
}

export interface Sending {
  /** Stands wherever the message's state does, beside its switch too. */
  word: 'On' | 'Off' | 'Not working'
  missing: Missing | null
}

/** What such messages depend on. Undefined while nobody can tell, which is no reason to call a message broken. */
export interface SendingFacts {
  emailPaused?: boolean | undefined
  /** The built-in messages whose emails wait until the practice has set up email. */
  needEmailSetup?: readonly BuiltinKey[] | undefined
  /** Whether any line of the practice can text. */
  canText?: boolean | undefined
  /** Lines with a booking calendar that can't text while others can. What is sent about a visit goes from its own line. */
  silentCalendars?: readonly string[] | undefined
}

interface AutomaticMessage {
  /** Of a built-in one. */
  key?: BuiltinKey
  on: boolean
  channels: { email: boolean; sms: boolean }
  /** What is wrong with the link that it carries, or with what starts it. */
  broken?: Missing | null | undefined
  /** It does other things too, which need no channel. */
  doesMore?: boolean
}

export const EMAIL_PAUSED: Missing = {
  text: 'Email is paused',
  detail: 'Kivo has paused your practice’s email. Clients get nothing by email until it’s cleared.',
  action: 'Contact support',
  path: '/help',
}
const NO_EMAIL: Missing = {
  text: 'Needs email set up',
  detail: 'This one sends only once email is set up for your practice.',
  action: 'Set up email',
  path: EMAIL_SETTINGS_PATH,
}
const NO_TEXTS: Missing = {
  text: 'Texting isn’t on yet',
  detail: 'None of your lines can text yet. Clients get nothing by text until then.',
  action: 'Turn on texting',
  path: TEXTING_PATH,
}
const noTextsFor = (calendars: readonly string[]): Missing => ({
  ...NO_TEXTS,
  text: 'Not every line can text yet',
  detail: `Clients booked on ${andList(calendars)} get nothing by text until that line can.`,
})
const NO_CHANNEL: Missing = { text: 'Nothing picked', detail: 'Pick email or text first.' }

/** Whether something that Kivo sends by itself goes out right now. */
export function sendingOf(message: AutomaticMessage, facts: SendingFacts): Sending {
  const { emailPaused, needEmailSetup, canText, silentCalendars = [] } = facts
  const { key, on, channels, broken, doesMore = false } = message
  if (!on) return { word: 'Off', missing: null }
  const email = emailPaused ? EMAIL_PAUSED : key && needEmailSetup?.includes(key) ? NO_EMAIL : null
  const isPartly = key === 'appointment_emails' && canText !== false && silentCalendars.length > 0
  const texts = isPartly ? [noTextsFor(silentCalendars), null] : [canText === false ? NO_TEXTS : null]
  const ways = [...(channels.email ? [email] : []), ...(channels.sms ? texts : []), ...(doesMore ? [null] : [])]
  const missing = ways.length === 0 ? NO_CHANNEL : (ways.find((one) => one !== null) ?? null)
  if (!ways.includes(null)) return { word: 'Not working', missing }
  return broken ? { word: 'Not working', missing: broken } : { word: 'On', missing }
}
