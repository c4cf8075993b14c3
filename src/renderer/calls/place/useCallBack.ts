import { useAction, type Action } from '#renderer/data/saving/useAction.ts'

import { callBack } from './placeCall.ts'
import { usePlaceCall } from './usePlaceCall.ts'

/** For a button that calls someone: one call at a time, and a failure as a toast. */
export function useCallBack(lineId: string | null, number: string): Action<[]> {
  const place = usePlaceCall()
  return useAction(async () => void (await place(callBack(lineId, number))))
}
