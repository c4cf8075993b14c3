import { within } from '#main/core/async/within.ts'
import { kivoConfig } from '#main/core/kivoConfig.ts'
import { CHECK_START } from '#shell/os/installation.ts'
import { showErrorPlainly } from '#shell/os/showErrorPlainly.ts'
import { createSystemDesk } from '#shell/os/systemDesk.ts'

import { otherNodeText } from './otherNode.ts'

/** Not every desktop says that a notice has been read. */
const SHOWN_MS = 20_000

/** For a program that can't even be loaded. */
export async function endWithoutProgram(error: unknown): Promise<never> {
  const { appName, appId } = kivoConfig
  const reason = error instanceof Error ? error.message : String(error)
  const text =
    otherNodeText() ?? `${appName} can’t be loaded (${reason}). Install it again, or contact ${appName} support.`
  process.stderr.write(`${text}\n`)
  // Then a running Kivo is only trying a new version, and this one's fault is no concern of the person.
  if (process.argv.includes(CHECK_START)) return process.exit(1)
  const desk = createSystemDesk({ name: appName, id: appId, icon: '', command: [] }, () => {})
  await desk.start().catch(() => {})
  await within(SHOWN_MS, showErrorPlainly(desk, `${appName} can’t start`, text)).catch(() => {})
  return process.exit(1)
}
