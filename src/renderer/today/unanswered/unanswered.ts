import { phoneKey } from '#shared/phone.ts'

/** What a client said, and somebody here read or heard. */
export interface HeardItem {
  id: string
  phone: string
  lineId: string
  at: number
  /** The words of a text. */
  text?: string
  conversationId?: string
  /** The call of a voicemail. */
  callId?: string
}

const CLOSING_WORDS = new Set(
  `ok okay k kk great perfect cool awesome wonderful thanks thank thx ty you so much very appreciate it got sounds good
   see then soon tomorrow yes yep yup sure will do bye for your help a the best lifesaver you're 👍 👌 🙏 ❤ 🙂 😊 🎉`.split(
    /\s+/,
  ),
)
/** As phones write a reaction to a text. */
const REACTION = /^(liked|loved|laughed at|emphasized|reacted .{1,12} to) “/i

/** "Thanks, see you then!" ends a conversation. A question never does. */
export function endsConversation(text: string): boolean {
  if (REACTION.test(text.trim())) return true
  const words =
    text
      .toLowerCase()
      .replaceAll('’', "'")
      .match(/[\p{L}\p{N}']+|\p{Extended_Pictographic}/gu) ?? []
  return words.length > 0 && !text.includes('?') && words.every((word) => CLOSING_WORDS.has(word))
}

/** The newest words of each client that wait for an answer, newest first. */
export function unansweredOf(items: readonly HeardItem[], reachedAt: (phone: string) => number): HeardItem[] {
  const newest = new Map<string, HeardItem>()
  for (const item of items.toSorted((one, other) => other.at - one.at)) {
    const { phone, at, text } = item
    const waits = reachedAt(phone) <= at && !(text !== undefined && endsConversation(text))
    if (waits && !newest.has(phoneKey(phone))) newest.set(phoneKey(phone), item)
  }
  return [...newest.values()]
}
