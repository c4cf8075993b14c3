import { useEffect, useState } from 'react'

import { useBeforeLeaving } from '#ui/beforeLeaving.ts'
import { useReducedMotion } from '#ui/theme/useReducedMotion.ts'

import { createDoneController, type DoneController, type DoneTiming } from './doneController.ts'

export interface DoneState {
  controller: DoneController
  /** Each row listens for itself, so that marking one done redraws only that one. */
  subscribe: (changed: () => void) => () => void
}

/** Owns one controller for as long as the calling component lives; leaving it commits what is pending. */
export function useDoneState(timing?: Partial<DoneTiming>, reduceMotionOverride?: boolean): DoneState {
  const systemReduces = useReducedMotion()
  const reduceMotion = reduceMotionOverride ?? systemReduces
  const [state] = useState(() => createDoneState(timing, reduceMotion))
  const { controller } = state

  useEffect(() => controller.setReduceMotion(reduceMotion), [controller, reduceMotion])
  useEffect(() => {
    window.addEventListener('pagehide', controller.dispose)
    return () => window.removeEventListener('pagehide', controller.dispose)
  }, [controller])
  useBeforeLeaving(controller.dispose)
  return state
}

function createDoneState(timing: Partial<DoneTiming> | undefined, reduceMotion: boolean): DoneState {
  const listeners = new Set<() => void>()
  return {
    controller: createDoneController({
      timing,
      reduceMotion,
      onChange: () => listeners.forEach((changed) => changed()),
    }),
    subscribe: (changed) => {
      listeners.add(changed)
      return () => listeners.delete(changed)
    },
  }
}
