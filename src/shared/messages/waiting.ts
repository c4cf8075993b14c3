// Who still waits for the practice, and until when. "Need you", "Still open", the counts and the notices go by this table.
import type { CallHistoryRow, FollowUp } from '#shared/calls/callHistory.ts'
import { kindOf } from '#shared/calls/callKind.ts'
import { DAY_MS } from '#shared/time/day.ts'

interface Rule {
  /** Strongest first. Nothing else ends the wait. */
  endedBy: readonly FollowUp[]
  /** After so many days nobody is expected to deal with it any more. */
  days: number
  /** On another line, a talk may have been about a bill. */
  needsSameLine?: boolean
  /** A call ends it even if several contacts have the number, and any of them may have been on the phone. */
  endedOnSharedPhone?: boolean
}

/** Longer than anybody is on holiday. */
export const WAITING_DAYS = 35

const RULES = {
  /** May be in a crisis. Longer than others, but not for ever: old ones must not bury the one of tonight. */
  crisis: { endedBy: ['done'], days: 90 },
  /** Wants to be called back. */
  callback: { endedBy: ['done', 'talk'], days: WAITING_DAYS },
  /** Replied "Cancel", and may have meant a visit. */
  cancel: { endedBy: ['done', 'talk'], days: 14 },
  /** Didn't get what the practice wrote, or wrote something that can't be read here yet. */
  unreached: { endedBy: ['done'], days: WAITING_DAYS },
  /** Left a voicemail. */
  voicemail: { endedBy: ['done', 'talk', 'reply', 'opened'], days: WAITING_DAYS, needsSameLine: true },
  /** Wrote a text or in a secure chat that nobody has read. */
  unread: { endedBy: ['done', 'reply', 'opened'], days: Infinity },
  /** The same once somebody has read it, who then decides what to do about it. */
  read: { endedBy: ['done', 'talk', 'reply'], days: Infinity, needsSameLine: true },
  /** Rang in vain. */
  missed: {
    endedBy: ['done', 'talk', 'shortCall', 'reply', 'unanswered'],
    days: WAITING_DAYS,
    endedOnSharedPhone: true,
  },
} satisfies Record<string, Rule>

export type Wish = keyof typeof RULES

/** Whoever was only read, heard or called back in vain is "Still open". */
export const isStillOpen = (ended: FollowUp | null): boolean => ended === 'opened' || ended === 'unanswered'

/** So long after they were read, heard or called back in vain. */
export const STILL_OPEN_MS = 14 * DAY_MS

/** What a new computer finds that is older than this counts as dealt with, but no crisis. */
export const FOUND_MS = 14 * DAY_MS

/** A shorter call may have reached a mailbox. */
const TALK_S = 120
/**
 * Of a call that was forwarded to a mobile: its mailbox may have picked up, and takes a message of some minutes. The AI
 * receptionist's own minutes count too, before it puts a client through.
 */
const FORWARDED_TALK_S = 300

/** A call that followed. */
export interface CallSince {
  was: FollowUp
  lineId: string
  /** Several contacts have the number. */
  onSharedPhone: boolean
}

const THANKS =
  /(?:thanks?(?: you)?|thx|ty)(?: so much| very much| a lot| again)?(?: for (?:letting me know|the (?:\w+ )?(?:reply|response|reminder|update|info)))?/
/** "Thanks Ana", but not "Thanks, cancel". */
const NAME_AT_END =
  /,? (?!(?:and|anyway|but|bye|call|cancel|goodbye|help|no|not|reschedule|still)\b)\p{L}+(?=(?:[.,!\s👍🙏👌😊🙂❤]|\uFE0F|\p{EMod})*$)/u
