import { shortError, type LogEvent } from '#main/core/logEvent.ts'
import type { OwnLinkProgress, OwnLinkRequest } from '#shared/account/deviceLinks.ts'
import { HOUR_MS } from '#shared/time/day.ts'
import { textOrNull } from '#shared/values/read.ts'

export const BACKGROUND_POLL_MS = 30_000
export const BACKGROUND_REQUEST_MAX_MS = 25 * HOUR_MS
export const BACKGROUND_RETRY_MS = 10_000

const ENDED = ['consumed', 'denied', 'expired']

export interface BackgroundLinkRequestDeps {
  /** Whether a request in the background is wanted now. */
  waiting: () => boolean
  /** The person and practice that the request is for. */
  identity: () => Promise<string | null>
  requestOwn: () => Promise<Pick<OwnLinkRequest, 'request_id' | 'verification_code'>>
  pollOwn: (requestId: string) => Promise<Pick<OwnLinkProgress, 'status' | 'request'>>
  onCodeChanged: () => void
  now: () => number
  setTimer: (work: () => void, ms: number) => NodeJS.Timeout
  clearTimer: (timer: NodeJS.Timeout) => void
  info: LogEvent
  warn: LogEvent
  pollMs: number
  maxMs: number
  retryMs: number
}

interface Flight {
  requestId: string | null
  /** Whoever approves compares it with the one that this computer shows. */
  code: string | null
  timer: NodeJS.Timeout | null
  stopped: boolean
  identity: string | null
  startedAt: number
}

/** Asks for an invited member's keys while they already use Kivo: one request at a time, polled until it is answered. */
export function createBackgroundLinkRequest(deps: BackgroundLinkRequestDeps) {
  const { waiting, info, warn, pollMs, maxMs, retryMs } = deps
  let current: Flight | null = null
  let retry: NodeJS.Timeout | null = null

  const identity = () => deps.identity().catch(() => null)
  const notStarted = { started: false }

  function end(flight: Flight): void {
    flight.stopped = true
    if (flight.timer) deps.clearTimer(flight.timer)
    flight.timer = null
    if (current === flight) current = null
    showCode(flight, null)
  }

  function showCode(flight: Flight, code: string | null): void {
    if (flight.code === code) return
    flight.code = code
    deps.onCodeChanged()
  }

  /** The screens ask once, when they open. Without a later try, a colleague would wait for keys that nobody heard of. */
  function startLater(): void {
    if (retry) deps.clearTimer(retry)
    retry = deps.setTimer(() => void start(), retryMs)
  }

  async function start(): Promise<{ started: boolean }> {
    if (!waiting()) return notStarted
    if (current && !(await replaced(current))) return notStarted
    const flight: Flight = { requestId: null, code: null, timer: null, stopped: false, identity: null, startedAt: 0 }
    current = flight
    const isCurrent = () => !flight.stopped && current === flight

    const asker = await identity()
    if (!asker || !isCurrent()) {
      end(flight)
      return notStarted
    }
    flight.identity = asker
    try {
      const { request_id, verification_code } = await deps.requestOwn()
      if (!isCurrent()) return notStarted
      flight.requestId = request_id
      showCode(flight, textOrNull(verification_code))
      flight.startedAt = deps.now()
      pollLater(flight)
      info('device_link_background_request_started', { request_id })
      return { started: true }
    } catch (error) {
      end(flight)
      warn('device_link_background_request_failed', { error: shortError(error) })
      if (waiting()) startLater()
      return notStarted
    }
  }

  /** Whether a pending request belonged to someone else and was dropped. */
  async function replaced(flight: Flight): Promise<boolean> {
    if (!flight.identity) return false
    const now = await identity()
    if (current !== flight || !now || now === flight.identity) return false
    info('device_link_background_request_replaced')
    end(flight)
    return waiting()
  }

  function pollLater(flight: Flight): void {
    flight.timer = deps.setTimer(() => void poll(flight), pollMs)
  }

  async function poll(flight: Flight): Promise<void> {
    flight.timer = null
    if (flight.stopped) return
    if ((await identity()) !== flight.identity) return end(flight)
    if (flight.stopped || !flight.requestId) return
    // Other answers of the service may tell of the approval first, but only the request itself brings the line keys.
    const isLast = !waiting()
    const answer = await deps.pollOwn(flight.requestId).catch(() => null)
    if (flight.stopped) return
    const status = answer?.status
    // The service changes it from time to time.
    const code = textOrNull(answer?.request.verification_code)
    if (code) showCode(flight, code)
    const hasEnded = !!status && ENDED.includes(status)
    if (!hasEnded && !(isLast && status) && deps.now() - flight.startedAt <= maxMs) return pollLater(flight)
    end(flight)
    if (hasEnded) info('device_link_background_request_done', { status })
    // Whoever could approve may be away for the weekend, and would find no request on Monday.
    if (waiting() && status !== 'denied' && status !== 'consumed') startLater()
  }

  return {
    start,
    startLater,
    stop: (): void => {
      if (retry) deps.clearTimer(retry)
      retry = null
      if (current) end(current)
    },
    current: () => current?.requestId ?? null,
    code: () => (waiting() ? (current?.code ?? null) : null),
  }
}
