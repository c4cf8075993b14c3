/*
 * Writes the call client's traces to the log, cut down to listed fields with short or small
 * values. A message passes the sender check first, then the event name's pattern, then the filter
 * on each field; failing either of the first two drops it whole.
 */
import type { DesktopShell } from '#shell/api.ts'

import { isTrustedIpcSender } from './senderGuard.ts'

const TRACE_FIELDS = [
  'client',
  'call_id',
  'state',
  'cause',
  'cause_code',
  'sip_code',
  'sip_reason',
  'name',
  'code',
  'status',
] as const

interface CallTrace {
  event: string
  meta: Record<string, unknown>
}

/** What the calls' client may write to the log: short words and small numbers, never what looks like a phone number. */
export function sanitizeCallTrace(event: unknown, meta: unknown): CallTrace | null {
  if (typeof event !== 'string' || !/^[a-z_]{1,40}$/.test(event)) return null
  // An array, null or plain value counts as no fields, so the event is still logged, with empty
  // `meta`.
  const fields = typeof meta === 'object' && meta !== null && !Array.isArray(meta) ? meta : {}
  const kept = TRACE_FIELDS.map((name) => [name, (fields as Record<string, unknown>)[name]] as const)
  // Listed fields that weren't sent are undefined here, and the filter removes them too.
  return { event, meta: Object.fromEntries(kept.filter(([, value]) => isHarmless(value))) }
}

function isHarmless(value: unknown): boolean {
  // NaN and the infinities fail this comparison.
  if (typeof value === 'number') return Math.abs(value) < 1_000_000
  if (typeof value === 'string') return value.length <= 80 && !/\d{7}/.test(value)
  return typeof value === 'boolean'
}

export function listenForCallTraces(
  shell: Pick<DesktopShell, 'listen'>,
  log: (event: string, meta: Record<string, unknown>) => void,
): void {
  shell.listen('call:webrtc-trace', (from, event, meta) => {
    const trace = isTrustedIpcSender(from) ? sanitizeCallTrace(event, meta) : null
    if (trace) log(`webrtc_${trace.event}`, trace.meta)
  })
}
