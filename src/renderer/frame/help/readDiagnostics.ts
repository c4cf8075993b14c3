/*
 * Builds the diagnostics report as text lines from the main process's record, the updater's status
 * and the state of calling.
 */
import { telnyxBridge } from '#renderer/calls/client/telnyxBridge.ts'
import { allowListed, diagnosticsLines } from '#shared/files/diagnosticsFields.ts'

function ringingLines() {
  const own = telnyxBridge.identityLines().map((line) => ({ ...line, via: 'own identity' }))
  const lineId = telnyxBridge.readyLineId()
  // A line that already rings through its own identity isn't listed a second time for the line
  // login.
  const onLineLogin = lineId && !own.some((line) => line.lineId === lineId)
  return onLineLogin ? [...own, { lineId, via: 'line login', ready: true }] : own
}

/** The report of this moment; rejects when the main process can't give its part. */
export async function readDiagnostics(): Promise<string[]> {
  const { help, updater } = window.kivo
  // A failed update status becomes null, so it can't cost the person the whole report.
  const [record, update] = await Promise.all([help.diagnostics(), updater.getStatus().catch(() => null)])
  const about = allowListed({ ...record, calling: record.signedIn ? ringingLines() : null })
  return diagnosticsLines(about, { online: navigator.onLine, update: update?.status ?? null })
}
