/*
 * Signs a person in through the browser: it gets a code, opens the portal and polls until there is
 * a decision, a timeout or a cancellation. One current flow, one timer and a count of starts are
 * shared by the functions. A poll schedules the next one only after its own answer, so the polls
 * of a flow don't overlap. Slow steps hold on to their own flow and compare it with the current
 * one, which may have been replaced while they waited.
 */
import { randomUUID } from 'node:crypto'

import { shortError, type LogEvent } from '#main/core/logEvent.ts'
import type { SignInAccount } from '#main/core/session/signInMemory.ts'
import type { AuthFlowStatus, DeviceCodeStart, DevicePollResult } from '#shared/account/session.ts'

import type { StartArgs } from './deviceSignIn.ts'

/**
 * In milliseconds: two hours and a quarter.
 */
const POLL_TIMEOUT_MS = 8_100_000
const MIN_INTERVAL_MS = 2000

/**
 * The interval is a length and pollUntil a point in time, both in milliseconds. The field expect
 * is set only when a known person signs in again, and it decides whether the lock is opened.
 */
interface AuthFlow {
  status: Exclude<AuthFlowStatus['status'], 'idle'>
  code: DeviceCodeStart
  requestId: string
  pollIntervalMs: number
  pollUntil: number
  expect?: SignInAccount
  lastError?: string
}

export interface AuthFlowDeps {
  deviceStart: (args: StartArgs) => Promise<DeviceCodeStart>
  devicePoll: (args: { deviceCode: string; expect?: SignInAccount }) => Promise<DevicePollResult>
  /** Rejects for an address that isn't the portal's. */
  openPortal: (url: string) => Promise<void>
  lastIdentity: () => Promise<SignInAccount | null>
  completed: (requestId: string) => void
  focusWindow: () => void
  /** The lock screen's own sign-in opens the lock. */
  openLock: () => void
  now: () => number
  info: LogEvent
}

