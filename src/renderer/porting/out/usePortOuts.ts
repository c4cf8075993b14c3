import { useLoad } from '#renderer/data/useLoad.ts'
import type { PortOutResult } from '#shared/portOut.ts'

export const REQUEST_GONE = 'This request isn’t here any more.'

/** The value of a good answer. A refusal is thrown with its sentence. */
export function valueOf<Value>(result: PortOutResult<Value>): Value {
  if (result.ok) return result.value
  throw new Error(result.status === 404 ? REQUEST_GONE : result.message)
}

/** The numbers that moved to another provider. */
export const useMovedAway = (enabled = true) =>
  useLoad({
    key: ['porting', 'movedAway'],
    load: async () => valueOf(await window.kivo.portOut.movedAway()),
    live: { signals: ['port-out'], pollMs: false },
    enabled,
  })
