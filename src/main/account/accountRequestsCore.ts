import type { ApiHealth } from '#main/core/api/apiHealth.ts'
import { within } from '#main/core/async/within.ts'
import type { ActiveSession } from '#main/core/lateBound.ts'
import { dataOf, type ApiRequest } from '#main/core/signedInRequest.ts'
import { allowListed, type SupportDiagnostics } from '#shared/files/diagnosticsFields.ts'
import type { Incident } from '#shared/ipcChannels/account.ts'
import type { EmergencyAddresses } from '#shared/lines/lines.ts'
import { recordOf, textOf, textOrNull } from '#shared/values/read.ts'

import { createClosing } from './closingCore.ts'

const E911_LIMIT_MS = 3000

type Soon<T> = T | Promise<T>

export interface AccountRequestsDeps {
  request: ApiRequest
  activeSession: () => Promise<ActiveSession | null>
  /** Facts about this computer and build. */
  computer: () => Record<'appVersion' | 'updateChannel' | 'platform' | 'osRelease' | 'arch' | 'environment', string>
  deviceIdFor: (practiceId: string) => Soon<string | null>
  apiHealth: () => ApiHealth
  lastError: () => unknown
  sessionRenewedAt: () => Soon<number | null>
  lastSyncAt: () => Soon<number | null>
  signalConnected: () => Soon<boolean>
  inboxKey: () => Soon<{ keyVersion: number | null; state: string }>
  /** Null when the service has no such list. */
  emergencyAddresses: () => Promise<EmergencyAddresses | null>
}

/** A source that can't be read doesn't stop the rest of the report. */
async function orNull<T>(read: () => Soon<T>): Promise<T | null> {
  try {
    return await read()
  } catch {
    return null
  }
}

export function createAccountRequests(deps: AccountRequestsDeps) {
  async function e911Set(): Promise<boolean | null> {
    const known = await within(E911_LIMIT_MS, orNull(deps.emergencyAddresses))
    return known && (known.default_id !== null || known.addresses.length > 0)
  }

  /** The part of the report that needs a session. */
  async function signedInState() {
    const inboxKey = await orNull(deps.inboxKey)
    return {
      sessionRenewedAt: await orNull(deps.sessionRenewedAt),
      lastSyncAt: await orNull(deps.lastSyncAt),
      signalConnected: await orNull(deps.signalConnected),
      inboxKeyVersion: inboxKey?.keyVersion,
      inboxKeyState: inboxKey?.state,
      e911Set: await e911Set(),
    }
  }

  return {
    ...createClosing(deps),

    /** The facts that someone may send to support. The screens add how each line rings here. */
    diagnostics: async (): Promise<SupportDiagnostics> => {
      const session = await orNull(deps.activeSession)
      const signedIn = Boolean(session?.token)
      const practiceId = session?.practiceId || null
      return allowListed({
        ...deps.computer(),
        deviceId: practiceId && (await orNull(() => deps.deviceIdFor(practiceId))),
        practiceId,
        signedIn,
        lastError: deps.lastError(),
        ...deps.apiHealth(),
        ...(signedIn && (await signedInState())),
      })
    },

    /** The service's outage notice, or null. Rejects when the read fails, which is likeliest during an outage. */
    notice: async (): Promise<Incident | null> => {
      const answer = await deps.request('/status/notice')
      if (answer.outcome !== 'done' && answer.outcome !== 'refused') throw new Error('STATUS_UNAVAILABLE')
      const { notice } = recordOf(dataOf(answer))
      const { title, body, started_at: startedAt } = recordOf(notice)
      const words = textOrNull(title)
      return words ? { title: words, body: textOf(body), started_at: textOf(startedAt) } : null
    },
  }
}
