import { useEffect, useState } from 'react'

import { numberOrNull, recordOf } from '#shared/read.ts'

/** New submissions; nothing until the inbox has told. */
export function useFormsCounts(enabled: boolean): { inbox: number | undefined } {
  const [inbox, setInbox] = useState<number>()
  useEffect(() => {
    if (!enabled) return
    const { formsInbox } = window.kivo
    const look = () =>
      void formsInbox.state().then(
        (state) => setInbox((before) => numberOrNull(recordOf(state).newCount) ?? before),
        () => {
          // The last number stays.
        },
      )
    look()
    const stop = formsInbox.onChange(look)
    window.addEventListener('focus', look)
    return () => {
      stop()
      window.removeEventListener('focus', look)
    }
  }, [enabled])
  return { inbox: enabled ? inbox : undefined }
}
