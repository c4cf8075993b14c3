/*
 * Changes a contact's usual payer, language record, channel preference and missed-visit fee
 * exemption. Payer and language are checked and go straight to `seal`, which writes through
 * `people.update`. The other two run through `enforce`, which sends one body after another, seals
 * the contact, and then covers targets added meanwhile; if sending or sealing fails, it may take
 * back what was sent. `afterEdit` and `resend` share `handOver`, which sends wishes that the
 * contact already holds and doesn't write to it. Nothing is kept between calls.
 */
import type { PeopleStore } from '#main/contacts/peopleCore.ts'
import { EditError } from '#main/contacts/peopleEdits.ts'
import type { LogEvent } from '#main/core/logEvent.ts'
import { dataOf, type ApiRequest, type ServiceAnswer } from '#main/core/signedInRequest.ts'
import {
  BCP47_RE,
  channelPrefValueOf,
  feesOffOf,
  languageAccessOf,
  tidyPayer,
  type ChannelPref,
  type ContactPaymentsCode,
  type ContactPaymentsContext,
  type ContactPaymentsResult,
  type LanguageAccess,
  type LanguageChoice,
  type Payer,
} from '#shared/clients/contactPayments.ts'
import type { ContactPayload, PersonRecord } from '#shared/clients/contacts.ts'
import { dayOf, isDay } from '#shared/time/day.ts'
import { booleanOrNull, errorCodeIn, isRecordObject, recordOf } from '#shared/values/read.ts'

import {
  changedHands,
  channelPrefSetting,
  countOf,
  feesSetting,
  handoverAfterEdit,
  handoverTargets,
  minusTargets,
  type ServiceSetting,
  type Targets,
} from './handoverTargets.ts'

/**
 * All values are falsy, which lets `withLanguage` recognize a record that says nothing.
 */
const NO_LANGUAGE: LanguageAccess = {
  preferred_language: null,
  needs_communication_aids: false,
  notices_opt_out_at: null,
  notices_opt_out_by_sub: null,
}

export interface ContactPaymentsDeps {
  request: ApiRequest
  people: Pick<PeopleStore, 'get' | 'update' | 'findAllByPhone' | 'findAllByEmail'>
  /** The signed-in member. */
  sub: () => Promise<string | null>
  log: LogEvent
  now: () => number
}

export type ContactPayments = ReturnType<typeof createContactPaymentsCore>

type Result = Promise<ContactPaymentsResult>

const failure = (code: ContactPaymentsCode): ContactPaymentsResult => ({ error: { code } })

/**
 * The order of the tests decides. Status 0 comes before any error code, and a 400 that carries
 * RATE_LIMITED gives RATE_LIMITED, not INVALID. A 404 becomes NOT_ALLOWED, and a 500 without a
 * known code becomes FAILED.
 */
function mapStoreError({ status, data }: ServiceAnswer): ContactPaymentsCode {
  const code = errorCodeIn(data)
  if (status === 0) return 'OFFLINE'
  if (status === 429 || code === 'RATE_LIMITED') return 'RATE_LIMITED'
  if (status === 503 || code === 'FEE_EXEMPTION_UNAVAILABLE') return 'UNAVAILABLE'
  if (status === 400) return 'INVALID'
  return [401, 403, 404].includes(status) ? 'NOT_ALLOWED' : 'FAILED'
}

/** Null removes the key, which stands for the default. */
function withPaymentField(contact: ContactPayload, key: string, value: object | null): ContactPayload {
  // Works on a copy, so the contact that was passed in keeps its key.
  const changed = { ...contact, [key]: value }
  if (value === null) delete changed[key]
  return changed
}

function withLanguage(contact: ContactPayload, change: Partial<LanguageAccess>): ContactPayload {
  // Fields missing from `change` keep their stored value, so language and opt-out can be saved
  // separately. When all four end up null, false or empty, the key is removed.
  const access = { ...(languageAccessOf(contact) ?? NO_LANGUAGE), ...change }
  return withPaymentField(contact, 'language_access', Object.values(access).some(Boolean) ? access : null)
}

