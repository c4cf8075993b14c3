/*
 * Wraps a call to the row's phone from its line in useAction, awaiting the call but dropping its
 * result.
 */
import { callBack } from '#renderer/calls/place/placeCall.ts'
import { usePlaceCall } from '#renderer/calls/place/usePlaceCall.ts'
import { useAction } from '#renderer/data/useAction.ts'
import type { NeedYouRow } from '#renderer/today/needYou/needYouRow.ts'

export function useCallBack({ lineId, phone }: NeedYouRow) {
  const place = usePlaceCall()
  return useAction(async () => void (await place(callBack(lineId, phone))))
}
