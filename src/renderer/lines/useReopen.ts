/*
 * Reopens a closed line, and lets a failed call count as done if a new read of the lines shows
 * this one without an active closure.
 */
import { failureOf } from '#renderer/data/reading/failure.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { activeClosure } from '#shared/lines/lineRouting.ts'

import { showLineChange } from './useServerLines.ts'

async function reopen(lineId: string): Promise<void> {
  const { lineControls } = window.kivo
  try {
    await lineControls.reopen(lineId)
  } catch (error) {
    if (failureOf(error).kind !== 'unknown') throw error
    const lines = await lineControls.all().catch(() => [])
    // A failed read gives an empty list, so it proves nothing, and the first error is thrown.
    if (!lines.some(({ id, closure }) => id === lineId && !activeClosure(closure, Date.now()))) throw error
  }
}

export const useReopen = () =>
  useAction(reopen, {
    failure: 'Couldn’t open the line. Try again.',
    check: ['lines'],
    inline: true,
    keyOf: (lineId) => lineId,
    onDone: (_answer, lineId) => showLineChange(lineId, { closure: null }),
  })
