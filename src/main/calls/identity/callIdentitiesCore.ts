import type { ApiResponse } from '#main/core/api/makeClient.ts'
import { idInPath } from '#main/core/api/paths.ts'
import type { LogEvent } from '#main/core/logEvent.ts'
import { isTollFreeE164 } from '#shared/clients/phone.ts'
import { HOUR_MS } from '#shared/time/day.ts'

import {
  identityFromApi,
  isTransientFailure,
  loginFromApi,
  unavailable,
  type CredentialPurpose,
  type IdentityResult,
  type LineIdentity,
  type RingOnlyChange,
} from './identityRecords.ts'
import type { RingLoginState } from './ringStateStore.ts'

const REFRESH_WHEN_LEFT_MS = 6 * HOUR_MS
const FAILURE_TTL_MS = 60_000
const RING_ONLY_RETRY_MS = HOUR_MS
/** The provider may refuse the next login too. */
const REPLACE_REFUSED_EVERY_MS = 60_000
/** The only refusal of a ring-only login that is ever tried again. */
const RING_LOGIN_REFUSED = 'RING_LOGIN_REFUSED'
const RING_ONLY_DEAD_ENDS: readonly unknown[] = ['NO_DEVICE', 'NO_DEVICE_KEY', 'SESSION_UNREADABLE']

export interface CallIdentitiesDeps {
  deviceId: () => string | null
  /** With the active session; 401 without one. Rejects when no response arrives. */
  request: (
    path: string,
    call: { method: string; body: object; headers: Record<string, string> },
  ) => Promise<ApiResponse>
  ringOnly: (lineId: string) => Promise<ApiResponse>
  onRingOnly: (change: RingOnlyChange) => void
  rangHere: (lineId: string) => boolean
  noteRinging: (lineId: string) => void
  persist: { load: () => RingLoginState; save: (state: RingLoginState) => void }
  now: () => number
  log: LogEvent
}

interface LineState {
  identity?: LineIdentity | undefined
  /** Kept apart, so that an emergency login never replaces the one the line rings with. */
  emergency?: LineIdentity | undefined
  /** The last identity, after its renewal failed without being refused. Only emergency calls use it. */
  spare?: LineIdentity | undefined
  /** When an identity was last dropped because the provider refused it. */
  refusedAt?: number
  failure?: { result: IdentityResult; at: number } | undefined
  refusal?: { code: string; at: number } | undefined
  inFlight: Map<'ordinary' | 'emergency' | 'ring_only', Promise<IdentityResult>>
}

