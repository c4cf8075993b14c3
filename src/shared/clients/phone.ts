// Numbers are sent and stored as E.164. Typed or pasted input goes through `readDialled` before anything is cut from
// it: ten digits of a longer number are someone else's number.

export const E164_RE = /^\+[1-9]\d{6,14}$/

export const digitsOf = (text: string) => text.replace(/\D/g, '')
const groupsOfFour = (text: string) => text.replace(/(.{4})(?=.)/g, '$1 ')
const usForm = (digits: string) => `(${digits.slice(0, 3)}) ${digits.slice(3, 6)}-${digits.slice(6)}`

/** The number without its separators. Written without its country code it is another one. */
export const bareNumber = (phone: string): string => phone.replace(/[^+\d]/g, '')

/**
 * Texts also come from e-mail addresses and from names that their sender chose, such as "MedAlerts". The digits in them
 * are no number.
 */
export const isNamedSender = (sender: string): boolean => /[\p{L}@]/u.test(sender) || !/\d/.test(sender)

/** By which a line's conversations are told apart. */
export const senderKey = (sender: string): string => (isNamedSender(sender) ? sender : bareNumber(sender))

/** For a sender who is no saved contact. A name that anybody can choose must not pass for a client's. */
export function senderLabel(sender: string): string {
  if (!sender.trim()) return 'Unknown sender'
  if (!isNamedSender(sender)) return formatPhone(sender)
  return /^[^\s@]+@[^\s@]+$/.test(sender) ? sender : `Sender “${sender}”`
}

/** What people read; never stored or sent. */
export function formatPhone(phone: string | null | undefined): string {
  if (!phone) return ''
  const kept = bareNumber(phone)
  // "+47" and eight digits are ten digits too, and must not read as someone's number in the US.
  const us = /^(?:\+?1)?(\d{10})$/.exec(kept)?.[1]
  if (us) return usForm(us)
  const british = /^\+?44(\d{4})(\d{6})$/.exec(kept)
  if (british) return `+44 ${british[1]} ${british[2]}`
  if (kept.startsWith('+') && kept.length > 7) return `${kept.slice(0, 3)} ${groupsOfFour(kept.slice(3))}`
  return kept.length >= 7 ? groupsOfFour(kept) : phone
}

/** A line's own number: only a whole US number is put into its form. */
export function formatLineNumber(number: string | null | undefined): string {
  const text = number?.trim() ?? ''
  const us = /^1?(\d{10})$/.exec(digitsOf(text))?.[1]
  return us ? usForm(us) : text
}

function stripLeadingOne(digits: string): string {
  return digits.length > 1 ? digits.replace(/^[01]/, '') : digits
}

/** The text of a phone field while someone types, such as "+1 (555) 12". */
export function formatPhoneInput(text: string): string {
  const digits = stripLeadingOne(digitsOf(text)).slice(0, 10)
  if (!digits) return ''
  if (digits.length <= 3) return `+1 (${digits}`
  if (digits.length <= 6) return `+1 (${digits.slice(0, 3)}) ${digits.slice(3)}`
  return `+1 ${usForm(digits)}`
}

export function formatPhoneTyping(text: string): string {
  return formatPhoneInput(text).replace(/^\+1 ?/, '')
}

/** Never fails: the caller must have checked the digit count or used `readDialled`. */
export function toE164(raw: string): string {
  const digits = digitsOf(raw)
  return digits.length === 10 ? `+1${digits}` : `+${digits}`
}

const SIP_EMERGENCY_CODES = ['911', '933', '988', '711'] as const
export type EmergencyCode = (typeof SIP_EMERGENCY_CODES)[number]

/** 933 is the test number of 911, 988 the crisis lifeline, 711 the relay service. */
export function emergencyCodeOf(text: string): EmergencyCode | null {
  if (!/^[\d+\s().-]+$/.test(text.trim())) return null
  const digits = digitsOf(text).replace(/^1(?=\d{3}$)/, '')
  return SIP_EMERGENCY_CODES.find((code) => code === digits) ?? null
}

export type Dialled =
  | { kind: 'us'; number: string }
  | { kind: 'emergency'; code: EmergencyCode }
  | { kind: 'abroad'; number: string }
  /** Digits are still missing. */
  | { kind: 'short' }
  /** No number that can exist, several numbers, or one with an extension. */
  | { kind: 'invalid' }

export function readDialled(raw: string): Dialled {
  const code = emergencyCodeOf(raw)
  if (code) return { kind: 'emergency', code }

  const digits = digitsOf(raw)
  const international = /^\D*\+/.test(raw)
  if (international && digits && !digits.startsWith('1')) return { kind: 'abroad', number: `+${digits}` }
  if (!international && digits.startsWith('011')) return { kind: 'abroad', number: `+${digits.slice(3)}` }
  if (/\d.*[\p{L}#*,;]/su.test(raw)) return { kind: 'invalid' }

  const national = digits.replace(/^1/, '')
  if (national.length < 10) return { kind: 'short' }
  return /^[2-9]\d{9}$/.test(national) ? { kind: 'us', number: `+1${national}` } : { kind: 'invalid' }
}

/** A number that is valid in the US numbering plan, or null. */
export function toUsE164(raw: string | null | undefined): string | null {
  const dialled = readDialled(raw ?? '')
  return dialled.kind === 'us' && /^\+1...[2-9]/.test(dialled.number) ? dialled.number : null
}

export const faxE164 = toUsE164

/** Someone's phone, also abroad. */
export function toE164Number(raw: string): string | null {
  const dialled = readDialled(raw)
  if (dialled.kind !== 'abroad') return toUsE164(raw)
  return /^\+[1-9]\d{7,14}$/.test(dialled.number) && !/\d.*\p{L}/su.test(raw) ? dialled.number : null
}

const TOLL_FREE = /^1(800|833|844|855|866|877|888)\d{7}$/

export function isTollFreeE164(number: string | null | undefined): boolean {
  return TOLL_FREE.test(digitsOf(number ?? ''))
}

/** The last ten digits, by which lists find a number; `samePhone` decides whether it is the same one. */
export function phoneKey(number: string | null | undefined): string {
  const text = number ?? ''
  // Texts come from "ana5035550142@example.com" and "A5035550142" too, who are not the client with that number.
  return /@|^\d*\p{L}[\p{L}\d]*$/u.test(text) ? '' : digitsOf(text).slice(-10)
}

export function samePhone(one: string | null | undefined, other: string | null | undefined): boolean {
  const key = phoneKey(one)
  if (key.length < 7 || key !== phoneKey(other)) return false
  const [whole, otherWhole] = [wholeNumber(one), wholeNumber(other)]
  return !whole || !otherWhole || whole === otherWhole
}

function wholeNumber(number: string | null | undefined): string | null {
  const digits = digitsOf(number ?? '')
  return number?.trim().startsWith('+') || /^1\d{10}$/.test(digits) ? digits : null
}
