import { allowListed, diagnosticsLines } from '#shared/diagnosticsFields.ts'

/** The report of this moment; rejects when the main process can't give its part. */
export async function readDiagnostics(): Promise<string[]> {
  const { help, updater } = window.kivo
  const [record, update] = await Promise.all([help.diagnostics(), updater.getStatus().catch(() => null)])
  // Which lines ring here is known to the call client alone, and there is none yet: that reads "unknown".
  const about = allowListed({ ...record, calling: null })
  return diagnosticsLines(about, { online: navigator.onLine, update: update?.status ?? null })
}
