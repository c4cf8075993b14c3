import type { ReactNode } from 'react'

import type { DoneTiming } from './doneController.ts'
import { SpineDoneContext } from './spineDone.ts'
import { SpineUndoToast } from './SpineUndoToast.tsx'
import { useDoneState } from './useDoneState.ts'

export interface SpineDoneProviderProps {
  children: ReactNode
  timing?: Partial<DoneTiming>
  toast?: boolean
  reduceMotion?: boolean
}

/** One controller and one undo toast for a whole page: its list, its detail and whatever else can be undone. */
export function SpineDoneProvider({ children, timing, toast = true, reduceMotion }: SpineDoneProviderProps) {
  return (
    <SpineDoneContext value={useDoneState(timing, reduceMotion)}>
      {children}
      {toast && <SpineUndoToast placement="fixed" />}
    </SpineDoneContext>
  )
}
