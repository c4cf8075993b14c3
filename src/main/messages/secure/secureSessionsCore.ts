import { randomBytes } from 'node:crypto'

import type { FollowUpsOf } from '#main/calls/waiting/followUpsCore.ts'
import { importPublicKey, sealMessage } from '#main/core/crypto/lineSealedBox.ts'
import { warnOf } from '#main/core/logEvent.ts'
import { dataOf, saysWhetherOk, type ServiceAnswer } from '#main/core/signedInRequest.ts'
import type { SecureChatAnswer, SecureChatSession, SecureChatStatus } from '#shared/messages/secureChat.ts'
import { endOf, isCourtesy, isQuestion, waitsSince } from '#shared/messages/waiting.ts'
import { DAY_MS, HOUR_MS, MINUTE_MS } from '#shared/time/day.ts'
import { errorCodeIn, listOf, recordOf, textOf, textOrNull } from '#shared/values/read.ts'

import { requirePractice, type Practice, type SecureChatContext } from './secureChatContext.ts'
import { SESSION_KEY_BYTES } from './secureChatCrypto.ts'
import {
  maskPhone,
  saysOk,
  sessionFromApi,
  sessionPath,
  SESSIONS_PATH,
  type ListedSession,
} from './secureChatRecords.ts'
import type { MessageRow } from './secureChatStore.ts'
import type { SecureDelivery } from './secureDeliveryCore.ts'
import type { SecureHistory } from './secureHistoryCore.ts'
import type { SessionKeys } from './sessionKeysCore.ts'

const SESSION_LIFETIME_MS = 4 * HOUR_MS
/** A push may have been missed in any of the latest chats, so each start reads them again. */
const CATCH_UP_MS = 7 * DAY_MS
const CATCH_UP_PAUSE_MS = MINUTE_MS

export interface SecureSessionsDeps extends SecureChatContext {
  /** Null unless the line's key pair is in memory. */
  linePublicKey: (lineId: string) => Buffer | null
  lineIds: () => string[]
  /** The number behind the service's hash, if a visit was booked with it. */
  bookedPhoneOf: (hash: string) => string | undefined
  followUps: () => Promise<FollowUpsOf>
  secureChatStarted: (phone: string, at: number) => void
}

