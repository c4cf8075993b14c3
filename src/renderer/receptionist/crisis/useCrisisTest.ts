import { useState } from 'react'

import { useAction } from '#renderer/data/saving/useAction.ts'
import { crisisTestTimeoutMs, type CrisisConfig, type CrisisTestStatus } from '#shared/calls/crisis.ts'
import { usePolling } from '#ui/usePolling.ts'

import { crisisErrorText } from './crisisErrorText.ts'

const POLL_MS = 2000
const FAILED = 'Couldn’t start the test. No one was called. Try again.'
const UNKNOWN = 'Kivo can’t tell whether the test started. Phones may be ringing.'

export interface CrisisTest {
  id: string
  status: CrisisTestStatus
  /** Of the people who were on call when it started. */
  names: string[]
  allowanceMs: number
  deadline: number
  /** It takes longer than it should, and nobody asks any more. */
  slow: boolean
}

/** Calls everyone who is on call, and follows the test until it is done. A lost answer changes nothing. */
export function useCrisisTest(lineId: string) {
  const [test, setTest] = useState<CrisisTest | null>(null)
  const isRunning = !!test && test.status.status !== 'done' && !test.slow

  const start = useAction(
    async ({ oncall, ring_secs }: CrisisConfig) => {
      try {
        const { test_id: id } = await window.kivo.lines.startCrisisTest(lineId)
        const allowanceMs = crisisTestTimeoutMs(oncall.length, ring_secs)
        setTest({
          id,
          status: { status: 'running', results: [], contacts: oncall.length, current: 0 },
          names: oncall.map(({ name }) => name),
          allowanceMs,
          deadline: Date.now() + allowanceMs,
          slow: false,
        })
      } catch (error) {
        return { ok: false as const, message: crisisErrorText(error, FAILED, UNKNOWN) }
      }
    },
    { check: null, inline: true },
  )

  async function poll() {
    if (!test) return
    const answer = await window.kivo.lines.getCrisisTest(lineId, test.id).catch(() => null)
    setTest((current) => {
      // Of an earlier test, or from before it was done.
      if (current?.id !== test.id || current.status.status === 'done') return current
      const status = answer ?? current.status
      return { ...current, status, slow: status.status !== 'done' && Date.now() > current.deadline }
    })
  }
  usePolling(poll, POLL_MS, isRunning)

  function checkAgain() {
    setTest((current) => current && { ...current, slow: false, deadline: Date.now() + current.allowanceMs })
    void poll()
  }

  return { test, isRunning, starting: start.busy, error: start.error, start: start.attempt, checkAgain }
}