/** What the service must enforce is sent to it first; the sealed record is written only once all of that was accepted. */
export function createContactPaymentsCore({ request, people, sub, log, now }: ContactPaymentsDeps) {
  /** Stops at the first failure. Sending a body twice is harmless. `taken` counts those that may be in force. */
  async function send(op: string, { method, path, bodies }: ServiceSetting) {
    // One at a time, so that the accepted bodies are always the first ones in the list. `enforce`
    // needs that to take back exactly those.
    for (const [index, body] of bodies.entries()) {
      const answer = await request(path, { method, body })
      if (answer.outcome === 'done') continue
      const code = mapStoreError(answer)
      if (code === 'OFFLINE') log('contact_payments_failed', { op, code })
      else log('contact_payments_refused', { op, status: answer.status, code })
      // An unknown outcome may mean that the service did act. If the second of three bodies ends
      // so, `taken` is 2 and that body is put back too; if it was refused, `taken` is 1.
      const mayBeInForce = answer.outcome === 'unknown' && code !== 'UNAVAILABLE'
      return { code, taken: mayBeInForce ? index + 1 : index }
    }
    // An empty list counts as success and leaves no log entry, so callers needn't check for
    // targets first.
    if (bodies.length > 0) log('contact_payments_sent', { op, count: bodies.length })
    return { code: null, taken: bodies.length }
  }

  async function seal(personId: string, change: (contact: ContactPayload) => ContactPayload): Result {
    try {
      const saved = await people.update(personId, change)
      if (saved) return { ok: true, contact: saved.contact }
    } catch (error) {
      log('contact_payments_seal_failed', {})
      // The write may have gone through. `enforce` relies on this separate code to leave the
      // service's settings in place.
      if (error instanceof EditError && error.outcome === 'unknown') return failure('UNKNOWN')
    }
    return failure('FAILED')
  }

  /**
   * Has the service enforce a setting for every number and address of a client, and then stores it. The service takes one
   * at a time, so a failure halfway puts the earlier ones back.
   */
  async function enforce(
    op: string,
    person: PersonRecord,
    [wanted, before]: [(targets: Targets) => ServiceSetting, (targets: Targets) => ServiceSetting],
    change: (contact: ContactPayload) => ContactPayload,
  ): Result {
    // Both settings are built from this one list and the same sharers, so their bodies line up:
    // the n-th of `before` undoes the n-th of `wanted`.
    const targets = handoverTargets(person)
    const { code, taken } = await send(op, wanted(targets))
    const result = code ? failure(code) : await seal(person.person_id, change)
    if ('error' in result) {
      const earlier = before(targets)
      // After UNKNOWN the contact may already show the new value, and taking it back would set the
      // service against it. With `taken` at 0 there is nothing to undo. If only sealing failed,
      // `taken` covers all bodies and each is put back.
      const isKept = result.error.code === 'UNKNOWN' || taken === 0
      const back = isKept ? null : await send(`${op}_back`, { ...earlier, bodies: earlier.bodies.slice(0, taken) })
      // PARTLY tells the caller that the undoing failed as well, so some targets may still have
      // the new setting.
      return back?.code ? failure('PARTLY') : result
    }
    // A colleague may have added a number meanwhile.
    const late = await send(`${op}_added`, wanted(minusTargets(handoverTargets(result.contact), targets)))
    // The contact is already sealed here, so a failure only marks the result and undoes nothing.
    return late.code ? { ...result, handover_failed: true } : result
  }

  /** Families share phones and addresses, and what one of them asked for there must stay in force. */
  async function sharersOf(person: PersonRecord): Promise<PersonRecord[]> {
    // The two lookups are handed to `map` bare, so they have to work without `this`.
    const { phones, emails } = handoverTargets(person)
    const found = [...phones.map(people.findAllByPhone), ...emails.map(people.findAllByEmail)]
    // The client is left out, or the old wish would count as a sharer's and could never be taken
    // back. Somebody found twice does no harm, since sharers are only searched for wishes and
    // subtracted from targets.
    return [...new Set((await Promise.all(found)).flat())].filter(({ person_id }) => person_id !== person.person_id)
  }

  // Null when nobody is signed in, which the callers turn into NOT_ALLOWED.
  async function stamp() {
    const set_by_sub = await sub()
    return set_by_sub ? { set_by_sub, set_at: new Date(now()).toISOString() } : null
  }

  async function context(): Promise<ContactPaymentsContext> {
    const read = async (path: string) => recordOf(dataOf(await request(path)))
    const [profile, body] = await Promise.all([
      read('/practice/compliance-profile'),
      read('/payments/missed-visit-policy'),
    ])
    const needs1557 = recordOf(profile.flags).needs_1557
    const policy = isRecordObject(body.policy) ? body.policy : body
    // `needs1557` can be null besides true and false. The policy is on only with an explicit true
    // for `enabled`, while a missing `held` doesn't hold it back.
    return {
      needs1557: booleanOrNull(needs1557),
      missedVisitPolicyOn: policy.enabled === true && policy.held !== true,
    }
  }

  async function setPayer(personId: string, given: Payer | null): Result {
    // Null passes through and means that the payer is removed; only a payer that was given and
    // can't be tidied is invalid.
    const payer = given && tidyPayer(given)
    if (given && !payer) return failure('INVALID')
    if (!(await people.get(personId))) return failure('NOT_FOUND')
    const result = await seal(personId, (contact) => {
      const changed = withPaymentField(contact, 'usually_paid_by', payer)
      // Read inside the callback, from the contact that is being changed. A payer's phone is
      // remembered when another replaces it or the payer is removed, and the set keeps it from
      // being listed twice.
      const phone = tidyPayer(contact.usually_paid_by)?.phone
      if (!phone || phone === payer?.phone) return changed
      return { ...changed, former_payer_phones: [...new Set([...(contact.former_payer_phones ?? []), phone])] }
    })
    if ('ok' in result) log('contact_payer_saved', { set: payer !== null })
    return result
  }

  async function setChannelPref(personId: string, value: ChannelPref): Result {
    const [person, by] = await Promise.all([people.get(personId), stamp()])
    if (!person) return failure('NOT_FOUND')
    if (!by) return failure('NOT_ALLOWED')
    const pref = value === 'none' ? null : { value, ...by }
    const sharers = await sharersOf(person)
    // The second setting is built from the preference that the contact has now, and is what goes
    // out if the new one must be taken back.
    const result = await enforce(
      'channel_pref',
      person,
      [channelPrefSetting(value, { sharers }), channelPrefSetting(channelPrefValueOf(person), { sharers })],
      (contact) => withPaymentField(contact, 'channel_pref', pref),
    )
    if ('ok' in result) log('contact_channel_pref_saved', {})
    return result
  }

  async function setMissedVisitFees(personId: string, on: boolean): Result {
    const [person, by] = await Promise.all([people.get(personId), stamp()])
    if (!person) return failure('NOT_FOUND')
    if (!by) return failure('NOT_ALLOWED')
    // An exemption exists at the service only by number or address, so without either there is
    // nothing to enforce. A channel preference has no such check and is then just sealed.
    if (countOf(handoverTargets(person)) === 0) return failure('INVALID')
    const sharers = await sharersOf(person)
    // `on` speaks of fees while the contact stores the exemption, hence the negation for the
    // earlier state and the null when fees are on.
    const result = await enforce(
      'fee_exemption',
      person,
      [feesSetting(on, sharers), feesSetting(!feesOffOf(person), sharers)],
      (contact) => withPaymentField(contact, 'missed_visit_fees_off', on ? null : by),
    )
    if ('ok' in result) log('contact_fee_exemption_saved', { fees_on: on })
    return result
  }

  async function setLanguage(personId: string, { preferredLanguage, needsCommunicationAids }: LanguageChoice): Result {
    if (preferredLanguage !== null && !BCP47_RE.test(preferredLanguage)) return failure('INVALID')
    // Checked here because `seal` has no code of its own for a missing person.
    if (!(await people.get(personId))) return failure('NOT_FOUND')
    const change = { preferred_language: preferredLanguage, needs_communication_aids: needsCommunicationAids }
    return seal(personId, (contact) => withLanguage(contact, change))
  }

  async function setLanguageOptOut(personId: string, day: string | null): Result {
    // Days are compared as text, which follows date order when the year comes first. Today is
    // still allowed.
    if (day !== null && (!isDay(day) || day > dayOf(now()))) return failure('INVALID')
    if (!(await people.get(personId))) return failure('NOT_FOUND')
    const member = await sub()
    if (!member) return failure('NOT_ALLOWED')
    // Clearing the day also clears who recorded it, so neither is stored without the other.
    const change = { notices_opt_out_at: day, notices_opt_out_by_sub: day && member }
    return seal(personId, (contact) => withLanguage(contact, change))
  }

  /**
   * Replaces what the service holds for numbers that changed hands by the wishes of those who have them now. If nobody has
   * one, it keeps its settings, since reminders may still go there.
   */
  async function settleChangedHands(before: ContactPayload | null, after: ContactPayload) {
    const { phones, emails } = changedHands(before, after)
    // Each target gets a setting of its own, because its present owners, and so the wishes that
    // count, can differ from the next one's.
    const targets = [
      ...phones.map((phone) => ({ target: { phones: [phone], emails: [] }, owners: people.findAllByPhone(phone) })),
      ...emails.map((email) => ({ target: { phones: [], emails: [email] }, owners: people.findAllByEmail(email) })),
    ]
    // Keeps the first failure while the loop goes on, so one bad answer doesn't hold up the other
    // targets.
    let failed: ContactPaymentsCode | null = null
    for (const { target, owners } of targets) {
      const sharers = await owners
      if (sharers.length === 0) continue
      // Lifts the exemption unless a present owner has one: that owner's targets are subtracted,
      // which leaves no body to send.
      const { code: feesCode } = await send('fee_exemption_changed_hands', feesSetting(true, sharers)(target))
      // With "none" as the value, the flags that end up true are just those that the owners asked
      // for.
      const settings = channelPrefSetting('none', { sharers })(target)
      const { code } = await send('channel_pref_changed_hands', settings)
      // Without fees there is nothing to exempt anybody from.
      failed ??= code ?? (feesCode === 'UNAVAILABLE' ? null : feesCode)
    }
    return failed
  }

  /** The channel preference is sent even when the fee exemption fails, so that fees never hold up a "No texts". */
  async function handOver(occasion: 'after_edit' | 'resend', before: ContactPayload | null, after: ContactPayload) {
    // Comes first because it writes all three flags, and the contact's own preference below then
    // only adds to them.
    const settled = await settleChangedHands(before, after)
    const { pref, fees, channels } = handoverAfterEdit(before, after)
    const { code: feesCode } = await send(`fee_exemption_${occasion}`, feesSetting(false)(fees))
    const onlyOn = channelPrefSetting(pref, { onlyOn: true })
    const { code: channelCode } = await send(`channel_pref_${occasion}`, onlyOn(channels))
    // A half that failed counts as 0 even if some of its bodies were accepted, so `sent` never
    // overstates.
    return {
      sent: (feesCode ? 0 : countOf(fees)) + (channelCode ? 0 : countOf(channels)),
      code: settled ?? feesCode ?? channelCode,
    }
  }

  /** Sends the settings for the numbers and addresses that an edit or a merge added. */
  async function afterEdit(before: ContactPayload | null, after: ContactPayload) {
    // The edit itself is already stored, so a failure is only reported and not undone.
    const { sent, code } = await handOver('after_edit', before, after)
    return { sent, failed: code !== null }
  }

  async function resend(personId: string): Result {
    const contact = await people.get(personId)
    if (!contact) return failure('NOT_FOUND')
    // Without an earlier contact every number and address counts as gained, so all of them are
    // sent again, and each number in `taken_phones` that the contact still has is settled anew.
    const { code } = await handOver('resend', null, contact)
    return code ? failure(code) : { ok: true, contact }
  }

  return { context, setPayer, setChannelPref, setMissedVisitFees, setLanguage, setLanguageOptOut, afterEdit, resend }
}
