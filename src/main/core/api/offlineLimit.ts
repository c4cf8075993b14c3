import { meta as localMeta } from '#main/core/database/db.ts'
import type { MetaStore } from '#main/core/database/metaStore.ts'
import { revoke } from '#main/core/lateBound.ts'
import { logger } from '#main/core/logger.ts'
import { currentToken } from '#main/core/session/currentSession.ts'
import { endsByRemoval, sessionEndReason } from '#main/core/session/sessionEndReason.ts'
import type { OfflineLimit } from '#shared/ipcChannels/core.ts'
import { errorIn } from '#shared/values/read.ts'

import { apiClient } from './apiClient.ts'
import type { ApiResponse } from './makeClient.ts'
import { offlineStamps, type OfflineLimitState, type Stamps, type StampWriter, stampOrNull } from './offlineStamps.ts'

const META_LAST_SERVER_OK = 'offline_last_server_ok_at'
const META_HIGHEST_SEEN = 'offline_highest_seen_at'
const OFFLINE_LIMIT_MESSAGE = 'Connect to the internet to see payments and email.'

export function readStamps(meta: MetaStore): Stamps {
  const stampAt = (key: string) => stampOrNull(Number(meta.get(key)))
  return { lastServerOkAt: stampAt(META_LAST_SERVER_OK), highestSeenAt: stampAt(META_HIGHEST_SEEN) }
}

export function stampWriter(meta: MetaStore): StampWriter {
  return ({ lastServerOkAt, highestSeenAt }) => {
    if (lastServerOkAt !== null) meta.set(META_LAST_SERVER_OK, String(lastServerOkAt))
    if (highestSeenAt !== null) meta.set(META_HIGHEST_SEEN, String(highestSeenAt))
  }
}

/** Goes on from what earlier runs stored. Without a database that can be read, the stamps live and end with this run. */
export function initOfflineLimit(meta: MetaStore = localMeta): void {
  try {
    offlineStamps.load(readStamps(meta), stampWriter(meta))
  } catch (error) {
    offlineStamps.load({ lastServerOkAt: null, highestSeenAt: null }, null)
    throw error
  }
}

function offlineLimitNow(now = Date.now()): OfflineLimitState {
  const state = offlineStamps.state(now)
  if (state.locked) logger.warn('offline_limit_reached', { hours_since_check: state.hoursSinceCheck })
  return state
}

function offlineRefusal({ reason }: OfflineLimitState) {
  return { error: { code: 'OFFLINE_LIMIT', message: OFFLINE_LIMIT_MESSAGE, reason } } as const
}

/** For what must not be served from this computer's copies for ever. */
export function withOfflineLimit<Values extends unknown[], Result>(handler: (...values: Values) => Result) {
  return (...values: Values): Result | ReturnType<typeof offlineRefusal> => {
    const state = offlineLimitNow()
    return state.locked ? offlineRefusal(state) : handler(...values)
  }
}

interface CheckDeps {
  token: () => Promise<string | null>
  /** Makes any request to the service; null when there was no response. */
  request: (token: string) => Promise<ApiResponse | null>
  revoked: () => Promise<void>
  now: () => number
}

const live: CheckDeps = {
  token: () => currentToken().catch(() => null),
  request: (token) => apiClient('/me', { token }).catch(() => null),
  revoked: () => revoke.run('session_revoked', { practiceId: null }),
  now: Date.now,
}

/** Checks the limit now. The service is contacted first, since a successful response resets the limit. */
export async function checkOfflineLimit(deps: Partial<CheckDeps> = {}): Promise<OfflineLimit> {
  const { token: tokenOf, request, revoked, now } = { ...live, ...deps }
  const locked = (reason: string) => ({ locked: true, reason, message: OFFLINE_LIMIT_MESSAGE }) as const

  const token = await tokenOf()
  if (!token) return locked('signed_out')
  const answer = await request(token)
  if (answer?.status === 401) {
    const { code, details } = errorIn(answer.data)
    // The client has begun the wipe, unless the answer was for a session that has been replaced meanwhile.
    if (endsByRemoval(code, details) && sessionEndReason.revoked()) await revoked()
    return locked('signed_out')
  }
  const state = offlineLimitNow(now())
  return state.reason ? locked(state.reason) : { locked: false }
}