const COURTESIES = [
  new RegExp(`${THANKS.source}(?:${NAME_AT_END.source})?`, 'u'),
  /ok(?:ay)?|great|perfect|awesome|wonderful|excellent|cool|yay|sounds (?:good|great)|got it|will do|no worries/,
  /(?:i )?appreciate it|you too|have a (?:good|great|nice) (?:day|evening|night|weekend|one)/,
  /see (?:you|u)(?: (?:then|soon|tomorrow|(?:mon|tues|wednes|thurs|fri|satur|sun)day))?|(?:yes,? )?i(?:['’]ll| will) be there/,
  /confirm(?:ed)?|stop|(?:liked|loved) “[^”]*”/,
  /[👍🙏👌😊🙂❤]\uFE0F?\p{EMod}?/u,
]
const COURTESY = new RegExp(`^(?:(?:${COURTESIES.map(({ source }) => source).join('|')})[\\s.,!]*)+$`, 'iu')

/** Whether a text only ends an exchange. Whoever read it has nothing to answer. */
export const isCourtesy = (body: string): boolean => COURTESY.test(body.trim())

const ARRIVAL =
  /^(?:(?:hi|hey)(?: \p{L}+)?[,!] )?(?:sorry,? )?(?:i['’]m )?(?:running (?:\w+ ){0,3}late|on my way|here)(?:[.,!]* (?:so )?sorry)?[.!]*$/iu

/** Whether a text only says that the client is late or there. In a secure chat, "I'm here" waits for an answer. */
export const isArrival = (body: string): boolean => ARRIVAL.test(body.trim())

/** Whether "Perfect" after it may agree to something, such as a time that nobody has booked yet. */
export const isQuestion = (body: string): boolean => /\?(?:\s|$)/.test(body)

/** The strongest of these that ends the wait; null while the client still waits. They had turned to that line. */
export function endOf(
  wish: Wish,
  lineId: string,
  calls: readonly CallSince[],
  marks: readonly FollowUp[] = [],
): FollowUp | null {
  const { endedBy, needsSameLine = false, endedOnSharedPhone = false }: Rule = RULES[wish]
  const ends = (call: CallSince) =>
    (endedOnSharedPhone || !call.onSharedPhone) && (!needsSameLine || call.lineId === lineId)
  return endedBy.find((one) => marks.includes(one) || calls.some((call) => call.was === one && ends(call))) ?? null
}

/**
 * The time since which something like it still waits. `knownSince` is when this computer first read the line: nobody can
 * tell here what became of earlier things.
 */
export function waitsSince(wish: Wish, now: number, knownSince = 0): number {
  const oldest = now - RULES[wish].days * DAY_MS
  return wish === 'crisis' ? oldest : Math.max(oldest, knownSince - FOUND_MS)
}

/** What the caller waits for, until something ends it. Null for a call that leaves nothing to do. */
export function wishOf(
  call: Parameters<typeof kindOf>[0],
  hasVoicemail: boolean,
): 'crisis' | 'voicemail' | 'missed' | null {
  const kind = kindOf(call, hasVoicemail)
  return kind === 'crisis' || kind === 'voicemail' || kind === 'missed' ? kind : null
}

/** How long a caller usually rings and hears the greeting before they speak. */
export const GREETED_S = 45

/** Whether the mark "Done" is older than the voicemail. Then it was meant for the missed call, while the caller still spoke. */
export const wasDoneBefore = (
  { created_at, duration_s }: Pick<CallHistoryRow, 'created_at' | 'duration_s'>,
  doneAt: number,
): boolean => doneAt < created_at + (GREETED_S + (duration_s ?? 0)) * 1000

interface Followed extends Pick<CallHistoryRow, 'direction' | 'outcome' | 'duration_s' | 'ai_transfer'> {
  /** What the caller asked of the AI receptionist, who then took the call. */
  callback: unknown
}

/** What a call means for whatever the same client wanted before. Null if nobody here and the client were on it. */
export function followUpOf({ direction, outcome, duration_s, ai_transfer, callback }: Followed): FollowUp | null {
  const seconds = duration_s ?? 0
  const isAnswered = ai_transfer
    ? ai_transfer.status === 'answered'
    : (outcome === 'answered' && !callback) || (outcome === 'forwarded' && seconds > 0)
  // Without a name, the AI receptionist may have put the client through to a mailbox.
  const isPerson = !ai_transfer || ai_transfer.answered_by_name !== null
  const talk = outcome === 'forwarded' || ai_transfer ? FORWARDED_TALK_S : TALK_S
  if (isAnswered) return isPerson && seconds >= talk ? 'talk' : 'shortCall'
  if (direction !== 'outbound' || outcome === 'failed') return null
  return outcome === 'ringing' ? 'ringing' : 'unanswered'
}
