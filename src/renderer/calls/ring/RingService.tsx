import { useEffect } from 'react'

import { telnyxBridge } from '#renderer/calls/client/telnyxBridge.ts'
import { myLines, type LineRecord } from '#shared/lines/lines.ts'
import { createLatest } from '#ui/createLatest.ts'

import { ringLines } from './ringLines.ts'

/** After this long without the service's list, the lines stored on this computer ring meanwhile. */
const REFRESH_WAIT_MS = 2000

function keepLinesRinging(): () => void {
  const startRun = createLatest()
  const ring = (ids: readonly string[]) => void telnyxBridge.startForLines(ids).catch(reportError)

  function start() {
    const isLatest = startRun()
    const published = ringLines.get()
    if (published) return ring(published)

    const { lines } = window.kivo
    let refreshed = false
    const take = (found: LineRecord[]) => isLatest() && ring(myLines(found).map(({ id }) => id))
    // When neither list can be read, whatever rings goes on ringing.
    const takeStored = () => void lines.list().then((stored) => refreshed || take(stored), reportError)
    const slow = setTimeout(() => isLatest() && takeStored(), REFRESH_WAIT_MS)
    void lines
      .refresh()
      .then((fresh) => {
        refreshed = true
        take(fresh)
      }, takeStored)
      .finally(() => clearTimeout(slow))
  }

  start()
  const removers = [
    ringLines.subscribe(start),
    window.kivo.session.onUnlocked(start),
    // A colleague may approve this computer long after the retries have ended.
    window.kivo.deviceLinks.onOwnCodeChanged(start),
  ]
  return () => {
    startRun()
    for (const remove of removers) remove()
  }
}

/** Keeps the person's lines logged in. Unmounting it logs no line out. */
export function RingService() {
  useEffect(() => keepLinesRinging(), [])
  return null
}