/** Obtains, caches and renews this computer's login on each line. No operation rejects. */
export function createCallIdentities(deps: CallIdentitiesDeps) {
  const { now, log, onRingOnly } = deps
  const lines = new Map<string, LineState>()
  let ringLines = new Set<string>()
  let persisted: RingLoginState | null = null

  const logins = () => (persisted ??= deps.persist.load())
  const lasts = (identity: LineIdentity | undefined, ms: number): identity is LineIdentity =>
    identity !== undefined && identity.expiresAt - now() > ms

  function stateOf(lineId: string): LineState {
    const line = lines.get(lineId) ?? { inFlight: new Map() }
    lines.set(lineId, line)
    return line
  }

  /** Callers of one slot share a request. A response that arrives after `clear` is dropped. */
  function singleFlight(
    lineId: string,
    slot: 'ordinary' | 'emergency' | 'ring_only',
    request: () => Promise<IdentityResult>,
    store: (line: LineState, result: IdentityResult) => void,
  ): Promise<IdentityResult> {
    const line = stateOf(lineId)
    const pending =
      line.inFlight.get(slot) ??
      request()
        .catch(() => unavailable(0, 'NETWORK'))
        .then((result) => {
          line.inFlight.delete(slot)
          if (lines.get(lineId) !== line) return unavailable(0, 'SIGNED_OUT')
          store(line, result)
          return result
        })
    line.inFlight.set(slot, pending)
    return pending
  }

  function keep(line: LineState, identity: LineIdentity): void {
    line.identity = identity
    line.spare = line.failure = line.refusal = undefined
    logins().until.set(identity.lineId, identity.expiresAt)
    logins().failing.delete(identity.lineId)
    deps.persist.save(logins())
    deps.noteRinging(identity.lineId)
  }

  function fetch(lineId: string, purpose: CredentialPurpose): Promise<IdentityResult> {
    async function request(): Promise<IdentityResult> {
      const deviceId = deps.deviceId()
      if (!deviceId) return unavailable(0, 'NO_DEVICE')
      const path = `/lines/${idInPath(lineId)}/call-identity${purpose ? '?purpose=emergency' : ''}`
      const response = await deps.request(path, { method: 'POST', body: {}, headers: { 'X-Kivo-Device-Id': deviceId } })
      return identityFromApi(lineId, response, now())
    }

    return singleFlight(lineId, purpose ?? 'ordinary', request, (line, result) => {
      if (result.kind !== 'ok') log('call_identity_unavailable', { line_id: lineId, ...result })
      if (purpose) {
        if (result.kind === 'ok') line.emergency = result.identity
        else if (!leavesLoginValid(result)) line.emergency = undefined
      } else if (result.kind === 'ok') {
        logins().failing.clear()
        keep(line, result.identity)
        onRingOnly({ lineId: null, stopped: false })
      } else {
        line.spare = leavesLoginValid(result) ? (line.identity ?? line.spare) : undefined
        line.identity = undefined
        line.failure = { result, at: now() }
      }
    })
  }

  async function fresh(lineId: string, purpose?: CredentialPurpose): Promise<IdentityResult> {
    const { identity, emergency, failure } = stateOf(lineId)
    if (purpose) {
      // 911 can't locate a toll-free number, so such a line needs the emergency identity with its local number.
      const kept = [emergency, isTollFreeE164(identity?.telnyxNumber) ? undefined : identity]
      const usable = kept.find((one) => lasts(one, REFRESH_WHEN_LEFT_MS))
      return usable ? { kind: 'ok', identity: usable } : fetch(lineId, purpose)
    }
    if (lasts(identity, REFRESH_WHEN_LEFT_MS)) return { kind: 'ok', identity }
    if (!identity && failure && now() - failure.at < FAILURE_TTL_MS) return failure.result
    return fetch(lineId, undefined)
  }

  /** For an emergency call that got no new login: any that has not run out yet. */
  function lastResort(lineId: string, failed: IdentityResult): IdentityResult {
    const { emergency, identity, spare } = stateOf(lineId)
    const usable = leavesLoginValid(failed) && [emergency, identity, spare].find((one) => lasts(one, 0))
    return usable ? { kind: 'ok', identity: usable } : failed
  }

  async function fetchRingOnly(lineId: string, telnyxNumber: string | null): Promise<IdentityResult> {
    const { refusal } = stateOf(lineId)
    if (refusal && (refusal.code !== RING_LOGIN_REFUSED || now() - refusal.at < RING_ONLY_RETRY_MS))
      return unavailable(403, refusal.code)

    async function request(): Promise<IdentityResult> {
      const login = async () => loginFromApi(lineId, await deps.ringOnly(lineId), now())
      let result = await login()
      if (result.kind === 'unavailable' && result.status === 403 && result.code === RING_LOGIN_REFUSED) {
        log('call_identity_ring_only_retry_now', { line_id: lineId })
        result = await login()
      }
      return result.kind === 'ok' ? { kind: 'ok', identity: { ...result.identity, telnyxNumber } } : result
    }

    return singleFlight(lineId, 'ring_only', request, (line, result) => {
      if (result.kind === 'ok') {
        keep(line, result.identity)
        log('call_identity_ring_only', { line_id: lineId, status: 200 })
        onRingOnly({ lineId, stopped: false })
      } else if (result.kind === 'unavailable') {
        const code = result.code ?? RING_LOGIN_REFUSED
        if (result.status === 403) line.refusal = { code, at: now() }
        line.failure = { result, at: now() }
        log('call_identity_ring_only_unavailable', { line_id: lineId, status: result.status, code: result.code })
        if ((result.status === 403 || RING_ONLY_DEAD_ENDS.includes(code)) && deps.rangHere(lineId))
          onRingOnly({ lineId, stopped: true, code })
      }
    })
  }

  /** The login that a line rings with: by the session or, once that has ended, by this computer's device key. */
  async function forRing(lineId: string, refused = false): Promise<IdentityResult> {
    const line = stateOf(lineId)
    const telnyxNumber = (line.identity ?? line.spare)?.telnyxNumber ?? null
    if (refused && now() - (line.refusedAt ?? -Infinity) >= REPLACE_REFUSED_EVERY_MS) {
      line.refusedAt = now()
      line.identity = undefined
    }
    // The line has to ring as soon as a colleague has approved this computer.
    if (line.failure?.result.kind === 'not_linked') line.failure = undefined
    let result = await fresh(lineId)
    if (result.kind === 'unavailable' && result.status === 401) result = await fetchRingOnly(lineId, telnyxNumber)

    const { until, failing } = logins()
    const ranOut = (until.get(lineId) ?? Infinity) <= now()
    const newlyFailing = lines.get(lineId) === line && ranOut && !failing.has(lineId)
    if (newlyFailing && result.kind === 'unavailable' && isTransientFailure(result) && deps.rangHere(lineId)) {
      failing.add(lineId)
      deps.persist.save(logins())
      log('call_identity_renewal_failing', { line_id: lineId, status: result.status })
      onRingOnly({ lineId, stopped: true, code: 'RENEWAL_FAILING' })
    }
    return result
  }

  return {
    fresh,
    lastResort,
    forRing,
    ringsByIdentity: (lineId: string) => ringLines.has(lineId),
    setRingLines: (lineIds: string[]): void => {
      ringLines = new Set(lineIds)
      for (const lineId of ringLines) deps.noteRinging(lineId)
    },
    /** A new sign-in may succeed where the last one failed. */
    forgetFailures(): void {
      for (const line of lines.values()) line.failure = undefined
    },
    clear(): void {
      lines.clear()
      ringLines = new Set()
      persisted = { until: new Map(), failing: new Set() }
      deps.persist.save(persisted)
      onRingOnly({ lineId: null, stopped: false })
    },
  }
}

/** An outage or an ended session says nothing against a login that was handed out earlier. */
const leavesLoginValid = (result: IdentityResult) =>
  isTransientFailure(result) || (result.kind === 'unavailable' && result.status === 401)
