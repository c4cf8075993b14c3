/*
 * Puts into words why someone can't text: from one line, in one thread, or at all for want of a
 * line that can. The functions only read what they are given and return text for the screens. For
 * a line or a thread, null means there is nothing to explain. threadBlock takes an explanation of
 * the kind textingGate returns and lets a refusal go before it.
 */
import { isNamedSender, isTollFreeE164 } from '#shared/clients/phone.ts'
// What keeps a line, or the whole practice, from texting right now.
import type { KnownLine } from '#shared/lines/lines.ts'
import { isCampaignUnderReview, TOLL_FREE_TEXTING_HINT } from '#shared/lines/textingRegistration.ts'
import type { ConversationRecord } from '#shared/messages/messages.ts'

const STILL_ARRIVE = 'Texts people send you still arrive in Messages.'

interface Explained {
  title: string
  text: string
}

type GatedLine = Pick<KnownLine, 'sms_enabled' | 'telnyx_number' | 'campaign_status' | 'gone'>

/** Why a line can't text; null when it can, or when it isn't known. */
export function textingGate(line: GatedLine | undefined, name: string): Explained | null {
  // Comes before the sms_enabled check, so a line that is gone is explained even if its record
  // still says it can text.
  if (line?.gone) {
    const text = `It was removed, moved to another provider, or is no longer shared with you. To reach ${name}, start a new text from another line.`
    return { title: 'You can’t text from this line any more', text }
  }
  if (!line || line.sms_enabled) return null
  const title = 'Texting isn’t on yet'
  const otherWay = `To reach ${name} another way, send a secure chat by email.`
  // The number is checked before the campaign, so a toll-free line gets its own hint even while a
  // review is under way.
  if (isTollFreeE164(line.telnyx_number)) return { title, text: `${TOLL_FREE_TEXTING_HINT} ${otherWay}` }
  if (isCampaignUnderReview(line.campaign_status))
    return { title, text: `The phone carriers are reviewing your practice. Calls work now. ${otherWay}` }
  return { title, text: 'Texting starts once this number is registered with the phone carriers. Calls work now.' }
}

/** Earlier versions kept all senders without a number together, under the name of the first. */
export function mixedSenders({ contact_phone, contact_phone_norm }: ConversationRecord): Explained | null {
  // Only a sender that goes by a name can be mixed, and only while the two fields differ. Where
  // they are equal, the conversation belongs to that sender alone.
  if (!isNamedSender(contact_phone) || contact_phone_norm === contact_phone) return null
  const text = 'Their new texts come in conversations of their own. Answer them there.'
  return { title: 'These texts may come from several senders', text }
}

/**
 * A refusal has only a text, while a gate has a title too, so check `kind` before reading the
 * title.
 */
export type ThreadBlock = { kind: 'refusal'; text: string } | ({ kind: 'gate' } & Explained)

export function threadBlock({ refusal, gate }: { refusal: string | null; gate: Explained | null }): ThreadBlock | null {
  // An empty refusal counts as none. When both are there, the gate is left out.
  return refusal ? { kind: 'refusal', text: refusal } : gate && { kind: 'gate', ...gate }
}

/**
 * `causes` holds one or two entries, and no key comes twice.
 */
export interface NewTextBlock {
  title: string
  lead: string
  causes: ({ key: 'no line' | 'registration' | 'limit' } & Explained)[]
}

/** For someone without a line that can text. */
export function newTextBlocked(state: {
  /** The person is on no line at all. */
  noLine: boolean
  /**
   * `resumesAt` goes into the sentence as it stands, so it must already be worded for people.
   */
  limit: { resumesAt: string } | null
}): NewTextBlock {
  const causes: NewTextBlock['causes'] = []
  if (state.noLine) {
    const text = 'Texts go out from a line. Owners and admins add lines, and people to them, in Lines.'
    causes.push({ key: 'no line', title: 'You’re not on a line yet', text })
  } else {
    const text = 'Phone carriers have to approve your practice before any line can text. Calls work now.'
    causes.push({ key: 'registration', title: 'Texting isn’t registered yet', text })
  }
  if (state.limit) {
    const text = `Texts start again at ${state.limit.resumesAt}.`
    causes.push({ key: 'limit', title: 'Today’s texting limit is reached', text })
  }
  // The first two causes exclude each other and one of them is always there, so the limit can only
  // make it two. A further cause would need a new wording here.
  const lead = causes.length > 1 ? `Two things are in the way. ${STILL_ARRIVE}` : STILL_ARRIVE
  return { title: 'You can’t send texts right now', lead, causes }
}
