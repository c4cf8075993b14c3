import { createContext, useContext, useSyncExternalStore } from 'react'

import type { DoneController, DonePhase, DoneSnapshot } from './doneController.ts'
import type { DoneState } from './useDoneState.ts'

export const SpineDoneContext = createContext<DoneState | null>(null)

const never = () => () => {}

function useDone<T>(select: (controller: DoneController) => T): T | null {
  const state = useContext(SpineDoneContext)
  return useSyncExternalStore(state?.subscribe ?? never, () => state && select(state.controller))
}

export const useDonePhase = (id: string): DonePhase => useDone((controller) => controller.phase(id)) ?? 'rest'

export const useDoneToast = (): DoneSnapshot['toast'] => useDone((controller) => controller.snapshot().toast)

/** For what can be undone without a row of its own, such as unblocking a number. Null without a list or provider. */
export function useSpineDone(): { controller: DoneController; phase: (id: string) => DonePhase } | null {
  const state = useContext(SpineDoneContext)
  const snapshot = useDone((controller) => controller.snapshot())
  return state && { controller: state.controller, phase: (id) => snapshot?.phases[id] ?? 'rest' }
}
