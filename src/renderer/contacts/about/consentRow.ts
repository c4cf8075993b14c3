/*
 * Puts a number's texting consent into words and picks the line from which to ask for it. The
 * state itself is worked out by `textingConsentState`; here each state becomes a title, perhaps a
 * detail, and flags for what the team may do next. Both functions only compute from what they are
 * given and send or save nothing.
 */
import type { PersonRecord } from '#shared/clients/contacts.ts'
import { samePhone } from '#shared/clients/phone.ts'
import type { LineRecord } from '#shared/lines/lines.ts'
import { textingConsentState, type TextingConsentRecord } from '#shared/lines/textingConsent.ts'
import type { ConversationRecord } from '#shared/messages/messages.ts'
import { formatDate } from '#shared/time/day.ts'

/**
 * Typed by the record's `source`, so a new source doesn't compile until it has words here. They
 * follow “From” in the row's detail.
 */
const SOURCE_WORDS: Record<TextingConsentRecord['source'], string> = {
  opt_in_page: 'the texting sign-up page',
  consent_form: 'a consent form',
  yes_reply: 'a YES reply to the consent text',
  verbal: 'in person or by phone',
}

/**
 * UNKNOWN is kept apart from FAILED: the text may have gone out, so trying again blindly could
 * send it twice.
 */
export const ASK_FAILURES = {
  OPTED_OUT: 'This number replied STOP. Ask in person instead.',
  CONSENT_RECORDED: 'This number has already agreed to texts.',
  ASKED_RECENTLY: 'This number was asked in the last 24 hours.',
  CHANNEL_PREF: 'This contact asked not to get texts.',
  LINE_CANT_TEXT: 'Your line can’t send texts right now.',
  RATE_LIMITED: 'Too many consent requests today. Try again tomorrow.',
  NOT_ALLOWED: 'You can’t ask from this line.',
  OFFLINE: 'You’re offline. Try again when you’re connected.',
  FAILED: 'The text didn’t go. Try again later.',
  UNKNOWN: 'Kivo can’t tell whether the text went out. Look in Messages before you ask again.',
}

/**
 * A flag left out means no. The rows for consent that is in order set neither `canRecord` nor
 * `canAsk`.
 */
export interface ConsentRow {
  title: string
  detail?: string
  /** The consent came with a text of the client's. */
  hasReply?: boolean
  canRecord?: boolean
  canAsk?: boolean
}

/**
 * A date with a time but no offset, such as 2026-03-04T12:00, is parsed as local time.
 */
const dayOfRecord = ({ date }: TextingConsentRecord) => formatDate(Date.parse(date), 'date')

export function consentRow(
  contact: PersonRecord,
  number: string,
  textedFirst: boolean,
  memberName: (id: string | undefined) => string | null,
): ConsentRow {
  const state = textingConsentState(contact, number, textedFirst)
  // There is no default on purpose of the return type: a state without a case would let the
  // function end without a row, which strict type checks refuse.
  switch (state.kind) {
    case 'attested': {
      const { attested_by_sub, script_version } = state.record
      return {
        title: `Got consent (in person or by phone) on ${dayOfRecord(state.record)}`,
        detail: `${memberName(attested_by_sub) ?? 'A team member'} read script ${script_version}`,
      }
    }
    // `hasReply` takes both a YES reply as the source and a reference to it; a YES without a
    // reference gets the same title and detail, but no reply.
    case 'recorded': {
      const { source, source_ref, wording_version } = state.record
      return {
        title: `Got consent on ${dayOfRecord(state.record)}`,
        detail: `From ${SOURCE_WORDS[source]} · wording ${wording_version}`,
        hasReply: source === 'yes_reply' && !!source_ref,
      }
    }
    case 'older_wording':
      return { title: 'This consent is from before payment texts were included.', canRecord: true, canAsk: true }
    // Unlike the states next to it, this one offers asking but not recording.
    case 'texted_first':
      return { title: 'Texted you first: that covers the conversation, not payment texts', canAsk: true }
    case 'none':
      return { title: 'No texting consent recorded', canRecord: true, canAsk: true }
  }
}

/** The texting line on which the number last texted with the practice, else the first texting line. */
export function askLineFor(
  number: string,
  conversations: readonly ConversationRecord[],
  lines: readonly LineRecord[],
): string | null {
  const texting = lines.filter(({ sms_enabled }) => sms_enabled).map(({ id }) => id)
  // `filter` makes a new array, so sorting leaves the caller's conversations as they were. With
  // texting lines B and C, last used at 10 and 20, the answer is C, even if a line that can't text
  // was used at 30. Without a matching conversation it is B, and without a texting line null.
  const [latest] = conversations
    .filter(({ line_id, contact_phone }) => texting.includes(line_id) && samePhone(contact_phone, number))
    .sort((one, other) => (other.last_message_at ?? 0) - (one.last_message_at ?? 0))
  return latest?.line_id ?? texting[0] ?? null
}
