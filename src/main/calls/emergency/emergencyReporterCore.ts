/*
 * Queues a report for each emergency dial and sends it until the service accepts it, refuses it
 * for good or it is a day old. A dial goes through dialled, which stores the entry and then runs
 * flush; flush sends what is pending, stores the rest and plans the next pass. The queue and the
 * single timer are shared by these steps. The disk is read only once, at the first use of the
 * queue.
 */
import { randomBytes } from 'node:crypto'

import type { ApiResponse } from '#main/core/api/makeClient.ts'
import { idInPath } from '#main/core/api/paths.ts'
import { succeeded } from '#main/core/api/succeeded.ts'
import { warnOf, type LogEvent } from '#main/core/logEvent.ts'
import { DAY_MS } from '#shared/time/day.ts'
import { oneMoreRun } from '#shared/values/oneMoreRun.ts'
import { listOf, numberOrNull, recordOf, textOf, textOrNull } from '#shared/values/read.ts'

const REPORT_MAX_AGE_MS = DAY_MS
const RETRY_DELAYS_MS = [15_000, 60_000, 300_000, 900_000]
const QUEUE_LIMIT = 20
const EVENT_ID = /^[A-Za-z0-9_-]{8,80}$/
/** Sending the same report again can't change these answers. */
const DROPPED = [400, 403, 404, 422]

export interface EmergencyReportEntry {
  /** The service alerts the practice once per id, however often the report arrives. */
  event_id: string
  number: string
  line_id: string
  device_id: string | null
  at: number
  attempts: number
}

export interface EmergencyReporterDeps {
  request: (path: string, call: { method: string; body: object }) => Promise<ApiResponse>
  deviceId: () => Promise<string | null>
  load: () => unknown
  save: (entries: EmergencyReportEntry[]) => Promise<void>
  now: () => number
  log: LogEvent
}

/**
 * New dials and rows from disk pass the same check, so a damaged row is skipped rather than sent.
 */
function entryFrom(value: unknown): EmergencyReportEntry | null {
  const row = recordOf(value)
  const [event_id, number, line_id] = [textOf(row.event_id), textOf(row.number), textOf(row.line_id)]
  const at = numberOrNull(row.at)
  if (!EVENT_ID.test(event_id) || !/^\d{3}$/.test(number) || !line_id || at === null) return null
  return {
    event_id,
    number,
    line_id,
    device_id: textOrNull(row.device_id),
    at,
    attempts: numberOrNull(row.attempts) ?? 0,
  }
}

/**
 * Attempts 1 to 4 wait 15 seconds, 1, 5 and 15 minutes, and later ones stay at 15. An entry not
 * yet tried counts as 1.
 */
const retryDelay = ({ attempts }: EmergencyReportEntry) =>
  RETRY_DELAYS_MS[Math.min(Math.max(attempts, 1), RETRY_DELAYS_MS.length) - 1] ?? 0

/** Tells the service of every emergency dial, so that it alerts the practice. Reports wait on disk until delivered. */
export function createEmergencyReporter({ request, deviceId, load, save, now, log }: EmergencyReporterDeps) {
  // The queue lives in memory and is mirrored to disk: a full disk must not keep the alert from going out.
  let queue: EmergencyReportEntry[] | null = null
  let planned: NodeJS.Timeout | undefined

  function pending(): EmergencyReportEntry[] {
    queue ??= listOf(load()).flatMap((value) => entryFrom(value) ?? [])
    // These are the queue's own objects, not copies: flush raises their attempts and compares them
    // by identity. Beyond the limit the oldest go first.
    return queue.filter(({ at }) => now() - at < REPORT_MAX_AGE_MS).slice(-QUEUE_LIMIT)
  }

  function store(entries: EmergencyReportEntry[]): Promise<void> {
    // Memory comes first, so a failed save still leaves the entry to be sent.
    queue = entries
    return save(pending()).catch(warnOf(log, 'emergency_report_store_failed'))
  }

  const post = (path: string, body: object) =>
    request(path, { method: 'POST', body }).catch(() => ({ status: 0, data: null }))

  /** Whether the entry is settled. */
  async function send({ event_id, number, line_id, device_id, attempts }: EmergencyReportEntry): Promise<boolean> {
    let response = await post('/practice/emergency-dialled', {
      number,
      event_id,
      source: 'desktop_sip',
      line_id,
      device_id,
    })
    if (response.status === 404) {
      // The event id stays the same, so that the practice isn't alerted twice.
      response = await post(`/lines/${idInPath(line_id)}/emergency-dialled`, { number, event_id })
      log('emergency_report_fallback', { event_id, line_id, status: response.status })
    }
    // Any other failure, such as 401, 500 or the 0 of a request that never got through, keeps the
    // entry for a retry.
    if (!succeeded(response) && !DROPPED.includes(response.status)) return false
    const event = succeeded(response) ? 'emergency_report_sent' : 'emergency_report_dropped'
    log(event, { event_id, line_id, code: number, attempts: attempts + 1 })
    return true
  }

  const flush = oneMoreRun(async () => {
    const settled = new Set<EmergencyReportEntry>()
    let retried = 0
    for (const entry of pending()) {
      // After a purge the session is another practice's.
      if (!queue?.includes(entry)) continue
      if (await send(entry)) settled.add(entry)
      else {
        entry.attempts += 1
        retried += 1
      }
    }
    // The queue is read afresh, as a dial may have joined it during the requests. After a purge it
    // is empty, and nothing is written.
    if (queue?.length) await store(pending().filter((entry) => !settled.has(entry)))
    if (retried > 0) log('emergency_report_retry', { count: retried })

    stop()
    const delays = pending().map(retryDelay)
    // One timer serves the whole queue, so the shortest delay sets the time for all entries. Being
    // unref'd, it doesn't keep the process alive.
    if (delays.length > 0) planned = setTimeout(() => void flush(), Math.min(...delays)).unref()
  })

  async function dialled({ code, lineId }: { code: string; lineId: string }): Promise<string | null> {
    const event_id = `dsk_${randomBytes(12).toString('hex')}`
    const device_id = await deviceId().catch(() => null)
    const entry = entryFrom({ event_id, number: code, line_id: lineId, device_id, at: now() })
    if (!entry) return null
    // Stored before the first request, so that a crash while sending doesn't lose the report.
    await store([...pending(), entry])
    log('emergency_report_queued', { event_id, line_id: lineId, code })
    await flush()
    return event_id
  }

  function stop(): void {
    clearTimeout(planned)
  }

  /** The file was purged with the practice's data. */
  function forget(): void {
    stop()
    // Empty rather than null, or pending would load the file again.
    queue = []
  }

  return { dialled, flush, pending, stop, forget }
}
