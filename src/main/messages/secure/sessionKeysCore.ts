import { createSecretKey, type KeyObject } from 'node:crypto'

import { dataOf } from '#main/core/signedInRequest.ts'
import type { OpenSealed } from '#main/lines/feed/openSealed.ts'
import { recordOf, textOrNull } from '#shared/values/read.ts'

import type { Practice, SecureChatContext } from './secureChatContext.ts'
import { decodeSealedSessionKey, saysOk, sessionPath } from './secureChatRecords.ts'
import type { SessionRow } from './secureChatStore.ts'

export interface SessionKeysDeps extends SecureChatContext {
  openSealedBytesForLine: OpenSealed['openSealedBytesForLine']
  /** Looks for a newer key than those that this computer has. */
  hasLineKey: (lineId: string) => Promise<boolean>
  /** Whether the person is known to have left the line, which the practice still has. */
  hasLeftLine: (lineId: string) => Promise<boolean>
}

export type SessionKeys = ReturnType<typeof createSessionKeys>

/** Each chat's key: from memory, else from the local copy, else from the server's copy, which is sealed to the line. */
export function createSessionKeys({ request, store, now, info, warn, ...deps }: SessionKeysDeps) {
  const cache = new Map<string, KeyObject>()
  /** Chats whose key the service was last asked for in vain, because it couldn't be reached. */
  const unreached = new Set<string>()

  /** Zeroes `raw`. */
  function remember(practice: Practice, sessionId: string, raw: Buffer): KeyObject {
    practice.assertCurrent()
    const key = createSecretKey(raw)
    raw.fill(0)
    cache.set(sessionId, key)
    return key
  }

  async function keep(practice: Practice, row: Omit<SessionRow, 'session_key_enc'>, raw: Buffer): Promise<KeyObject> {
    const session_key_enc = await practice.encrypt(raw.toString('base64'))
    const key = remember(practice, row.session_id, raw)
    store.saveSession({ ...row, session_key_enc })
    return key
  }

  async function localCopy(practice: Practice, sessionId: string): Promise<Buffer | null> {
    const stored = store.session(sessionId)?.session_key_enc
    return stored
      ? practice
          .decrypt(stored)
          .then(decodeSealedSessionKey)
          .catch(() => null)
      : null
  }

  async function fetchSealedKey(sessionId: string): Promise<{ lineId: string; sealed: string }> {
    const answer = await request(sessionPath(sessionId, '/key'))
    if (answer.outcome === 'notSent' || answer.outcome === 'unknown') unreached.add(sessionId)
    else unreached.delete(sessionId)
    const { line_id, sealed_session_key } = recordOf(dataOf(answer))
    const [lineId, sealed] = [textOrNull(line_id), textOrNull(sealed_session_key)]
    if (!saysOk(answer.data) || !lineId || !sealed) throw new Error(`fetch_${answer.status}`)
    return { lineId, sealed }
  }

  async function fromServerCopy(practice: Practice, session_id: string): Promise<KeyObject> {
    const { lineId, sealed } = await fetchSealedKey(session_id)
    const open = async () => decodeSealedSessionKey(deps.openSealedBytesForLine(lineId, { ciphertext_b64: sealed }))
    // A colleague's computer may have made the line's key only now.
    const raw = await open().catch(() => deps.hasLineKey(lineId).then(open))
    const times = { created_at: now(), last_activity_at: now(), expires_at: now() }
    const client = { patient_phone_display: '***', patient_phone_enc: null }
    const key = await keep(practice, { session_id, line_id: lineId, ...client, status: 'active', ...times }, raw)
    info('secure_chat_key_opened_from_sealed_copy', { session_id })
    return key
  }

  async function recoverSessionKey(practice: Practice, sessionId: string): Promise<KeyObject | null> {
    try {
      const cached = cache.get(sessionId)
      if (cached) return cached
      const raw = await localCopy(practice, sessionId)
      return raw ? remember(practice, sessionId, raw) : await fromServerCopy(practice, sessionId)
    } catch (error) {
      const reason = (error instanceof Error && error.message) || 'open_failed'
      warn('secure_chat_key_unavailable', { session_id: sessionId, reason })
      return null
    }
  }

  /** Whether the person has left the chat's line. Its key is then deleted; the service hands it out again if they return. */
  async function dropIfLeft(practice: Practice, sessionId: string): Promise<boolean> {
    const row = store.session(sessionId)
    if (!row || !(await deps.hasLeftLine(row.line_id))) return false
    practice.assertCurrent()
    cache.delete(sessionId)
    store.saveSession({ ...row, session_key_enc: null })
    return true
  }

  return {
    recoverSessionKey,
    dropIfLeft,
    fetchSealedKey,
    keep,
    isUnreached: (sessionId: string) => unreached.has(sessionId),
    forget: (sessionId: string) => void cache.delete(sessionId),
    clear: () => {
      cache.clear()
      unreached.clear()
    },
  }
}
