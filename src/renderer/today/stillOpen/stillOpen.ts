import { isAiCallRow, nobodyAnswered, reachesCaller, remoteNumber } from '#renderer/calls/model/callItems.ts'
import type { CallHistoryRow, VoicemailRecord } from '#shared/callHistory.ts'
import type { ReadText } from '#shared/messages.ts'
import { digitsOf, isNamedSender, phoneKey } from '#shared/phone.ts'

/** What a client wanted, and somebody here has begun to deal with. */
export interface OpenItem {
  id: string
  phone: string
  lineId: string
  at: number
  kind: 'text' | 'voicemail' | 'missed'
  /** Of a text: its words. */
  text?: string
  conversationId?: string
  callId?: string
  /** A missed caller didn't pick up when they were called back. */
  calledBack?: boolean
}

interface Sources {
  texts: readonly ReadText[]
  voicemails: readonly VoicemailRecord[]
  calls: readonly CallHistoryRow[]
}

/** Sign-in codes and offers come from short numbers and from names, which nobody can answer. */
const takesAnswers = (sender: string) =>
  sender.includes('@') || (!isNamedSender(sender) && digitsOf(sender).length >= 7)

/** Texts that were read, voicemails that were heard, and missed calls that were looked at or called back. */
export function begunItems({ texts, voicemails, calls }: Sources): OpenItem[] {
  const marked = new Set(calls.flatMap(({ id, done_at }) => (done_at === null ? [] : id)))
  const calledBackAt = new Map<string, number>()
  for (const call of calls.filter((one) => one.direction === 'outbound' && reachesCaller(one))) {
    const key = phoneKey(remoteNumber(call))
    calledBackAt.set(key, Math.max(calledBackAt.get(key) ?? 0, call.created_at))
  }
  const withVoicemail = new Set(voicemails.map(({ call_id }) => call_id))
  const missed = calls
    .filter((call) => call.direction === 'inbound' && nobodyAnswered(call) && !isAiCallRow(call))
    .filter(({ id, screening }) => !marked.has(id) && !withVoicemail.has(id) && screening?.action !== 'end')
    .map((call) => ({ ...call, calledBack: (calledBackAt.get(phoneKey(call.from_number)) ?? 0) > call.created_at }))
  return [
    ...texts
      .filter(({ contact_phone }) => takesAnswers(contact_phone))
      .map(({ id, contact_phone, line_id, created_at, body, conversation_id }) => ({
        id,
        phone: contact_phone,
        lineId: line_id,
        at: created_at,
        kind: 'text' as const,
        text: body,
        conversationId: conversation_id,
      })),
    ...voicemails
      .filter(({ listened_at, call_id }) => listened_at !== null && !marked.has(call_id))
      .map(({ id, call_id, from_number, line_id, created_at }) => ({
        id,
        phone: from_number,
        lineId: line_id,
        at: created_at,
        kind: 'voicemail' as const,
        callId: call_id,
      })),
    ...missed
      .filter(({ seen_at, calledBack }) => seen_at !== null || calledBack)
      .map(({ id, from_number, line_id, created_at, calledBack }) => ({
        id,
        phone: from_number,
        lineId: line_id,
        at: created_at,
        kind: 'missed' as const,
        callId: id,
        calledBack,
      })),
  ]
}

const CLOSING_WORDS = [
  'ok(ay)?|kk?|yes|yep|yup|sure|great|good|perfect|cool|awesome|wonderful|got it|sounds good|will do',
  "thanks|thank you|thx|ty|(so|very) much|for (all )?your help|(i )?appreciate it|you're (a lifesaver|the best)",
  String.raw`see you( (then|there|soon|later|today|tomorrow|on|at|\w+day|\d[\d:]*( ?[ap]m)?))*`,
]
const CLOSING = new RegExp(
  String.raw`\b(${CLOSING_WORDS.join('|')})\b|👍|👌|🙏|❤|🙂|😊|🎉|\p{Emoji_Modifier}|\uFE0F|[\s.,!]`,
  'gu',
)
const THANKS_WITH_NAME = /([Tt]hanks|[Tt]hank you)(?: so much)?,? \p{Lu}\p{Ll}+/gu
/** As phones write a reaction to a text. */
const REACTION = /^(liked|loved|laughed at|emphasized|reacted .{1,12} to) “/i

/** "Thanks, see you then!" ends a conversation. A question never does. */
export function endsConversation(text: string): boolean {
  if (REACTION.test(text.trim())) return true
  const words = text.replaceAll('’', "'").replace(THANKS_WITH_NAME, '$1').toLowerCase()
  return words.trim() !== '' && words.replace(CLOSING, '') === ''
}

/** The newest of each client whom nobody has written to or talked with since, newest first. */
export function stillOpen(items: readonly OpenItem[], reachedAt: (item: OpenItem) => number): OpenItem[] {
  const newest = new Map<string, OpenItem>()
  for (const item of items.toSorted((one, other) => other.at - one.at)) {
    const { phone, at, text } = item
    const key = phoneKey(phone) || phone
    const waits = reachedAt(item) <= at && !(text !== undefined && endsConversation(text))
    if (waits && !newest.has(key)) newest.set(key, item)
  }
  return [...newest.values()]
}
