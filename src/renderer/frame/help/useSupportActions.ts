/*
 * Gives the support controls their actions and the state to show after them. Copying the
 * diagnostics, copying the address and opening the mail app go through one wrapper, which clears
 * the old error and turns a failure into the message for that action.
 */
import { useEffect, useState } from 'react'

import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'

import { SUPPORT_COPY } from './helpCopy.ts'
import { readDiagnostics } from './readDiagnostics.ts'
import { supportMailto } from './supportMail.ts'

const FLASH_MS = 3000

/** Copies and writes what support needs, and says for a moment what was copied. */
export function useSupportActions() {
  const [flash, setFlash] = useState<'diagnostics' | 'address' | null>(null)
  const [lastCopied, setLastCopied] = useState<string[] | null>(null)
  const [error, setError] = useState<string | null>(null)

  useEffect(() => {
    if (!flash) return
    // The cleanup cancels the old timer, so switching from one copied item to the other gives the
    // new one its full three seconds.
    const timer = window.setTimeout(() => setFlash(null), FLASH_MS)
    return () => window.clearTimeout(timer)
  }, [flash])

  async function attempt(work: () => Promise<void>, failed: string) {
    setError(null)
    try {
      await work()
    } catch {
      setError(failed)
    }
  }
  const { system } = window.kivo

  return {
    copied: flash === 'diagnostics',
    addressCopied: flash === 'address',
    lastCopied,
    error,
    copy: () =>
      void attempt(async () => {
        const lines = await readDiagnostics()
        // The state is set after the clipboard call succeeds, so a failed copy never shows as
        // copied.
        await system.copyToClipboard(lines.join('\n'))
        setLastCopied(lines)
        setFlash('diagnostics')
      }, SUPPORT_COPY.copyFailed),
    copyAddress: () =>
      void attempt(async () => {
        await system.copyToClipboard(kivoConfig.supportEmail)
        setFlash('address')
      }, SUPPORT_COPY.addressFailed),
    write: () => void attempt(() => system.openExternal(supportMailto()), SUPPORT_COPY.writeFailed),
  }
}
