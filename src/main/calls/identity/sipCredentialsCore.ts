/*
 * Finds the login for a line's calls, either from the line's own identity or from the login that
 * the line shares. The identity is asked first, and most other results lead to the shared login. A
 * mark in the meta store remembers for each line that the service refused it, so that later
 * silence isn't reported as a mere outage.
 */
import type { ApiResponse } from '#main/core/api/makeClient.ts'
import { idInPath } from '#main/core/api/paths.ts'
import { isGatewayFailure } from '#main/core/api/reachability.ts'
import { quietly } from '#main/core/async/quietly.ts'
import { within } from '#main/core/async/within.ts'
import type { MetaStore } from '#main/core/database/metaStore.ts'
import type { LogEvent } from '#main/core/logEvent.ts'
import { CALLS_REFUSED_META_KEY } from '#main/core/wipeClasses.ts'
import type { SipCredentials } from '#shared/calls/calls.ts'

import { identityCreds, sipCredentialsFromApi, type CredentialPurpose, type IdentityResult } from './identityRecords.ts'

const LINE_LOGIN_TIMEOUT_MS = 5000

export interface SipCredentialsDeps {
  /** Null without a session. */
  get: (path: string) => Promise<ApiResponse | null>
  identity: (lineId: string, purpose: CredentialPurpose) => Promise<IdentityResult>
  meta: MetaStore
  epochGuard: () => () => boolean
  info: LogEvent
  warn: LogEvent
}

export interface LineLoginOptions {
  purpose?: CredentialPurpose
  timeoutMs?: number
  onRefused?: (status: number, body: unknown) => void
  /** The service gives no answer, and the last one that it gave for this line was no refusal. */
  onOutage?: () => void
}

export function createSipCredentials({ get, identity, meta, epochGuard, info, warn }: SipCredentialsDeps) {
  /** The line's shared login; null when it is refused or takes too long. */
  async function fetchSipCredentials(lineId: string, options: LineLoginOptions = {}): Promise<SipCredentials | null> {
    const { purpose, timeoutMs = LINE_LOGIN_TIMEOUT_MS, onRefused, onOutage } = options
    // Taken before the request. If the epoch changes while it runs, the late answer touches
    // neither the mark nor the log, and no callback hears of it.
    const isCurrent = epochGuard()
    const refusedKey = CALLS_REFUSED_META_KEY + lineId
    const path = `/lines/${idInPath(lineId)}/sip-credentials?device=desktop${purpose ? '&purpose=emergency' : ''}`
    // A request that fails becomes null and is handled below as no answer.
    const response = await within(timeoutMs, get(path)).catch(() => null)
    if (!isCurrent()) return null
    const credentials = response && response.status < 400 ? sipCredentialsFromApi(response.data) : null
    if (credentials) {
      // Fetches with a purpose neither clear nor set the mark, which speaks for ordinary calls
      // alone.
      if (!purpose) quietly(() => meta.delete(refusedKey))
      return credentials
    }
    if (response && !isGatewayFailure(response)) {
      // A 403 counts as a decision and sets the mark. A 401, a 429 or a 500 doesn't, though
      // onRefused is still told of them when they aren't gateway failures.
      const isDecision = !purpose && response.status < 500 && ![401, 429].includes(response.status)
      if (isDecision) quietly(() => meta.set(refusedKey, 'yes'))
      warn('sip_credentials_fetch_failed', { line_id: lineId, status: response.status })
      onRefused?.(response.status, response.data)
    } else {
      warn('sip_credentials_fetch_timeout', { line_id: lineId })
      if (!quietly(() => meta.get(refusedKey))) onOutage?.()
    }
    return null
  }

  /** What the main call client logs in with. A computer that isn't linked to the line may only call for help. */
  async function credentialsFor(lineId: string, purpose?: CredentialPurpose): Promise<SipCredentials | null> {
    const result = await identity(lineId, purpose)
    if (result.kind === 'ok') return identityCreds(result.identity)
    // With a purpose, even an unlinked computer gets to ask for the shared login.
    if (result.kind !== 'not_linked' || purpose) return fetchSipCredentials(lineId, { purpose })
    info('call_identity_not_linked_no_fallback', { line_id: lineId })
    return null
  }

  return { fetchSipCredentials, credentialsFor }
}
