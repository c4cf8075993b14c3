import type { ApiClient } from '#main/core/api/makeClient.ts'
import { idInPath } from '#main/core/api/paths.ts'
import { succeeded } from '#main/core/api/succeeded.ts'
import type { ActiveSession } from '#main/core/lateBound.ts'
import { shortError, type LogEvent } from '#main/core/logEvent.ts'
import { tokenSub } from '#main/core/session/sessionClaims.ts'
import { practiceOrNull } from '#shared/account/session.ts'

export interface EraseLocalDataDeps {
  activeSession: () => Promise<ActiveSession | null>
  /** The last session was removed by the service, and this computer's record with it. */
  alreadyRevoked: () => boolean
  /** From here on, an answer that ends this session is our own doing. */
  expectSessionEnd: (token: string) => void
  ownDeviceIdFor: (practiceId: string, sub: string | null) => string | null
  client: ApiClient
  /** Ends what writes in the background, so that nothing comes back after the erase. */
  stopWriters: () => void
  /** By name, in this order. */
  steps: Readonly<Record<string, () => unknown>>
  info: LogEvent
  warn: LogEvent
}

/** A fresh start of this computer. A step that fails doesn't keep the others from erasing what they can. */
export function createEraseLocalData(deps: EraseLocalDataDeps) {
  async function removeOwnDeviceRecord(active: ActiveSession | null): Promise<boolean | null> {
    const practiceId = practiceOrNull(active?.practiceId)
    if (deps.alreadyRevoked() || !active?.token || !practiceId) return null
    const { token } = active
    const deviceId = deps.ownDeviceIdFor(practiceId, tokenSub(token))
    if (!deviceId) return null
    deps.expectSessionEnd(token)
    const { status } = await deps
      .client(`/devices/${idInPath(deviceId)}/revoke`, {
        method: 'POST',
        token,
        body: { reason: 'erased_by_owner' },
      })
      .catch(() => ({ status: 0 }))
    const ok = succeeded({ status })
    deps.info('erase_own_device_record', { ok, status })
    return ok
  }

  /** Rejects when something is left; the person must not hand the computer on believing that it is empty. */
  return async function eraseLocalData(): Promise<{ removedFromAccount: boolean | null }> {
    const active = await deps.activeSession().catch(() => null)
    deps.stopWriters()
    const removedFromAccount = await removeOwnDeviceRecord(active).catch(() => false)
    const failed: string[] = []
    for (const [name, step] of Object.entries(deps.steps)) {
      try {
        await step()
      } catch (error) {
        failed.push(name)
        deps.warn('erase_step_failed', { step: name, error: shortError(error) })
      }
    }
    if (failed.length > 0) throw new Error('ERASE_INCOMPLETE')
    return { removedFromAccount }
  }
}
