/*
 * Erases this computer's data and hands back a restart that waits until no call runs.
 */
import { tellPages } from '#renderer/data/kept/pageEvents.ts'
import { isRunning, type ActiveCall } from '#shared/calls/calls.ts'

export interface Erased {
  removedFromAccount: boolean | null
  onCall: boolean
  /** Starts over with nobody signed in, once no call runs. */
  restart: () => void
}

export async function eraseThisComputer(): Promise<Erased> {
  const { callManager, settings } = window.kivo
  let call: ActiveCall | null = await callManager.getState().catch(() => null)
  let restartWanted = false
  function restartIfFree() {
    if (!restartWanted || isRunning(call)) return
    stopWatching()
    tellPages('kivo:erased', null)
  }
  // Listens from before the erase, so a call that changes meanwhile is known when restart is asked
  // for.
  const stopWatching = callManager.onStateChange((_delivery, next) => {
    call = next
    restartIfFree()
  })
  try {
    const { removedFromAccount } = await settings.eraseLocalData()
    const restart = () => {
      restartWanted = true
      restartIfFree()
    }
    return { removedFromAccount, onCall: isRunning(call), restart }
  } catch (error) {
    // After a failure nobody gets a restart to call, so the listener would otherwise stay on.
    stopWatching()
    throw error
  }
}
