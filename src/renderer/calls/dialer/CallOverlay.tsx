import { useEffect, useMemo, useState } from 'react'

import { followActiveCall } from '#renderer/calls/client/useActiveCall.ts'
import { e911Addresses } from '#renderer/calls/emergency/e911Addresses.ts'
import { CallNotAllowedNotice } from '#renderer/calls/place/CallNotAllowedNotice.tsx'
import { ringLines } from '#renderer/calls/ring/ringLines.ts'
import { usePageEvent, type PageEvents } from '#renderer/data/pageEvents.ts'
import type { ShellProps } from '#renderer/frame/shell/feature.ts'
import { isRunning } from '#shared/calls.ts'

import { Dialer } from './Dialer.tsx'
import { useDialer } from './useDialer.ts'

const AFTER_CALL_MS = 3000

/** True during a call and for a moment after it, while the card may still say how it ended. */
function useInCall(): boolean {
  const [inCall, setInCall] = useState(false)
  useEffect(() => {
    let timer = 0
    const stop = followActiveCall((call) => {
      window.clearTimeout(timer)
      setInCall(call !== null)
      if (call && !isRunning(call)) timer = window.setTimeout(() => setInCall(false), AFTER_CALL_MS)
    })
    return () => {
      window.clearTimeout(timer)
      stop()
    }
  }, [])
  return inCall
}

/** The shell's part in calls: the dialer, the notice for a number abroad, and which lines ring. */
export function CallOverlay({ lines }: Pick<ShellProps, 'lines'>) {
  const lineIds = useMemo(() => lines.map(({ id }) => id), [lines])
  const dialer = useDialer(lineIds)
  const inCall = useInCall()
  const [abroad, setAbroad] = useState<PageEvents['kivo-call-not-allowed'] | null>(null)
  usePageEvent('kivo-call-not-allowed', setAbroad)
  usePageEvent('kivo:open-dialer', () => setAbroad(null))

  // The shell's list is also empty while it loads, and publishing that would log every line out.
  useEffect(() => ringLines.publish(lineIds.length > 0 ? lineIds : null), [lineIds])
  useEffect(() => () => ringLines.publish(null), [])

  const joinedIds = lineIds.join()
  useEffect(() => {
    if (joinedIds) void e911Addresses.refresh({ force: true })
  }, [joinedIds])

  if (abroad)
    return (
      <CallNotAllowedNotice
        number={abroad.number}
        lineName={lines.find(({ id }) => id === abroad.lineId)?.display_name ?? null}
        onClose={() => setAbroad(null)}
      />
    )
  return dialer.requested && !inCall && <Dialer dialer={dialer} practiceHasLines={lines.length > 0} />
}
