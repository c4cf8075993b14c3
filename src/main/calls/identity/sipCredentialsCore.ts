import type { ApiResponse } from '#main/core/api/makeClient.ts'
import { idInPath } from '#main/core/api/paths.ts'
import { within } from '#main/core/async/within.ts'
import type { LogEvent } from '#main/core/logEvent.ts'
import type { SipCredentials } from '#shared/calls/calls.ts'

import { identityCreds, sipCredentialsFromApi, type CredentialPurpose, type IdentityResult } from './identityRecords.ts'

const LINE_LOGIN_TIMEOUT_MS = 5000

export interface SipCredentialsDeps {
  /** Null without a session. */
  get: (path: string) => Promise<ApiResponse | null>
  identity: (lineId: string, purpose: CredentialPurpose) => Promise<IdentityResult>
  epochGuard: () => () => boolean
  info: LogEvent
  warn: LogEvent
}

export interface LineLoginOptions {
  purpose?: CredentialPurpose
  timeoutMs?: number
  onRefused?: (status: number, body: unknown) => void
}

export function createSipCredentials({ get, identity, epochGuard, info, warn }: SipCredentialsDeps) {
  /** The line's shared login; null when it is refused or takes too long. */
  async function fetchSipCredentials(lineId: string, options: LineLoginOptions = {}): Promise<SipCredentials | null> {
    const { purpose, timeoutMs = LINE_LOGIN_TIMEOUT_MS, onRefused } = options
    const isCurrent = epochGuard()
    const path = `/lines/${idInPath(lineId)}/sip-credentials?device=desktop${purpose ? '&purpose=emergency' : ''}`
    const response = await within(timeoutMs, get(path)).catch(() => null)
    if (!isCurrent()) return null
    const credentials = response && response.status < 400 ? sipCredentialsFromApi(response.data) : null
    if (credentials) return credentials
    if (response) {
      warn('sip_credentials_fetch_failed', { line_id: lineId, status: response.status })
      onRefused?.(response.status, response.data)
    } else warn('sip_credentials_fetch_timeout', { line_id: lineId })
    return null
  }

  /** What the main call client logs in with. A computer that isn't linked to the line may only call for help. */
  async function credentialsFor(lineId: string, purpose?: CredentialPurpose): Promise<SipCredentials | null> {
    const result = await identity(lineId, purpose)
    if (result.kind === 'ok') return identityCreds(result.identity)
    if (result.kind !== 'not_linked' || purpose) return fetchSipCredentials(lineId, { purpose })
    info('call_identity_not_linked_no_fallback', { line_id: lineId })
    return null
  }

  return { fetchSipCredentials, credentialsFor }
}
