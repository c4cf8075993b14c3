import { lineSyncService } from '#main/lines/feed/lineSyncService.ts'
import { linesService } from '#main/lines/linesService.ts'
import { notifyStored } from '#main/lines/signal/screenEvents.ts'
import { eventOfLine, idIn } from '#main/lines/signal/signalRecords.ts'
import { onSignal } from '#main/lines/signal/signalRegistry.ts'

import { callHistoryService } from './callHistoryService.ts'

/**
 * A line's feed stays unread while this computer lacks its key, as before a colleague has approved it. The call history
 * tells of a possible crisis all the same, though not whose it is. Owners and admins hear of those on every line, also on
 * those that they aren't on: the service lists these for them alone.
 */
async function readWithoutKey(lineId: string | null): Promise<boolean> {
  const lines = linesService.list().filter(({ id }) => !lineId || id === lineId)
  // On a new computer, the socket opens before the lines are known.
  if (lineId === null && lines.length === 0) return false
  const shut = await lineSyncService.withoutKey(lines.map(({ id }) => id))
  if (shut.length === 0) return true
  let isDone = true
  for (const id of shut) {
    const isMine = lines.some((line) => line.id === id && line.mine !== false)
    const isRead = await callHistoryService.fetchInsteadOfFeed(id, isMine ? 'all' : 'crises')
    isDone &&= isRead
    notifyStored({ type: 'calls', lineId: id })
  }
  return isDone
}

onSignal('call_log', {
  run: ({ line_id }) => readWithoutKey(idIn(line_id)),
  ofLine: true,
  event: eventOfLine('calls'),
})