export function createSecureSessions(
  deps: SecureSessionsDeps,
  { keys, history, delivery }: { keys: SessionKeys; history: SecureHistory; delivery: SecureDelivery },
) {
  const { request, store, now, info, warn } = deps
  /** By session, the listed state up to which its history is known to be complete. */
  const syncedUpTo = new Map<string, string>()
  /** What the client reads isn't listed as activity, so the history is read once more when the chat has ended. */
  const stateOf = ({ status, last_activity_at }: Pick<ListedSession, 'status' | 'last_activity_at'>) =>
    `${status === 'closed' ? 'ended ' : ''}${last_activity_at}`
  /** By line, when all its chats were last known to be complete. */
  const caughtUpAt = new Map<string, number>()

  async function publicKeyOf(lineId: string): Promise<Buffer> {
    const held = deps.linePublicKey(lineId)
    if (held) return held
    const answer = await request('/users/me/line-keys')
    const listed = listOf(recordOf(dataOf(answer)).keys).map(recordOf)
    const ids = listed.map((key) => textOf(key.line_id))
    info('secure_chat_key_lookup', {
      requested_line_id: lineId,
      available_line_ids: ids,
      keys_count: listed.length,
      status: answer.status,
    })
    const publicKey = textOrNull(listed.find((key) => key.line_id === lineId)?.public_key_b64)
    if (!publicKey) throw new Error(`Line key not found for ${lineId}. Available: [${ids.join(', ')}]`)
    return importPublicKey(publicKey)
  }

  /** The line was removed, moved away or left. What clients wrote there stays readable, as their texts do. */
  const endedWithLine = (lineId: string): ListedSession[] =>
    store.sessionsOfLine(lineId).map(({ session_id, line_id, created_at, last_activity_at, expires_at }) => {
      syncedUpTo.set(session_id, stateOf({ status: 'closed', last_activity_at }))
      const times = { created_at, last_activity_at, expires_at }
      return { session_id, line_id, patient_phone_hash: '', practice_display_name: '', status: 'closed', ...times }
    })

  async function fetchSessions(lineId: string): Promise<ListedSession[]> {
    const answer = await request(`${SESSIONS_PATH}?line_id=${encodeURIComponent(lineId)}`, { usable: saysOk })
    if (errorCodeIn(answer.data) === 'NOT_MEMBER') return endedWithLine(lineId)
    if (answer.outcome !== 'done') throw new Error(`secure_chat_list_failed:${answer.status}`)
    return listOf(recordOf(answer.data).sessions).flatMap((row) => sessionFromApi(row, lineId) ?? [])
  }

  /** A chat whose creation response was lost has no link to send, yet it would be listed as "Invite sent". */
  async function closeOrphan(lineId: string, sealed: string): Promise<void> {
    for (const { session_id, status } of await fetchSessions(lineId)) {
      if (status !== 'pending' || store.session(session_id)?.patient_phone_display.match(/\d/)) continue
      if ((await keys.fetchSealedKey(session_id)).sealed === sealed) await closeSession(session_id)
    }
  }

  async function createSession(line_id: string, patient_phone: string, patient_email?: string) {
    const practice = await requirePractice(deps)
    const raw = randomBytes(SESSION_KEY_BYTES)
    const sealed = sealMessage(raw.toString('base64'), await publicKeyOf(line_id)).ciphertext_b64
    const body = { line_id, patient_phone, ...(patient_email && { patient_email }), sealed_session_key: sealed }
    const answer = await request(SESSIONS_PATH, { method: 'POST', body, usable: saysWhetherOk })
    practice.assertCurrent()
    const created = recordOf(dataOf(answer))
    const [session_id, base] = [textOrNull(created.session_id), textOrNull(created.invite_url_base)]
    if (!saysOk(created) || !session_id || !base) {
      if (answer.outcome === 'unknown')
        await closeOrphan(line_id, sealed).catch(warnOf(warn, 'secure_chat_orphan_left'))
      throw new Error('Failed to create session')
    }

    const at = now()
    const invite_url = `${base}#k=${raw.toString('base64url')}`
    const times = { created_at: at, last_activity_at: at, expires_at: at + SESSION_LIFETIME_MS }
    const client = {
      patient_phone_display: maskPhone(patient_phone),
      patient_phone_enc: await practice.encrypt(patient_phone),
    }
    await keys.keep(practice, { session_id, line_id, ...client, status: 'pending', ...times }, raw)
    deps.secureChatStarted(patient_phone, at)
    info('secure_chat_session_created', { session_id, line_id })
    return { session_id, invite_url }
  }

  /** After a lost response, the chat's listed status may still prove that the request was carried out. */
  async function answerOf(
    answer: ServiceAnswer,
    sessionId: string,
    proof: SecureChatStatus,
  ): Promise<SecureChatAnswer> {
    if (answer.outcome !== 'unknown') return { ok: saysOk(dataOf(answer)) }
    const lineId = store.session(sessionId)?.line_id
    const listed = lineId ? await fetchSessions(lineId).catch(() => []) : []
    const proven = listed.some(({ session_id, status }) => session_id === sessionId && status === proof)
    return proven ? { ok: true } : { ok: false, unknown: true }
  }

  /** The server delivers the link, by text or by e-mail. */
  async function sendInviteSms(inviteUrl: string): Promise<SecureChatAnswer> {
    await requirePractice(deps)
    const sessionId = /\/s\/([^#]+)/.exec(inviteUrl)?.[1]
    if (!sessionId) throw new Error('Invalid invite URL')
    const call = { method: 'POST', body: { invite_url: inviteUrl }, usable: saysWhetherOk }
    const answer = await request(sessionPath(sessionId, '/invite'), call)
    return answerOf(answer, sessionId, 'active')
  }

  function handleSessionClosed(sessionId: string): void {
    store.closeSession(sessionId)
    keys.forget(sessionId)
  }

  /** Whoever ends a single chat knows what its client hasn't read. */
  async function closeSession(sessionId: string, knowsMissed = true): Promise<SecureChatAnswer> {
    const practice = await requirePractice(deps)
    const answer = await request(sessionPath(sessionId, '/close'), { method: 'POST', usable: saysWhetherOk })
    const closed = await answerOf(answer, sessionId, 'closed')
    if (closed.ok && practice.isCurrent()) {
      handleSessionClosed(sessionId)
      if (knowsMissed) store.settleMissed(sessionId, now(), true)
    }
    return closed
  }

  /** For a line that is given up, so it also reads what nobody can fetch later. Rejects when the service can't be reached. */
  async function closeSessionsOf(lineId: string): Promise<void> {
    const { isCurrent } = await requirePractice(deps)
    for (const { session_id, status } of await fetchSessions(lineId))
      if (status !== 'closed' && (await closeSession(session_id, false)).unknown)
        throw new Error('secure_chat_not_closed')
    if (!(await syncThoseBehind(await fetchSessions(lineId), isCurrent))) throw new Error('secure_chat_not_read')
    await listSessions(lineId)
  }

  /** What happened in older chats waits for nobody any more. */
  const waitingSince = (lineId: string) => waitsSince('unreached', now(), store.knownSince(lineId) || now())

  /** A chat that ended while this computer was off may hold an unread message. Older ones are read when they are opened. */
  function mayBeBehind(session: ListedSession): boolean {
    const { session_id, line_id, status, last_activity_at } = session
    if (syncedUpTo.get(session_id) === stateOf(session)) return false
    if (status !== 'closed' || last_activity_at > now() - CATCH_UP_MS) return true
    return last_activity_at > (store.session(session_id)?.last_activity_at ?? waitingSince(line_id))
  }

  /**
   * Pushes are missed while the computer sleeps or is offline; the screens hear of whatever this stores. False when the
   * service couldn't be reached.
   */
  async function syncThoseBehind(sessions: ListedSession[], isCurrent: () => boolean): Promise<boolean> {
    let isReached = true
    const newestFirst = sessions.toSorted((a, b) => b.last_activity_at - a.last_activity_at)
    for (const session of newestFirst) {
      if (!isCurrent()) return true
      if (!mayBeBehind(session)) continue
      const gap = await history.sync(session.session_id)
      if (gap === 'unreachable') isReached = false
      if (gap || !isCurrent()) continue
      syncedUpTo.set(session.session_id, stateOf(session))
      store.setLastActivity(session.session_id, session.last_activity_at)
    }
    return isReached
  }

  /** The service tells whose a chat was only until its line is given up. */
  async function keepPhone(practice: Practice, sessionId: string, phone: string): Promise<void> {
    const sealed = await practice.encrypt(phone)
    if (practice.isCurrent()) store.keepPhone(sessionId, sealed)
  }

  const warnOfCatchUp = warnOf(warn, 'secure_chat_catch_up_failed')

  async function listSessions(lineId: string): Promise<SecureChatSession[]> {
    const practice = await requirePractice(deps)
    const sessions = await fetchSessions(lineId)
    practice.assertCurrent()
    // This computer may have been off when they ended.
    for (const { session_id, status } of sessions)
      if (status === 'closed' && (store.session(session_id)?.status ?? 'closed') !== 'closed')
        handleSessionClosed(session_id)
    syncThoseBehind(sessions, practice.isCurrent).catch(warnOfCatchUp)
    const phones = store.phonesByHash(sessions.map((session) => session.patient_phone_hash))
    async function phoneOf({ session_id, patient_phone_hash }: ListedSession): Promise<string | null> {
      const stored = store.session(session_id)?.patient_phone_enc
      // A client who was booked, but never texted, is known by the visit only.
      const phone = phones.get(patient_phone_hash) ?? deps.bookedPhoneOf(patient_phone_hash)
      if (phone && stored === null) await keepPhone(practice, session_id, phone).catch(warnOfCatchUp)
      return phone ?? (stored ? practice.readText(stored) : null)
    }
    const missedSince = waitingSince(lineId)
    const openedHere = deps.openedHere(sessions.map(({ session_id }) => session_id))
    /** The newer invite tells whether the client came. Of a line that was given up, nobody knows whose the others were. */
    const isInvitedAgain = ({ patient_phone_hash: client, created_at }: ListedSession) =>
      client !== '' && sessions.some((other) => other.patient_phone_hash === client && other.created_at > created_at)
    const since = await deps.followUps()
    const talkedAt = (phone: string | null, from: number): number =>
      (phone && since(phone, from).calls.find((call) => endOf('read', lineId, [call]))?.at) || 0
    const saysMore = async ({ body_enc }: MessageRow) => !isCourtesy((await practice.readText(body_enc)) ?? '')
    /** What the client wrote last, if somebody has read it, and it isn't only thanks. */
    async function unansweredIn(sessionId: string) {
      const messages = store.unanswered(sessionId)
      const [newest, oldest] = [messages[0], messages.at(-1)]
      if (!newest || !oldest) return undefined
      const [before] = store.messagesBefore(sessionId, oldest.timestamp, oldest.message_id, 1)
      const wasAsked = before?.direction === 'provider' && isQuestion((await practice.readText(before.body_enc)) ?? '')
      return wasAsked || (await Promise.all(messages.map(saysMore))).includes(true) ? newest : undefined
    }
    return Promise.all(
      sessions.map(async (session): Promise<SecureChatSession> => {
        const { session_id, last_activity_at } = session
        const hasEnded = session.status === 'closed'
        const patient_phone = await phoneOf(session)
        const talked = talkedAt(patient_phone, session.created_at)
        const missed = store.missedByClient(session_id)
        const unread = hasEnded && missed && (await saysMore(missed)) ? missed : undefined
        const open = (await unansweredIn(session_id)) ?? unread
        return {
          ...session,
          patient_phone,
          patient_phone_display: patient_phone
            ? maskPhone(patient_phone)
            : (store.session(session_id)?.patient_phone_display ?? '***'),
          unread_count: store.unreadCount(session_id),
          missed_by_client:
            hasEnded &&
            last_activity_at > missedSince &&
            !openedHere.has(session_id) &&
            (missed !== undefined || (store.isUnused(session_id) && !isInvitedAgain(session))),
          last_unsent: missed !== undefined && !hasEnded && delivery.isStuck(missed),
          unanswered:
            open && open.timestamp > talked
              ? {
                  id: open.message_id,
                  at: open.timestamp,
                  readAt: open.read_at ?? last_activity_at,
                  answerUnread: open === unread,
                }
              : null,
        }
      }),
    )
  }

  /** Runs after every read of the line's feed, so it pauses once the line is complete. */
  async function catchUpLine(lineId: string): Promise<boolean> {
    const practice = await deps.practice()
    if (!practice || now() - (caughtUpAt.get(lineId) ?? -Infinity) < CATCH_UP_PAUSE_MS) return true
    caughtUpAt.set(lineId, now())
    const sessions = await fetchSessions(lineId)
    const isReached = await syncThoseBehind(sessions, practice.isCurrent)
    // Typically a chat's key is missing because the password hasn't been typed yet: the unlock tries again.
    if (practice.isCurrent() && sessions.some(mayBeBehind)) caughtUpAt.delete(lineId)
    return isReached
  }

  /** False when the service couldn't be reached for a line or chat. */
  async function catchUp(): Promise<boolean> {
    caughtUpAt.clear()
    const lines = await Promise.all(deps.lineIds().map((lineId) => catchUpLine(lineId).catch(warnOfCatchUp)))
    return lines.every((isReached) => isReached === true)
  }

  return {
    createSession,
    sendInviteSms,
    listSessions,
    closeSession,
    closeSessionsOf,
    handleSessionClosed,
    catchUp,
    catchUpLine,
    /** Messages that the service may not have, in chats that are still open. */
    countUnsent: () => store.countUnsent(now() - SESSION_LIFETIME_MS),
    /** Clients' photos that are kept here. The service drops its own copies after a while. */
    countPhotos: () => store.countReceivedImages(),
    clear: () => {
      syncedUpTo.clear()
      caughtUpAt.clear()
    },
  }
}
