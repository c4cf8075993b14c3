// The rules for who is on a new text, and who of them won't get it.
import type { TextContact } from '#renderer/messages/texting/useTextContacts.ts'
import { emergencyCodeOf, formatPhone, readDialled, samePhone, toE164, toE164Number } from '#shared/clients/phone.ts'
import { MAX_RECIPIENTS, type BroadcastResult, type RecipientCheck } from '#shared/messages/bulkTexts.ts'
import { groupBy } from '#shared/values/groupBy.ts'

/** The phone is E.164, or the bare digits of an emergency number. */
export interface Recipient extends TextContact {
  /** Came from a pasted list, so nobody has looked at it on its own. */
  pasted?: boolean
}

export interface SkippedPerson {
  phone: string
  /** "opted_out", "blocked", "invalid", "not_sent" or a word of the service's. */
  reason: string
}

export const isEmergencyNumber = (phone: string): boolean => emergencyCodeOf(phone) !== null

export const isTextableNumber = (phone: string): boolean =>
  readDialled(phone).kind === 'us' || toE164Number(phone) !== null

export const recipientLabel = ({ phone, name }: Recipient): string => name || formatPhone(phone)

/** The names that don't say which number is meant: of namesakes, and of clients with several numbers. */
export function unclearNames(contacts: readonly TextContact[]): ReadonlySet<string> {
  const named = groupBy(contacts, ({ name = '' }) => name)
  const isUnclear = (sharing: TextContact[]) => sharing.some(({ phone }) => !samePhone(phone, sharing[0]?.phone))
  return new Set([...named].flatMap(([name, sharing]) => (name && isUnclear(sharing) ? name : [])))
}

/** Null while the text isn't one whole number. Nothing is cut to fit: ten digits of a longer number are someone else's. */
export function typedPhone(text: string): string | null {
  const dialled = readDialled(text)
  if (dialled.kind === 'emergency') return dialled.code
  return dialled.kind === 'us' ? dialled.number : toE164Number(text)
}

/** A number that comes from a contact or another screen, which may be incomplete. */
const storedPhone = (phone: string): string => typedPhone(phone) ?? toE164(phone)

const TEN_DIGITS = /(?<![\d+])(?:\+?1[ .-]?)?\(?([2-9]\d\d)\)?[ .-]?(\d{3})[ .-]?(\d{4})(?!\d)/g
const ABROAD = /\+\s*[02-9]|^\D*0/

/** The US numbers in a pasted list, as E.164. */
export function parseNumberList(text: string): string[] {
  return text
    .split(/[\n,;\t]/)
    .filter((entry) => !ABROAD.test(entry))
    .flatMap((entry) => [...entry.matchAll(TEN_DIGITS)].map(([, ...groups]) => `+1${groups.join('')}`))
}

const MIN_DIGITS = 7

/** Rows of such a list that may hold somebody's number, and give none. A row of a table may also have dates and ids. */
export const unreadRows = (text: string): string[] =>
  text
    .trim()
    .split(text.trim().includes('\n') ? '\n' : /[,;]/)
    .map((row) => row.trim())
    .filter((row) => row.replaceAll(/\D/g, '').length >= MIN_DIGITS && parseNumberList(row).length === 0)

const isAmong = (phones: readonly string[], phone: string): boolean =>
  phones.some((one) => one === phone || samePhone(one, phone))

export function addRecipients(present: readonly Recipient[], added: readonly Recipient[]) {
  const recipients = [...present]
  for (const entry of added) {
    const phone = storedPhone(entry.phone)
    if (!/\d/.test(phone) || recipients.some((one) => isAmong([one.phone], phone))) continue
    if (recipients.length === MAX_RECIPIENTS) return { recipients, overLimit: true }
    recipients.push({ ...entry, phone })
  }
  return { recipients, overLimit: false }
}

/** Those left out, in the order of the recipients. The service's own reason for a number outranks the lists. */
export function skippedPeople(
  phones: readonly string[],
  server: Partial<RecipientCheck & Pick<BroadcastResult, 'skipped' | 'not_sent'>>,
): SkippedPerson[] {
  const { skipped = [], blocked = [], opted_out = [], not_sent = [] } = server
  function reasonOf(phone: string): string | null {
    const given = skipped.findLast(({ to }) => isAmong([to], phone))
    if (given) return given.reason
    if (isAmong(blocked, phone)) return 'blocked'
    if (isAmong(opted_out, phone)) return 'opted_out'
    if (isAmong(not_sent, phone)) return 'not_sent'
    return isTextableNumber(phone) ? null : 'invalid'
  }
  return [...new Set(phones)].flatMap((phone) => {
    const reason = isEmergencyNumber(phone) ? null : reasonOf(phone)
    return reason === null ? [] : { phone, reason }
  })
}
