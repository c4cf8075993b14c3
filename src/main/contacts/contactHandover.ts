/*
 * Tells the service, after a contact was edited, which phones and addresses newly fall under a fee
 * exemption or a channel preference. `afterEdit` compares the contact before and after, builds one
 * list of request bodies for each of the two settings, and hands them to `send`, which puts them
 * one at a time. The fee exemption goes first, and its failure doesn't keep the channel preference
 * from being tried. The caller learns the result from `sent` and `failed`.
 */
import type { LogEvent } from '#main/core/logEvent.ts'
import type { ApiRequest } from '#main/core/signedInRequest.ts'
import { normalizeEmail, normalizePhone, type ContactPayload } from '#shared/contacts.ts'
import { oneOf, recordOf } from '#shared/read.ts'

const EMAIL_LENGTH = 254
const CHANNEL_PREFS = ['no_texts', 'no_email', 'secure_only'] as const

interface Targets {
  phones: string[]
  emails: string[]
}

const NO_TARGETS: Targets = { phones: [], emails: [] }

function handoverTargets(contact: ContactPayload): Targets {
  const phones = contact.phones.map(normalizePhone).filter((phone) => phone !== null)
  const emails = contact.emails.map(normalizeEmail).filter((email) => email !== null && email.length <= EMAIL_LENGTH)
  // Two spellings of one number can normalise to the same value, which would otherwise be sent
  // twice.
  return { phones: [...new Set(phones)], emails: [...new Set(emails as string[])] }
}

const minusTargets = (all: Targets, known: Targets): Targets => ({
  phones: all.phones.filter((phone) => !known.phones.includes(phone)),
  emails: all.emails.filter((email) => !known.emails.includes(email)),
})

const channelPrefOf = (contact: ContactPayload | null) => oneOf(CHANNEL_PREFS, recordOf(contact?.channel_pref).value)
const feesAreOff = (contact: ContactPayload | null) =>
  typeof recordOf(contact?.missed_visit_fees_off).set_at === 'string'

/** One body for each phone and address, the first ones together. */
function feeBodies({ phones, emails }: Targets): object[] {
  // The longer list sets the count: two phones and one address give two bodies, the first with
  // both and the second with a phone alone.
  const count = Math.max(phones.length, emails.length)
  return Array.from({ length: count }, (_, at) => ({
    ...(phones[at] ? { phone: phones[at] } : {}),
    ...(emails[at] ? { email: emails[at] } : {}),
  }))
}

/**
 * The service can't read contacts, yet it is the one that texts and bills. What a client doesn't want is told to it for
 * each number and address, so those that a contact gains must be told too. Telling it twice does no harm.
 */
export function createContactHandover({ request, info }: { request: ApiRequest; info: LogEvent }) {
  async function send(op: string, path: string, bodies: object[]): Promise<boolean> {
    // The first body that isn't done ends the run. Those before it have already been accepted, and
    // those after it aren't tried.
    for (const body of bodies) {
      const { outcome, status } = await request(path, { method: 'PUT', body })
      if (outcome === 'done') continue
      info(status === 0 ? 'contact_payments_failed' : 'contact_payments_refused', { op, status })
      return false
    }
    if (bodies.length > 0) info('contact_payments_sent', { op, count: bodies.length })
    return true
  }

  return async function afterEdit(before: ContactPayload | null, after: ContactPayload) {
    const all = handoverTargets(after)
    // `held` says whether the setting already stood before the edit. If a contact with phone A was
    // exempt and gains B, only B is told. If the exemption itself is new, or the contact is, both
    // A and B are.
    const gained = (held: boolean) => minusTargets(all, before && held ? handoverTargets(before) : NO_TARGETS)
    const fees = feesAreOff(after) ? gained(feesAreOff(before)) : NO_TARGETS
    const pref = channelPrefOf(after)
    // A change from one preference to another counts as not held, so the new one is told for all
    // numbers and addresses.
    const channels = pref ? gained(channelPrefOf(before) === pref) : NO_TARGETS
    const channelBodies = [
      ...channels.phones.map((phone) => ({ phone, [String(pref)]: true })),
      ...channels.emails.map((email) => ({ email, [String(pref)]: true })),
    ]

    let sent = 0
    let failed = false
    for (const [op, path, targets, bodies] of [
      ['fee_exemption_after_edit', '/payments/fee-exemptions', fees, feeBodies(fees)],
      ['channel_pref_after_edit', '/contacts/channel-prefs', channels, channelBodies],
    ] as const) {
      // Counts phones and addresses, not requests: a body with both adds 2. A list that fails
      // midway adds nothing.
      if (await send(op, path, bodies)) sent += targets.phones.length + targets.emails.length
      else failed = true
    }
    return { sent, failed }
  }
}
