// The service can't read contacts, yet it sends the texts and offers the fees. So a client's channel preference and fee
// exemption are also sent to it for each number and address.
import { channelPrefValueOf, feesOffOf, type ChannelPref } from '#shared/clients/contactPayments.ts'
import { normalizeEmail, normalizePhone, type ContactPayload } from '#shared/clients/contacts.ts'
import { E164_RE } from '#shared/clients/phone.ts'

const EMAIL_LENGTH = 254

export interface Targets {
  phones: string[]
  emails: string[]
}

const NO_TARGETS: Targets = { phones: [], emails: [] }

export const countOf = ({ phones, emails }: Targets): number => phones.length + emails.length

export function handoverTargets(contact: ContactPayload): Targets {
  const phones = contact.phones.flatMap((phone) => normalizePhone(phone) ?? []).filter((phone) => E164_RE.test(phone))
  const emails = contact.emails.flatMap((email) => normalizeEmail(email) ?? [])
  return { phones: [...new Set(phones)], emails: [...new Set(emails.filter(({ length }) => length <= EMAIL_LENGTH))] }
}

export const minusTargets = (all: Targets, known: Targets): Targets => ({
  phones: all.phones.filter((phone) => !known.phones.includes(phone)),
  emails: all.emails.filter((email) => !known.emails.includes(email)),
})

/** The numbers and addresses for which the service doesn't have the contact's settings yet. */
export function handoverAfterEdit(before: ContactPayload | null, after: ContactPayload) {
  const gained = (hadSetting: (before: ContactPayload) => boolean) =>
    minusTargets(handoverTargets(after), before && hadSetting(before) ? handoverTargets(before) : NO_TARGETS)
  const pref = channelPrefValueOf(after)
  return {
    pref,
    fees: feesOffOf(after) ? gained(feesOffOf) : NO_TARGETS,
    channels: pref === 'none' ? NO_TARGETS : gained((contact) => channelPrefValueOf(contact) === pref),
  }
}

/**
 * What changed hands in an edit: numbers and addresses that the contact gave up with its wishes, and numbers that it took
 * over from an earlier client.
 */
export function changedHands(before: ContactPayload | null, after: ContactPayload): Targets {
  const hadWishes = before && (feesOffOf(before) || channelPrefValueOf(before) !== 'none')
  const left = hadWishes ? minusTargets(handoverTargets(before), handoverTargets(after)) : NO_TARGETS
  const known = before?.taken_phones?.map(({ phone }) => phone) ?? []
  const taken = (after.taken_phones ?? []).flatMap(({ phone }) => (known.includes(phone) ? [] : phone))
  return { phones: [...left.phones, ...after.phones.filter((phone) => taken.includes(phone))], emails: left.emails }
}

/** The requests that have the service enforce a setting, one for each body. */
export interface ServiceSetting {
  method: 'PUT' | 'DELETE'
  path: string
  bodies: object[]
}

/**
 * The full form also turns the other flags off, except those that a sharer of the number or address asked for; `onlyOn`
 * leaves alone whatever else the service holds for a target.
 */
export function channelPrefSetting(
  value: ChannelPref,
  { onlyOn = false, sharers = [] }: { onlyOn?: boolean; sharers?: readonly ContactPayload[] } = {},
) {
  function flagsFor(target: string) {
    if (onlyOn) return { [value]: true }
    const theirs = sharers.filter((sharer) => Object.values(handoverTargets(sharer)).flat().includes(target))
    const wishes = [value, ...theirs.map(channelPrefValueOf)]
    return {
      no_texts: wishes.includes('no_texts'),
      no_email: wishes.includes('no_email'),
      secure_only: wishes.includes('secure_only'),
    }
  }
  return ({ phones, emails }: Targets): ServiceSetting => ({
    method: 'PUT',
    path: '/contacts/channel-prefs',
    bodies: [
      ...phones.map((phone) => ({ phone, ...flagsFor(phone) })),
      ...emails.map((email) => ({ email, ...flagsFor(email) })),
    ],
  })
}

/** Pairs the n-th number with the n-th address. Those of an exempt sharer are exempt already, and stay so. */
export function feesSetting(on: boolean, sharers: readonly ContactPayload[] = []) {
  const exempt = sharers.filter(feesOffOf).map(handoverTargets)
  return (targets: Targets): ServiceSetting => {
    const { phones, emails } = exempt.reduce(minusTargets, targets)
    return {
      method: on ? 'DELETE' : 'PUT',
      path: '/payments/fee-exemptions',
      bodies: Array.from({ length: Math.max(phones.length, emails.length) }, (_, index) => ({
        ...(phones[index] && { phone: phones[index] }),
        ...(emails[index] && { email: emails[index] }),
      })),
    }
  }
}