/** At most one sign-in in the browser at a time, polled until the portal has decided. */
export function createAuthFlow(deps: AuthFlowDeps) {
  const { now, info } = deps
  let flow: AuthFlow | null = null
  // Belongs to the current flow only, as schedulePoll sets it for no other.
  let timer: NodeJS.Timeout | undefined
  // Grows with every start, so a start can see after its waits whether a newer one has begun.
  let starts = 0

  function getStatus(): AuthFlowStatus {
    if (!flow) return { status: 'idle', windowOpen: false, canResume: false }
    const { status, requestId, lastError, code } = flow
    if (status === 'aborted') return { status, windowOpen: false, canResume: true, requestId }
    return {
      status,
      windowOpen: false,
      canResume: status === 'pending',
      requestId,
      userCode: code.userCode,
      ...(status === 'error' ? { error: lastError ?? 'Authentication failed' } : {}),
    }
  }

  function end(one: AuthFlow, status: AuthFlow['status'], { reason, error }: { reason?: string; error?: string } = {}) {
    one.status = status
    if (error) one.lastError = error
    // A replaced flow may end late, and clearing the timer then would stop the polls of the newer
    // one.
    if (one === flow) clearTimeout(timer)
    if (reason) info('auth_flow_aborted', { reason })
  }

  // On failure the flow has already ended with the error, and false tells startFlow not to begin
  // polling.
  async function openPortal(one: AuthFlow): Promise<boolean> {
    try {
      await deps.openPortal(one.code.verificationUrl)
      return true
    } catch (error) {
      const message = error instanceof Error ? error.message : String(error)
      end(one, 'error', { reason: 'open_browser_failed', error: message })
      return false
    }
  }

  function schedulePoll(one: AuthFlow, extraMs = 0): void {
    // Makes a late call harmless: a flow that was replaced or has ended gets no further poll.
    if (one !== flow || one.status !== 'pending') return
    clearTimeout(timer)
    timer = setTimeout(() => void poll(one), one.pollIntervalMs + extraMs)
  }

  async function poll(one: AuthFlow): Promise<void> {
    // Checked before asking, so an expired flow sends no more requests.
    if (now() > one.pollUntil) return end(one, 'aborted', { reason: 'timeout' })
    let result: DevicePollResult
    try {
      result = await deps.devicePoll({ deviceCode: one.code.deviceCode, ...(one.expect ? { expect: one.expect } : {}) })
    } catch (error) {
      info('auth_flow_poll_retry', { reason: 'network', error: shortError(error) })
      // A network error keeps the flow and its interval, and pollUntil still limits how long this
      // goes on.
      return schedulePoll(one)
    }
    // Must stand before the check for pending, or an approval that crosses with a cancellation
    // would be lost. For a replaced flow, end changes only the old object and the newer one keeps
    // polling.
    if (result.status === 'authorized') {
      end(one, 'authorized')
      if (one.expect) deps.openLock()
      deps.completed(one.requestId)
      deps.focusWindow()
      info('auth_flow_completed', { request_id: one.requestId })
    } else if (one.status !== 'pending') {
      // Cancelled or replaced while the broker answered: only an approval still counts.
      return
    } else if (result.status === 'practice_selection_required') {
      end(one, result.status)
      deps.focusWindow()
    } else if (result.status === 'error') {
      end(one, 'error', { reason: 'error', error: result.error })
    } else {
      // A new interval holds for all later polls, but never falls below 2 seconds.
      if (result.interval !== undefined) one.pollIntervalMs = Math.max(MIN_INTERVAL_MS, result.interval * 1000)
      const slower = result.debug === 'slow_down' || result.debug === 'POLL_TOO_FAST'
      // Being told to slow down doubles just the next wait: with an interval of 5 seconds it is
      // 10, then 5 again.
      schedulePoll(one, slower ? one.pollIntervalMs : 0)
    }
  }

  async function startFlow({ reauth, ...args }: StartArgs & { reauth?: boolean } = {}): Promise<AuthFlowStatus> {
    clearTimeout(timer)
    // The old flow is marked before it is let go, so a poll still under way finds it aborted and
    // drops any answer but an approval.
    if (flow?.status === 'pending') flow.status = 'aborted'
    flow = null
    starts += 1
    const start = starts
    const requestId = randomUUID()
    const expect = reauth ? await deps.lastIdentity() : null
    // Stops before a code is asked for. No flow is stored, so getStatus says idle afterwards.
    if (reauth && !expect)
      return { status: 'error', windowOpen: false, canResume: false, error: 'no_previous_session', requestId }
    // Signing in again ignores the other arguments and asks for the practice of the last identity,
    // if it has one.
    const code = await deps.deviceStart(
      expect ? { mode: 'signin', ...(expect.practiceId ? { practiceId: expect.practiceId } : {}) } : args,
    )
    // Two quick clicks start two codes; only the newer one is shown and polled.
    if (start !== starts) return getStatus()
    // A missing interval counts as 2 seconds, and a shorter one is raised to that. The time limit
    // runs from the moment the code arrived.
    const one: AuthFlow = {
      status: 'pending',
      code,
      requestId,
      pollIntervalMs: Math.max(MIN_INTERVAL_MS, (code.interval ?? 2) * 1000),
      pollUntil: now() + POLL_TIMEOUT_MS,
      ...(expect ? { expect } : {}),
    }
    flow = one
    info('auth_flow_started', { request_id: requestId })
    // The first poll comes one interval after the portal was opened. If the flow was cancelled or
    // replaced meanwhile, schedulePoll does nothing.
    if (await openPortal(one)) schedulePoll(one)
    return getStatus()
  }

  async function resumeFlow(): Promise<AuthFlowStatus> {
    // Opens the same code's page again and leaves the timer alone, so polling goes on as before.
    // If the page can't be opened, the flow ends with an error.
    if (flow?.status === 'pending') await openPortal(flow)
    return getStatus()
  }

  function cancelFlow(): AuthFlowStatus {
    if (flow) end(flow, 'aborted', { reason: 'cancelled' })
    return getStatus()
  }

  return { startFlow, resumeFlow, getStatus, cancelFlow }
}
