import type { RingIdentityResult, SipCredentials } from '#shared/calls/calls.ts'
import { HOUR_MS } from '#shared/time/day.ts'

import {
  CLIENT_RECONNECT_GRACE_MS,
  CLIENT_REPLACE_DELAY_MS,
  DIAL_CONNECT_TIMEOUT_MS,
  type Connection,
  type OpenConnection,
} from './connection.ts'
import type { MainClient } from './mainClient.ts'
import { createQueue, createTimer, type Timer } from './timing.ts'
import { trace } from './trace.ts'

const MAX_RING_LINES = 10
const RING_RENEW_LEFT_MS = 6 * HOUR_MS
const RING_RENEW_CHECK_MS = HOUR_MS / 2
const RING_RETRY_MS = 60_000
const RING_RETRY_MAX = 10
const RING_RETRY_SLOW_MS = 300_000

interface RingEntry {
  lineId: string
  client: Connection
  sipUsername: string
  expiresAt: number
  startedAt: number
  /** How long a login may take once there is reason to check it. */
  patienceMs: number
  reconnectTimer: Timer
  renewRetryTimer: Timer
  renewFailures: number
}

interface RingClientsDeps {
  open: OpenConnection
  main: Pick<MainClient, 'setRingLine' | 'leaveLine' | 'checkLogin'>
  callInProgress: () => boolean
  hasCall: (client: Connection) => boolean
  drop: (client: Connection) => void
}

/** A failed request says nothing about the line, which has to go on ringing. */
const askIdentity = (lineId: string, refused?: boolean) =>
  window.kivo.callManager
    .ringIdentity(lineId, refused)
    .catch((): RingIdentityResult => ({ status: 'unavailable', transient: true, retry: false }))
const tellIdentityLines = (lineIds: string[]) => window.kivo.callManager.setIdentityLines(lineIds).catch(() => {})

async function chooseRingLine(lineIds: string[]): Promise<string | null> {
  const { shouldRing, isRingMode } = window.kivo.callManager
  for (const check of [shouldRing, isRingMode])
    for (const lineId of lineIds) if (await check(lineId).catch(() => false)) return lineId
  return null
}

