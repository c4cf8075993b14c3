import type { PeopleStore } from '#main/contacts/peopleCore.ts'
import type { LogEvent } from '#main/core/logEvent.ts'
import { dataOf, type ApiRequest, type ServiceAnswer } from '#main/core/signedInRequest.ts'
import {
  BCP47_RE,
  languageAccessOf,
  tidyPayer,
  type ChannelPref,
  type ContactPaymentsCode,
  type ContactPaymentsContext,
  type ContactPaymentsResult,
  type LanguageAccess,
  type LanguageChoice,
  type Payer,
} from '#shared/contactPayments.ts'
import type { ContactPayload } from '#shared/contacts.ts'
import { dayOf, isDay } from '#shared/day.ts'
import { booleanOrNull, errorCodeIn, isRecordObject, recordOf } from '#shared/read.ts'

import {
  channelPrefBodies,
  countOf,
  feeExemptionBodies,
  handoverAfterEdit,
  handoverTargets,
} from './handoverTargets.ts'

const CHANNEL_PREFS = '/contacts/channel-prefs'
const FEE_EXEMPTIONS = '/payments/fee-exemptions'

const NO_LANGUAGE: LanguageAccess = {
  preferred_language: null,
  needs_communication_aids: false,
  notices_opt_out_at: null,
  notices_opt_out_by_sub: null,
}

export interface ContactPaymentsDeps {
  request: ApiRequest
  people: Pick<PeopleStore, 'get' | 'update'>
  /** The signed-in member. */
  sub: () => Promise<string | null>
  log: LogEvent
  now: () => number
}

export type ContactPayments = ReturnType<typeof createContactPaymentsCore>

type Result = Promise<ContactPaymentsResult>

const failure = (code: ContactPaymentsCode): ContactPaymentsResult => ({ error: { code } })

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
  const changed = { ...contact, [key]: value }
  if (value === null) delete changed[key]
  return changed
}

function withLanguage(contact: ContactPayload, change: Partial<LanguageAccess>): ContactPayload {
  const access = { ...(languageAccessOf(contact) ?? NO_LANGUAGE), ...change }
  return withPaymentField(contact, 'language_access', Object.values(access).some(Boolean) ? access : null)
}

/** What the service must enforce is sent to it first; the sealed record is written only once all of that was accepted. */
export function createContactPaymentsCore({ request, people, sub, log, now }: ContactPaymentsDeps) {
  /** Stops at the first failure and returns its code. Sending a body twice is harmless. */
  async function send(op: string, method: 'PUT' | 'DELETE', path: string, bodies: object[]) {
    for (const body of bodies) {
      const answer = await request(path, { method, body })
      if (answer.outcome === 'done') continue
      const code = mapStoreError(answer)
      if (code === 'OFFLINE') log('contact_payments_failed', { op, code })
      else log('contact_payments_refused', { op, status: answer.status, code })
      return code
    }
    if (bodies.length > 0) log('contact_payments_sent', { op, count: bodies.length })
    return null
  }

  async function seal(personId: string, change: (contact: ContactPayload) => ContactPayload): Result {
    const saved = await people.update(personId, change).catch(() => null)
    if (saved) return { ok: true, contact: saved.contact }
    log('contact_payments_seal_failed', {})
    return failure('FAILED')
  }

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
    return {
      needs1557: booleanOrNull(needs1557),
      missedVisitPolicyOn: policy.enabled === true && policy.held !== true,
    }
  }

  async function setPayer(personId: string, given: Payer | null): Result {
    const payer = given && tidyPayer(given)
    if (given && !payer) return failure('INVALID')
    if (!(await people.get(personId))) return failure('NOT_FOUND')
    const result = await seal(personId, (contact) => withPaymentField(contact, 'usually_paid_by', payer))
    if ('ok' in result) log('contact_payer_saved', { set: payer !== null })
    return result
  }

  async function setChannelPref(personId: string, value: ChannelPref): Result {
    const [person, by] = await Promise.all([people.get(personId), stamp()])
    if (!person) return failure('NOT_FOUND')
    if (!by) return failure('NOT_ALLOWED')
    const code = await send('channel_pref', 'PUT', CHANNEL_PREFS, channelPrefBodies(handoverTargets(person), value))
    if (code) return failure(code)
    const pref = value === 'none' ? null : { value, ...by }
    const result = await seal(personId, (contact) => withPaymentField(contact, 'channel_pref', pref))
    if ('ok' in result) log('contact_channel_pref_saved', {})
    return result
  }

  async function setMissedVisitFees(personId: string, on: boolean): Result {
    const [person, by] = await Promise.all([people.get(personId), stamp()])
    if (!person) return failure('NOT_FOUND')
    if (!by) return failure('NOT_ALLOWED')
    const bodies = feeExemptionBodies(handoverTargets(person))
    if (bodies.length === 0) return failure('INVALID')
    const code = await send('fee_exemption', on ? 'DELETE' : 'PUT', FEE_EXEMPTIONS, bodies)
    if (code) return failure(code)
    const result = await seal(personId, (contact) => withPaymentField(contact, 'missed_visit_fees_off', on ? null : by))
    if ('ok' in result) log('contact_fee_exemption_saved', { fees_on: on })
    return result
  }

  async function setLanguage(personId: string, { preferredLanguage, needsCommunicationAids }: LanguageChoice): Result {
    if (preferredLanguage !== null && !BCP47_RE.test(preferredLanguage)) return failure('INVALID')
    if (!(await people.get(personId))) return failure('NOT_FOUND')
    const change = { preferred_language: preferredLanguage, needs_communication_aids: needsCommunicationAids }
    return seal(personId, (contact) => withLanguage(contact, change))
  }

  async function setLanguageOptOut(personId: string, day: string | null): Result {
    if (day !== null && (!isDay(day) || day > dayOf(now()))) return failure('INVALID')
    if (!(await people.get(personId))) return failure('NOT_FOUND')
    const member = await sub()
    if (!member) return failure('NOT_ALLOWED')
    const change = { notices_opt_out_at: day, notices_opt_out_by_sub: day && member }
    return seal(personId, (contact) => withLanguage(contact, change))
  }

  /** The channel preference is sent even when the fee exemption fails, so that fees never hold up a "No texts". */
  async function handOver(occasion: 'after_edit' | 'resend', before: ContactPayload | null, after: ContactPayload) {
    const { pref, fees, channels } = handoverAfterEdit(before, after)
    const feesCode = await send(`fee_exemption_${occasion}`, 'PUT', FEE_EXEMPTIONS, feeExemptionBodies(fees))
    const bodies = channelPrefBodies(channels, pref, { onlyOn: true })
    const channelCode = await send(`channel_pref_${occasion}`, 'PUT', CHANNEL_PREFS, bodies)
    return {
      sent: (feesCode ? 0 : countOf(fees)) + (channelCode ? 0 : countOf(channels)),
      code: feesCode ?? channelCode,
    }
  }

  /** Sends the settings for the numbers and addresses that an edit or a merge added. */
  async function afterEdit(before: ContactPayload | null, after: ContactPayload) {
    const { sent, code } = await handOver('after_edit', before, after)
    return { sent, failed: code !== null }
  }

  async function resend(personId: string): Result {
    const contact = await people.get(personId)
    if (!contact) return failure('NOT_FOUND')
    const { code } = await handOver('resend', null, contact)
    return code ? failure(code) : { ok: true, contact }
  }

  return { context, setPayer, setChannelPref, setMissedVisitFees, setLanguage, setLanguageOptOut, afterEdit, resend }
}
