import { lineSyncService } from '#main/lines/feed/lineSyncService.ts'
import { linesService } from '#main/lines/linesService.ts'
import { notifyStored } from '#main/lines/signal/screenEvents.ts'
import { eventOfLine, idIn } from '#main/lines/signal/signalRecords.ts'
import { onSignal } from '#main/lines/signal/signalRegistry.ts'
import { myLines } from '#shared/lines.ts'

/**
 * A line's feed stays unread while this computer lacks its key, as before a colleague has approved it. The call history
 * tells of a possible crisis all the same, though not whose it is.
 */
async function readWithoutKey(lineId: string | null): Promise<boolean> {
  const mine = myLines(linesService.list()).map(({ id }) => id)
  const shut = await lineSyncService.withoutKey(mine.filter((id) => !lineId || id === lineId))
  if (shut.length === 0) return true
  const { callHistoryService } = await import('./callHistoryService.ts')
  let isDone = true
  for (const id of shut) {
    // Like the history, but it tells whether the service has answered.
    const isRead = await callHistoryService.fetchMarks(id)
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