/** Keeps a client logged in for every line on which this computer has a call identity of its own. */
export function createRingClients({ open, main, callInProgress, hasCall, drop }: RingClientsDeps) {
  const ringEntries = new Map<string, RingEntry>()
  const serially = createQueue()
  let remembered: string[] = []
  let retries = 0
  let generation = 0
  /** The lines have changed during a call, and some of their clients still have to. */
  let waitsForCall = false

  const retryTimer = createTimer(() => void reconcile())
  const renewalCheck = createTimer(checkRingRenewals)
  const ringEntryLive = (entry: RingEntry) => ringEntries.get(entry.lineId) === entry

  function startRingClient(lineId: string, creds: SipCredentials) {
    const old = ringEntries.get(lineId)
    const reconnectTimer = createTimer(() => {
      if (callInProgress()) reconnectTimer.start(CLIENT_REPLACE_DELAY_MS)
      else renewRingClient(entry)
    })
    const entry: RingEntry = {
      lineId,
      client: open(lineId, creds, {
        kind: 'ring_client',
        onReady: () => {
          reconnectTimer.cancel()
          entry.patienceMs = DIAL_CONNECT_TIMEOUT_MS
        },
        onLost: reconnectTimer.start,
      }),
      sipUsername: creds.sipUsername,
      expiresAt: creds.expiresAt ?? Date.now() + 24 * HOUR_MS,
      startedAt: performance.now(),
      patienceMs: old ? Math.min(old.patienceMs * 2, CLIENT_RECONNECT_GRACE_MS) : DIAL_CONNECT_TIMEOUT_MS,
      reconnectTimer,
      renewRetryTimer: createTimer(() => renewRingClient(entry)),
      renewFailures: 0,
    }
    ringEntries.set(lineId, entry)
    // Last, because a dial that waits for the line's client gives up when there is none.
    if (old) retireRingEntry(old)
  }

  function retireRingEntry(entry: RingEntry) {
    entry.reconnectTimer.cancel()
    entry.renewRetryTimer.cancel()
    if (ringEntryLive(entry)) ringEntries.delete(entry.lineId)
    entry.client.retire()
  }

  function renewRingClient(entry: RingEntry) {
    void serially(async () => {
      if (!ringEntryLive(entry)) return
      const answer = await askIdentity(entry.lineId, entry.client.loginRefused)
      if (!ringEntryLive(entry)) return
      if (callInProgress()) {
        // Nothing else would come back to a client that is down while its login still has hours left.
        if (!entry.client.ready) entry.reconnectTimer.start(CLIENT_REPLACE_DELAY_MS)
      } else if (answer.status === 'ok') startRingClient(entry.lineId, answer.creds)
      else if (answer.status === 'unavailable' && answer.transient) scheduleRingRenewRetry(entry)
      else {
        retireRingEntry(entry)
        void reconcile()
      }
    })
  }

  function scheduleRingRenewRetry(entry: RingEntry) {
    if (entry.renewRetryTimer.isPending()) return
    entry.renewRetryTimer.start(Math.min(RING_RETRY_MS * 2 ** entry.renewFailures, RING_RETRY_SLOW_MS))
    entry.renewFailures += 1
    trace('ring_client_renew_retry', { client: entry.client.number, code: entry.renewFailures })
  }

  function checkRingRenewals() {
    renewalCheck.start(RING_RENEW_CHECK_MS)
    if (callInProgress()) return
    for (const entry of ringEntries.values())
      if (!entry.renewRetryTimer.isPending() && entry.expiresAt - Date.now() < RING_RENEW_LEFT_MS)
        renewRingClient(entry)
  }

  /** Without line ids it takes those of the newest request. */
  function reconcile(lineIds?: string[]): Promise<void> {
    const started = generation
    const isCurrent = () => started === generation
    return serially(async () => {
      if (!isCurrent()) return
      if (lineIds) [remembered, retries] = [lineIds, 0]
      await startForLinesNow(remembered, isCurrent)
    })
  }

  async function startForLinesNow(lineIds: string[], isCurrent: () => boolean) {
    const kept = new Set<string>()
    const notLinked = new Set<string>()
    const refused = new Set<string>()
    const again = { afterCall: false, refused: false, transient: false }

    for (const lineId of lineIds.slice(0, MAX_RING_LINES)) {
      const answer = await askIdentity(lineId)
      if (!isCurrent()) return
      const entry = ringEntries.get(lineId)
      if (answer.status === 'ok') {
        kept.add(lineId)
        if (entry) entry.client.dropped = false
        if (entry?.sipUsername === answer.creds.sipUsername) continue
        if (callInProgress()) again.afterCall = true
        else {
          main.leaveLine(lineId)
          startRingClient(lineId, answer.creds)
        }
      } else if (answer.status === 'not_linked') {
        notLinked.add(lineId)
        again.refused = true
      } else if (answer.status === 'unavailable') {
        again.refused ||= answer.retry
        again.transient ||= answer.transient
        if (answer.transient && entry && entry.expiresAt > Date.now()) kept.add(lineId)
        if (!answer.transient && !answer.retry) refused.add(lineId)
      }
    }

    for (const entry of ringEntries.values()) {
      const { lineId, client } = entry
      if (kept.has(lineId)) continue
      // Whoever is no longer on a line must not go on being rung by it because they are talking on another.
      const isTheirs = lineIds.includes(lineId) && !refused.has(lineId)
      if (isTheirs ? callInProgress() : hasCall(client)) again.afterCall = true
      else retireRingEntry(entry)
      if (!isTheirs) drop(client)
    }

    await tellIdentityLines([...ringEntries.keys()])
    if (!isCurrent()) return
    trace('ring_identity', { status: ringEntries.size > 0 ? 'set' : 'none', code: ringEntries.size })
    if (ringEntries.size > 0) renewalCheck.start(RING_RENEW_CHECK_MS)
    else renewalCheck.cancel()
    scheduleRetry(again)

    const ringLine = await chooseRingLine(lineIds.filter((id) => !ringEntries.has(id) && !notLinked.has(id)))
    if (!isCurrent()) return
    trace('ring_line', { status: ringLine ? 'set' : 'none' })
    main.setRingLine(ringLine)
  }

  function scheduleRetry({ afterCall, refused, transient }: Record<'afterCall' | 'refused' | 'transient', boolean>) {
    retryTimer.cancel()
    waitsForCall = afterCall
    // Waiting for a call to end uses up no retry: a session on the phone outlasts all ten.
    if (afterCall) retryTimer.start(RING_RETRY_MS)
    else if ((refused || transient) && retries < RING_RETRY_MAX) {
      retries += 1
      retryTimer.start(RING_RETRY_MS)
    } else if (transient) retryTimer.start(RING_RETRY_SLOW_MS)
    else if (!refused) retries = 0
  }

  return {
    startForLines: (lineIds: readonly string[]) => reconcile([...lineIds]),
    clientOf: (lineId: string): Connection | null => ringEntries.get(lineId)?.client ?? null,
    afterCall: () => void (waitsForCall && reconcile()),
    identityLines: () => [...ringEntries.values()].map(({ lineId, client }) => ({ lineId, ready: client.ready })),
    /** Asks for each line's login again, and replaces the clients that are down. */
    checkLogins: () => {
      if (remembered.length === 0) return
      retries = 0
      main.checkLogin()
      for (const entry of ringEntries.values()) {
        if (entry.renewRetryTimer.isPending()) {
          entry.renewRetryTimer.cancel()
          renewRingClient(entry)
        } else if (!entry.client.ready) {
          // A login that has just begun may only be slow, and never end if it began anew each time.
          entry.reconnectTimer.start(Math.max(0, entry.startedAt + entry.patienceMs - performance.now()))
        } else if (!callInProgress()) void entry.client.check()
      }
      void reconcile()
    },
    destroy() {
      generation += 1
      for (const entry of ringEntries.values()) retireRingEntry(entry)
      renewalCheck.cancel()
      retryTimer.cancel()
      remembered = []
      retries = 0
      void tellIdentityLines([])
    },
  }
}
