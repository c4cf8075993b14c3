import type { JourneyWaitingItem } from '#shared/automations/clientJourney.ts'
import type { CallHistoryRow } from '#shared/calls/callHistory.ts'
import type { UnreadText } from '#shared/messages/messages.ts'

/** In the order of their rank: a row that holds several kinds takes the first. */
export const PRIORITY = ['crisis', 'optout', 'callback', 'visitor', 'missed', 'journey', 'message', 'secure'] as const

export type NeedYouKind = (typeof PRIORITY)[number]
export type JourneyReason = JourneyWaitingItem['reason']

/** Everything that one client is waiting for. */
export interface NeedYouRow {
  key: string
  kind: NeedYouKind
  /** The number, line and time of the newest event. */
  phone: string
  lineId: string
  at: number
  /** When the oldest event came: how long the client has been waiting. */
  since: number
  /** Missed calls and unheard voicemails. */
  missedCount: number
  /** When the newest of them came. */
  missedAt?: number
  /** The calls that marking the row done marks. */
  doneCalls?: { callId: string; lineId: string; voicemailId?: string }[]
  crisis?: {
    callId: string
    lineId: string
    /** Where it came from, and when: since then the phone may have become another's. */
    phone: string
    at: number
    /** The client's crisis calls before this one. */
    earlier: { callId: string; lineId: string }[]
    screened?: true
    /** The number that the caller asked to be called at, if it isn't the one that they called from. */
    callBackTo: string | null
    /** Whom the caller reached, if anyone; null while the service hasn't said. */
    standing: string | null
  }
  voicemail?: { id: string; callId: string; durationS: number | null }
  /** Including those that can't be played here yet. */
  voicemailCount?: number
  /** The last call with the client since, which didn't end the wait. */
  followed?: CallHistoryRow['followed_by']
  calledBackBy?: string | undefined
  /** This computer lacks the key that tells who called. */
  shut?: true
  /** How many texts are unread, over all lines, with the newest and their conversation. */
  message?: {
    conversationId: string
    unread: number
    texts: readonly UnreadText[]
    all: { conversationId: string; until: number }[]
  }
  /** The newest reply "Cancel". */
  optOut?: {
    messageId: string
    conversationId: string
    appointmentId: string | null
    startsAt: number | null
    at: number
  }
  /** The newest request, with the ids of all from the same phone that give the same reason. */
  callback?: {
    id: string
    allIds: string[]
    callId: string | null
    at: number
    calledFrom: string | null
    bestTime: string | null
    department: string | null
    reason: string | null
    email: string | null
  }
  /** What someone left in the practice's website chat. */
  visitor?: { allIds: string[]; name: string | null; email: string | null; message: string | null }
  journey?: {
    id: string
    submissionId: string | null
    formId: string | null
    reason: JourneyReason
    since: number
    name: string | null
    formTitle: string | null
    email: string | null
  }
  /** Without unread messages, the practice's last one didn't reach the client. `phone` of the row is masked. */
  secure?: { sessionId: string; unread: number; unsent: boolean; phone: string | null; invitedAt: number }
}

/** Identifies a row's present state, so that ticking it can't hide what the same client does later. */
export const eventKey = ({ key, kind, at, callback, voicemail }: NeedYouRow): string =>
  [key, kind, at, callback?.id, voicemail?.id].join('|')

/** Whoever has such a row gets a call, in which everything else is said, too. */
const wantsCall = ({ kind }: NeedYouRow): boolean => kind === 'crisis' || kind === 'callback' || kind === 'missed'

export const needCounts = (rows: readonly NeedYouRow[]) => ({
  all: rows.length,
  calls: rows.filter(wantsCall).length,
})
