/*
 * Starts a test call to the old number and asks for its state until it is settled.
 * `forwardingLineOf` first turns a stored line into the form the hook and the components use; the
 * hook then combines the stored state with its own run into one status, and reloads the lines
 * after a result.
 */
import { useState } from 'react'

import { useAction } from '#renderer/data/saving/useAction.ts'
import { nameOfLine } from '#renderer/lines/lineWords.ts'
import { forwardingState, type ForwardingState } from '#renderer/lines/routing/lineStatus.ts'
import { reloadServerLines } from '#renderer/lines/useServerLines.ts'
import { formatPhone } from '#shared/clients/phone.ts'
import type { ServerLine } from '#shared/lines/lines.ts'
import { useMounted } from '#ui/useMounted.ts'

const FORWARDING_POLL_MS = 3000
const MAX_POLLS = 20

/** Both numbers are in display form. */
export interface ForwardingLine {
  id: string
  name: string
  number: string
  forwardedFrom: string
  status: ForwardingState
}

/**
 * Null when the line has no forwarding state, which callers take as nothing to show.
 */
export function forwardingLineOf(line: ServerLine, now: number): ForwardingLine | null {
  const status = forwardingState(line, now)
  const [number, forwardedFrom] = [formatPhone(line.telnyx_number), formatPhone(line.forwarded_from?.number)]
  return status && { id: line.id, name: nameOfLine(line, 'This line'), number, forwardedFrom, status }
}

export type ForwardingCheck = ReturnType<typeof useForwardingCheck>

/** Has the service call the old number, and follows that call. Its result wins over the line's stored state. */
export function useForwardingCheck(line: ForwardingLine) {
  const isMounted = useMounted()
  const [own, setOwn] = useState<ForwardingState | null>(null)

  async function follow() {
    const { lineControls } = window.kivo
    const { id, ...started } = await lineControls.startForwardingCheck(line.id)
    let { status } = started
    // With 20 polls of 3000 ms, the check is given about 60 seconds of waiting; if the twentieth
    // answer is still `checking`, the next pass throws. A start that already brings a result skips
    // the loop.
    for (let polls = 0; status === 'checking'; polls++) {
      if (polls === MAX_POLLS) throw new Error('The check didn’t finish. Try again.')
      await new Promise((later) => window.setTimeout(later, FORWARDING_POLL_MS))
      // Ends the polling once the component is gone, leaving no result behind.
      if (!isMounted()) return
      status = (await lineControls.forwardingCheck(line.id, id)).status
    }
    setOwn(status)
    void reloadServerLines()
  }

  const { run, busy, error } = useAction(follow, {
    failure: 'Couldn’t check. Try again.',
    check: ['lines'],
    inline: true,
  })
  // The order matters: a new run hides the previous result, and a failed one shows `unchecked`
  // even if the line is stored as `works`.
  const status = busy ? 'checking' : error ? 'unchecked' : (own ?? line.status)
  // The wrapper keeps a click event from reaching `run` as an argument when it is used directly as
  // a handler.
  return { status, error, run: () => run(), ran: own !== null }
}
