import { useEffect, useEffectEvent, useMemo, useState } from 'react'

import { followActiveCall } from '#renderer/calls/client/useActiveCall.ts'
import { e911Addresses } from '#renderer/calls/emergency/e911Addresses.ts'
import { CallNotAllowedNotice } from '#renderer/calls/place/CallNotAllowedNotice.tsx'
import { ringLines } from '#renderer/calls/ring/ringLines.ts'
import { usePageEvent, type PageEvents } from '#renderer/data/kept/pageEvents.ts'
import type { ShellProps } from '#renderer/frame/shell/feature.ts'
import { isFinished, isRingingHere, type ActiveCall } from '#shared/calls/calls.ts'
import { myLines } from '#shared/lines/lines.ts'

import { Dialer } from './Dialer.tsx'
import { useDialer, type DialerState } from './useDialer.ts'

const AFTER_CALL_MS = 3000
/** The card of a running call, with its distance from the window's edge. */
const CARD_ROOM = '192px'

/** "ending" lasts a moment after a call, while the card may still say how it ended. */
type CallPhase = 'none' | 'ringing' | 'running' | 'emergency' | 'ending'

function phaseOf(call: ActiveCall | null): CallPhase {
  if (!call) return 'none'
  if (isFinished(call.status)) return 'ending'
  if (call.emergency) return 'emergency'
  return isRingingHere(call) ? 'ringing' : 'running'
}

function useCallPhase(): CallPhase {
  const [phase, setPhase] = useState<CallPhase>('none')
  useEffect(() => followActiveCall((call) => setPhase(phaseOf(call))), [])
  useEffect(() => {
    if (phase !== 'ending') return
    const timer = window.setTimeout(() => setPhase('none'), AFTER_CALL_MS)
    return () => window.clearTimeout(timer)
  }, [phase])
  return phase
}

/** The card floats over the window's corner, where the buttons of sheets and messages are. */
function useRoomForCard(phase: CallPhase) {
  const isShown = phase !== 'none'
  useEffect(() => {
    if (!isShown) return
    const { style } = document.documentElement
    style.setProperty('--kivo-call-room', CARD_ROOM)
    return () => void style.removeProperty('--kivo-call-room')
  }, [isShown])
}

const BUSY: readonly CallPhase[] = ['running', 'emergency']

/** The dialer gives way to a call's card, but nothing short of a running emergency call keeps anyone from dialling one. */
function useDialerShows({ requested, code }: DialerState, phase: CallPhase): boolean {
  const free = phase === 'ringing' || phase === 'ending'
  const [openedWhileFree, setOpenedWhileFree] = useState(false)
  usePageEvent('kivo:open-dialer', () => setOpenedWhileFree(free))
  if (openedWhileFree && !free) setOpenedWhileFree(false)
  return requested && (phase === 'none' || openedWhileFree || (code !== null && phase !== 'emergency'))
}

/** The shell's part in calls: the dialer, the notice for a number abroad, and which lines ring. */
export function CallOverlay({
  admin,
  lines,
  linesStatus,
  onLinesChanged,
}: Pick<ShellProps, 'admin' | 'lines' | 'linesStatus' | 'onLinesChanged'>) {
  const lineIds = useMemo(() => lines.map(({ id }) => id), [lines])
  const phase = useCallPhase()
  const dialer = useDialer(lineIds, BUSY.includes(phase))
  useRoomForCard(phase)
  const dialerShows = useDialerShows(dialer, phase)
  const [abroad, setAbroad] = useState<PageEvents['kivo-call-not-allowed'] | null>(null)
  usePageEvent('kivo-call-not-allowed', setAbroad)
  usePageEvent('kivo:open-dialer', () => setAbroad(null))

  // The shell's list is also empty while it loads, and publishing that would log every line out.
  useEffect(() => {
    ringLines.publish(linesStatus === 'known' ? myLines(lines).map(({ id }) => id) : null)
  }, [lines, linesStatus])
  useEffect(() => () => ringLines.publish(null), [])

  // No signal says that someone was put on a line or taken off it, so each ring is the moment to find out.
  const checkLines = useEffectEvent(onLinesChanged)
  useEffect(() => {
    if (phase === 'ringing') void checkLines()
  }, [phase])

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
  return dialerShows && <Dialer dialer={dialer} mayAddLine={admin && lines.length === 0} />
}
