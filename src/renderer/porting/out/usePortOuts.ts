import { useLoad } from '#renderer/data/reading/useLoad.ts'
import type { MovedAwayNumber, PortOutResult } from '#shared/lines/portOut.ts'

import { wentUnanswered } from './portOutWords.ts'

export const REQUEST_GONE = 'This request isn’t here any more.'

/** The value of a good answer. A refusal is thrown with its sentence. */
export function valueOf<Value>(result: PortOutResult<Value>): Value {
  if (result.ok) return result.value
  throw new Error(result.status === 404 ? REQUEST_GONE : result.message)
}

/** Whether a number moved away without anybody's answer. Undefined where nobody can tell. */
export async function movedUnanswered({ portOutId }: Pick<MovedAwayNumber, 'portOutId'>): Promise<boolean | undefined> {
  const request = portOutId === null ? null : await window.kivo.portOut.get(portOutId)
  return request?.ok ? wentUnanswered(request.value) : undefined
}

/** The numbers that moved to another provider. */
export const useMovedAway = (enabled = true) =>
  useLoad({
    key: ['porting', 'movedAway'],
    load: async () => valueOf(await window.kivo.portOut.movedAway()),
    live: { signals: ['port-out'], pollMs: false },
    enabled,
  })
