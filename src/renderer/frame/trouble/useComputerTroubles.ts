/*
 * Keeps the list of this computer's faults current and turns the action named in a fault's copy
 * into calls. The list is read once on mounting, then replaced with each reported change and with
 * the answer to a recheck.
 */
import { useEffect, useState } from 'react'

import { resetPage } from '#renderer/data/kept/resets.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import type { ComputerTrouble } from '#shared/account/computerTrouble.ts'

import { REPAIR_FAILED, type TroubleCopy } from './troubleCopy.ts'

interface WaysOn {
  /** Starts the screens anew, after a repair. */
  restart: () => void
  signOut: () => void
}

/** The faults of this computer, most serious first, and the way on from each. */
export function useComputerTroubles({ restart, signOut }: WaysOn) {
  const [troubles, setTroubles] = useState<ComputerTrouble[]>([])

  useEffect(() => {
    const { computerHealth } = window.kivo
    computerHealth.get().then(setTroubles, reportError)
    // What onChange returns serves as the effect's cleanup, so the subscription ends with the
    // component.
    return computerHealth.onChange(setTroubles)
  }, [])

  const { run, busy } = useAction(
    async (does: NonNullable<TroubleCopy['action']>['does']) => {
      if (does === 'signOut') return signOut()
      if (does === 'recheck') return setTroubles(await window.kivo.computerHealth.recheck())
      // The order matters: if the repair rejects, neither the reset nor the restart runs, and the
      // screens stay as they are.
      await window.kivo.computerHealth.repairDatabase()
      resetPage({ samePractice: true })
      restart()
    },
    { failure: REPAIR_FAILED },
  )
  return { troubles, act: run, busy }
}

export type ComputerTroubles = ReturnType<typeof useComputerTroubles>
