import { useCallback } from 'react'

import { useToast } from '#ui/useToast.ts'

import { placeCallErrorText, type PlaceCallResult } from './placeCallResult.ts'

/** For call buttons: `place(callBack(lineId, number))` shows a failure as a toast and passes the result on. */
export function usePlaceCall(): (placing: Promise<PlaceCallResult>) => Promise<PlaceCallResult> {
  const toast = useToast()
  return useCallback(
    async (placing) => {
      const result = await placing
      const text = placeCallErrorText(result)
      if (text) toast.error(text)
      return result
    },
    [toast],
  )
}
