/*
 * Passes calls, voicemails, texts, web chats and bookings on to the people store as contact
 * events, without making the caller wait. They share one helper, which checks the scope and
 * catches failures. A texting consent goes another way: the reply must first yield a valid record,
 * or nothing is stored.
 */
import type { ContactEvents } from '#main/core/lateBound.ts'
import { warnOf, type LogEvent } from '#main/core/logEvent.ts'

import { yesReplyConsentRecord } from './consentRecords.ts'
import type { ContactEvent } from './contactStatus.ts'
import type { PeopleStore, WhoIsIt } from './peopleCore.ts'

export interface ContactEventsDeps {
  /** Only the practice build has contacts whose status follows events. */
  practiceScope: () => boolean
  people: Pick<PeopleStore, 'applyEvent' | 'applyConsent'>
  warn: LogEvent
}

const iso = (time: number | string) => new Date(time).toISOString()

export function createContactEvents({ practiceScope, people, warn }: ContactEventsDeps): ContactEvents {
  // `at` is a function so that the time is converted only after the checks below, and inside the
  // promise.
  function tell(kind: ContactEvent['kind'], who: WhoIsIt, at: () => string, source?: Record<string, unknown>): void {
    if (!practiceScope() || !(who.phone || who.email)) return
    // The async wrapper turns a synchronous throw, such as the RangeError of `toISOString` on an
    // invalid time, into a rejection, so it ends as a warning and never reaches the caller.
    void (async () => people.applyEvent(who, { kind, at: at() }, source))().catch((error: unknown) =>
      warn('contact_event_failed', { kind, error: String(error) }),
    )
  }

  return {
    call({ direction, outcome, talked, from, to, at, lineId }) {
      // The client is at the other end: the called number when outbound, the caller's when
      // inbound.
      const phone = direction === 'outbound' ? to : from
      const source = { kind: 'missed_call', line_id: lineId }
      // `talked` wins over `outcome`. An outbound call without a conversation tells nothing.
      if (talked) tell('call_connected', { phone }, () => iso(at), source)
      else if (direction === 'inbound' && outcome === 'missed') tell('missed_call', { phone }, () => iso(at), source)
    },
    voicemail: (phone, at, line_id) => tell('voicemail', { phone }, () => iso(at), { kind: 'voicemail', line_id }),
    textSent: (phone, at) => tell('text_sent', { phone }, () => iso(at)),
    secureChatStarted: (phone, at) => tell('secure_chat_started', { phone }, () => iso(at)),
    webchat: (who, at) => tell('webchat', who, () => at, { kind: 'webchat' }),
    booked: (phone, at) => tell('booked', { phone }, () => at),
    bookingCancelled: (phone, at) => tell('booking_cancelled', { phone }, () => at),
    textingConsent(phone, meta, envelopeId) {
      const record = practiceScope() ? yesReplyConsentRecord(phone, meta, envelopeId) : null
      if (!record) return
      people.applyConsent(record).catch(warnOf(warn, 'contact_consent_failed'))
    },
  }
}
