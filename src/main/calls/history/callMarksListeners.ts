import { callDoneColumns, crisisHandledColumns } from '#main/calls/feed/callColumns.ts'
import { callsStore } from '#main/calls/feed/callFeedService.ts'
import { linesService } from '#main/lines/linesService.ts'
import { eventOfLine, type SignalMessage } from '#main/lines/signal/signalRecords.ts'
import { kindOf, onSignal } from '#main/lines/signal/signalRegistry.ts'
import { memberName } from '#main/practice/users/memberName.ts'
import { createInTurn } from '#shared/values/inTurn.ts'
import { textOrNull } from '#shared/values/read.ts'

import { callHistoryService } from './callHistoryService.ts'

const inTurn = createInTurn()

/** A colleague set or cleared a mark on a call. */
async function keepMark(frame: SignalMessage, callId: string): Promise<boolean> {
  const isCrisis = kindOf(frame) === 'crisis_handled'
  const flag = isCrisis ? 'handled' : 'done'
  const at = frame[flag] === true ? textOrNull(frame[`${flag}_at`]) : null
  const by = at && { name: await memberName(textOrNull(frame[`${flag}_by_sub`])) }
  const mark = by && { [`${flag}_at`]: at, [`${flag}_by`]: by, reason: frame.reason }
  const columns = isCrisis
    ? crisisHandledColumns({ crisis_handled: mark || null })
    : callDoneColumns({ done: mark || null })
  callsStore.setColumns(callId, columns ?? {})
  return true
}

/**
 * The feed brings a call once, so marks that were missed are only in the service's call history. Owners and admins also see
 * possible crises on lines that they aren't on.
 */
async function readMissedMarks(): Promise<boolean> {
  const lines = linesService.list()
  const read = await Promise.all(
    lines.map(({ id, mine }) => callHistoryService.fetchMarks(id, mine === false ? 'crises' : 'all')),
  )
  return read.every(Boolean)
}

onSignal(['crisis_handled', 'call_done'], {
  run: (frame) => {
    const callId = textOrNull(frame.call_id)
    // Marks are queued per call, because some wait for a name lookup.
    return callId ? inTurn(callId, () => keepMark(frame, callId)) : readMissedMarks()
  },
  event: eventOfLine('calls'),
})
