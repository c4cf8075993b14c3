import { isRunning, type ActiveCall } from '#shared/calls.ts'

export interface Erased {
  removedFromAccount: boolean | null
  onCall: boolean
  /** Reloads the page, which starts over with nobody signed in. Calls live in the page, so it waits for one to end. */
  restart: () => void
}

export async function eraseThisComputer(): Promise<Erased> {
  const { callManager, settings } = window.kivo
  let call: ActiveCall | null = await callManager.getState().catch(() => null)
  let restartWanted = false
  const restartIfFree = () => restartWanted && !isRunning(call) && location.reload()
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
    stopWatching()
    throw error
  }
}
