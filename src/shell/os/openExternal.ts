import { spawn } from 'node:child_process'
import { isAbsolute } from 'node:path'

/** A browser that opens its first window keeps the opener running, so this long without a failure counts as success. */
const OPENED_MS = 3_000

/** The program that opens an address or a file with what the person has chosen for it. */
export function openerOf(platform: NodeJS.Platform, target: string): [program: string, ...args: string[]] {
  // Anything else could be an option of the program.
  if (!isAbsolute(target) && !URL.canParse(target)) throw new Error('NOT_AN_ADDRESS')
  if (platform === 'darwin') return ['open', target]
  if (platform === 'win32') return ['rundll32', 'url.dll,FileProtocolHandler', target]
  return ['xdg-open', target]
}

export function openExternal(platform: NodeJS.Platform, target: string): Promise<void> {
  return new Promise((opened, failed) => {
    const [program, ...args] = openerOf(platform, target)
    const opener = spawn(program, args, { detached: true, stdio: 'ignore' })
    const waited = setTimeout(opened, OPENED_MS)
    opener.on('error', failed)
    opener.on('exit', (code) => {
      clearTimeout(waited)
      if (code === 0) opened()
      else failed(new Error(`NOT_OPENED ${code}`))
    })
    opener.unref()
  })
}
