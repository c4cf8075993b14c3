/*
 * Ends the process when the application can't start, after telling the person why. An error is
 * matched by the code at the start of its message to a text that says what to do; each of the two
 * exported functions has its own fallback for errors without such a text. Both then go through the
 * same last step, which never returns.
 */
import { kivoConfig } from '#main/core/kivoConfig.ts'
import type { DesktopShell } from '#shell/api.ts'

import { otherNodeText } from './otherNode.ts'

const { appName } = kivoConfig
const WRITE_PROTECTED = `${appName} can’t write to its folder on this computer. Give your account the right to change it, then start ${appName} again.`
const REASONS: Record<string, string> = {
  BROWSER_NOT_FOUND: `${appName} shows its windows in Chromium, Chrome or Edge. Install one of them, then start ${appName} again.`,
  BROWSER_TOO_OLD: `This computer’s browser is too old to show ${appName}’s windows. Update it, then start ${appName} again.`,
  ENOSPC: `This computer’s disk is full. Make some room, then start ${appName} again.`,
  EACCES: WRITE_PROTECTED,
  EPERM: WRITE_PROTECTED,
  EROFS: WRITE_PROTECTED,
  INSTANCE_NOT_ANSWERING: `${appName} is already open with the same data, perhaps on another computer that shares your home folder. Quit it there, then start it here again.`,
  BROWSER_KEEPS_HISTORY: `This computer’s browser may not open private windows, so it would keep your clients’ data. Ask whoever manages this computer.`,
}

/** Errors of the file system begin with their code, and name the path after it. */
function reasonOf(error: unknown): string | undefined {
  // "ENOSPC: no space left on device" gives `ENOSPC`. A thrown value that isn't an Error gives no
  // code, and so no reason.
  const [code = ''] = error instanceof Error ? error.message.split(':') : []
  const path = error instanceof Error && 'path' in error ? `\n${String(error.path)}` : ''
  // The path follows on a line of its own, and only after a known reason.
  return REASONS[code] && REASONS[code] + path
}

/** There is no window to show the error in, so it goes to a desktop notification and the terminal. */
export async function endWithoutBrowser(shell: DesktopShell, error: unknown): Promise<never> {
  return tellAndEnd(shell, reasonOf(error) ?? `The browser that shows ${appName}’s windows didn’t start.`)
}

/** The start failed before there was a window. */
export function endWithoutStart(shell: DesktopShell, error: unknown): Promise<never> {
  const reason = error instanceof Error ? error.message : String(error)
  return tellAndEnd(
    shell,
    reasonOf(error) ??
      otherNodeText() ??
      `${appName} stopped while it started (${reason}). Start it again, or contact ${appName} support.`,
  )
}

/**
 * The terminal comes first, so the text is out even if the desktop shows nothing. A rejected
 * notification is ignored, because the process has to end with code 1 either way.
 */
async function tellAndEnd(shell: DesktopShell, text: string): Promise<never> {
  process.stderr.write(`${text}\n`)
  await shell.showError(`${appName} can’t start`, text).catch(() => {})
  return process.exit(1)
}
