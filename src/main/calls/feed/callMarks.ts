/*
 * Stores the marks that colleagues set on calls, as signals tell of them. Both kinds go through
 * one function, which builds a mark from the signal, has it turned into columns and writes them to
 * the call's row.
 */
import { memberName } from '#main/lines/memberName.ts'
import { eventOfLine } from '#main/lines/signal/signalRecords.ts'
import { onSignal } from '#main/lines/signal/signalRegistry.ts'
import { createInTurn } from '#shared/inTurn.ts'
import { textOrNull } from '#shared/read.ts'

import { callDoneColumns, crisisHandledColumns } from './callColumns.ts'
import { callsStore } from './callFeedService.ts'

const inTurn = createInTurn()

/** A colleague set or cleared a mark on a call. Marks are queued per call, because some wait for a name lookup. */
function keepMarks(
  name: 'crisis_handled' | 'call_done',
  flag: 'handled' | 'done',
  columnsOf: (mark: object | null) => Parameters<typeof callsStore.setColumns>[1] | null,
) {
  onSignal(name, {
    run: async (message) => {
      const callId = textOrNull(message.call_id)
      if (!callId) return true
      return inTurn(callId, async () => {
        // Only a strict `true` together with a time sets a mark. Anything else leaves `at` null,
        // so no name is looked up and `columnsOf` receives null, which stands for a cleared mark.
        const at = message[flag] === true ? textOrNull(message[`${flag}_at`]) : null
        const by = at && { name: await memberName(textOrNull(message[`${flag}_by_sub`])) }
        const mark = by && { [`${flag}_at`]: at, [`${flag}_by`]: by, reason: message.reason }
        callsStore.setColumns(callId, columnsOf(mark || null) ?? {})
        return true
      })
    },
    event: eventOfLine('calls'),
  })
}

keepMarks('crisis_handled', 'handled', (crisis_handled) => crisisHandledColumns({ crisis_handled }))
keepMarks('call_done', 'done', (done) => callDoneColumns({ done }))
