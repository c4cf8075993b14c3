import { hasPhone } from '#renderer/contacts/list/contactRules.ts'
import type { Writer } from '#renderer/data/clients/writtenBy.ts'
import {
  fullName,
  normalizeEmail,
  normalizePhone,
  type ContactInput,
  type ContactStatus,
  type PersonRecord,
} from '#shared/clients/contacts.ts'
import { mayBeSamePerson } from '#shared/clients/nameSearch.ts'
import { readDialled, samePhone } from '#shared/clients/phone.ts'
import { sameEmail } from '#shared/clients/sameEmail.ts'

export interface ContactForm {
  first_name: string
  last_name: string
  /** The contact's numbers when the form opened. */
  heldPhones: readonly string[]
  /** As stored until someone types in the field. */
  phone: string
  /** The number that `phone` replaces is still theirs. */
  keepsOldPhone: boolean
  /** Further numbers that aren't theirs any more, as after a couple has split up. */
  lostPhones: readonly string[]
  /** A number that another client has, and that both are meant to have. */
  sharedPhone: string | null
  email: string
  /** The same for an address. */
  sharedEmail: string | null
  status: ContactStatus
  assigned_to: string | null
  notes: string
}

export function formOf(contact: PersonRecord | undefined, known: Partial<Writer> = {}): ContactForm {
  const [, first = '', last = ''] = /^(.*?)(?:\s+(\S+))?$/.exec(known.name?.trim() ?? '') ?? []
  return {
    first_name: contact?.first_name ?? first,
    last_name: contact?.last_name ?? last,
    heldPhones: contact?.phones ?? [],
    phone: contact?.phones[0] ?? known.phone ?? '',
    keepsOldPhone: false,
    lostPhones: [],
    sharedPhone: null,
    email: contact?.emails[0] ?? known.email ?? '',
    sharedEmail: null,
    status: contact?.status ?? 'new',
    assigned_to: contact?.assigned_to ?? null,
    notes: contact?.notes ?? '',
  }
}

/** What is typed must be a US number. A whole number that the form opened with may be from anywhere. */
function phoneOf(text: string, opened: string): string | null {
  const dialled = readDialled(text)
  if (dialled.kind === 'us') return dialled.number
  return text === opened && text.startsWith('+') ? normalizePhone(text) : null
}

/** The number that the contact gives up. Without a new one, reminders and texts go on to it all the same. */
export function replacedPhone(form: ContactForm, opened: ContactForm): string | null {
  const phone = phoneOf(form.phone, opened.phone)
  const isWhole = phone !== null || form.phone.trim() === ''
  return opened.phone && isWhole && !samePhone(phone, opened.phone) ? opened.phone : null
}

/** What the contact has beside the number in the field. */
export const furtherPhones = (form: ContactForm, opened: ContactForm, contact: PersonRecord | undefined): string[] =>
  contact?.phones.filter((one) => one !== opened.phone && !samePhone(one, phoneOf(form.phone, opened.phone))) ?? []

/** The address that the contact gives up. */
export function replacedEmail(form: ContactForm, opened: ContactForm): string | null {
  const email = normalizeEmail(form.email)
  const isWhole = email !== null || form.email.trim() === ''
  return opened.email && isWhole && email !== opened.email ? opened.email : null
}

/** Of an edited contact, what it has already is never taken, since families share phones and addresses. */
export function checkForm(
  form: ContactForm,
  opened: ContactForm,
  others: readonly PersonRecord[],
  contact?: PersonRecord,
) {
  const phone = phoneOf(form.phone, opened.phone)
  const email = normalizeEmail(form.email)
  const phoneInvalid = form.phone.trim() !== '' && !phone
  const emailInvalid = form.email.trim() !== '' && !email
  const newPhone = contact && phone && hasPhone(contact, phone) ? null : phone
  const newEmail = email && contact?.emails.includes(email) ? null : email
  const hadBy = newPhone ? others.find((other) => hasPhone(other, newPhone)) : undefined
  const isShared = !!hadBy && samePhone(newPhone, form.sharedPhone)
  const phoneOwner = isShared ? undefined : hadBy
  const mailedBy = newEmail ? others.find(({ emails }) => emails.includes(newEmail)) : undefined
  const isEmailShared = !!mailedBy && sameEmail(newEmail, form.sharedEmail)
  const owner = phoneOwner ?? (isEmailShared ? undefined : mailedBy)
  return {
    phoneInvalid,
    emailInvalid,
    taken: owner && { owner, what: phoneOwner ? 'number' : 'email' },
    /** Who has the shared number or address, too. */
    sharesWith: isShared ? hadBy : isEmailShared ? mailedBy : undefined,
    canSave: fullName(form) !== '' && !!(phone ?? email) && !phoneInvalid && !emailInvalid && !owner,
  }
}

/**
 * The record to save. Of an edited contact it holds only what was changed in the form, so that a colleague's changes
 * since the form opened stay.
 */
export function inputOf(form: ContactForm, opened: ContactForm, contact: PersonRecord | undefined): ContactInput {
  const { phone: phoneText, email: emailText, keepsOldPhone, lostPhones, heldPhones, ...others } = form
  const { sharedPhone: _, sharedEmail: __, ...plain } = others
  const phone = phoneOf(phoneText, opened.phone)
  const email = normalizeEmail(emailText)
  const further = furtherPhones(form, opened, contact)
  const otherPhones = further.filter((one) => !lostPhones.includes(one))
  const otherEmails = contact?.emails.filter((one) => one !== opened.email && one !== email) ?? []
  const kept = keepsOldPhone && contact ? replacedPhone(form, opened) : null
  const phones = [phone, kept, ...otherPhones].filter((one) => one !== null)
  const emails = email ? [email, ...otherEmails] : otherEmails
  if (!contact) {
    const bookedAs = fullName(opened)
    const isCorrected = phone && bookedAs && mayBeSamePerson(bookedAs, fullName(form))
    const corrected_phone = isCorrected && normalizePhone(replacedPhone(form, opened) ?? '')
    return { ...plain, phones, emails, ...(corrected_phone && { corrected_phone }) }
  }

  const isLess = otherPhones.length < further.length
  const hasNoNew = phones.length > 0 && phones.every((one) => heldPhones.includes(one))
  const changed = Object.entries(plain).filter(([field, value]) => value !== opened[field as keyof typeof plain])
  return {
    ...Object.fromEntries(changed),
    ...(((phone ?? '') !== opened.phone || isLess) && { phones, ...(hasNoNew && { no_new_phone: true }) }),
    ...((email ?? '') !== opened.email && { emails }),
  }
}
