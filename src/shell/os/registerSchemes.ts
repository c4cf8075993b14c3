import { existsSync } from 'node:fs'
import { mkdir, readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'

import { desktopEntry, type App } from './desktopEntry.ts'
import type { System } from './system.ts'

const mimeType = (scheme: string) => `x-scheme-handler/${scheme}`
const registryKey = (scheme: string) => `HKCU\\Software\\Classes\\${scheme}`
const entryFile = ({ id }: App) => `${id}.desktop`
const windowsCommand = ({ command }: App) => [...command, '%1'].map((part) => `"${part}"`).join(' ')

/** Makes the application the one that opens links such as "kivo://home". On macOS its bundle declares them instead. */
export async function registerSchemes({ platform, home, run }: System, app: App, schemes: string[]): Promise<void> {
  if (platform === 'linux') {
    const types = schemes.map(mimeType)
    const folder = join(process.env['XDG_DATA_HOME'] || join(home, '.local/share'), 'applications')
    await mkdir(folder, { recursive: true })
    await writeFile(join(folder, entryFile(app)), desktopEntry(app, { MimeType: `${types.join(';')};` }))
    await run('xdg-mime', 'default', entryFile(app), ...types)
  }
  if (platform === 'win32') {
    for (const scheme of schemes) {
      const key = registryKey(scheme)
      await run('reg', 'add', key, '/ve', '/d', `URL:${app.name}`, '/f')
      await run('reg', 'add', key, '/v', 'URL Protocol', '/d', '', '/f')
      await run('reg', 'add', `${key}\\shell\\open\\command`, '/ve', '/d', windowsCommand(app), '/f')
    }
  }
}

/** False when the scheme's links open another application, or none. */
export async function forgetScheme({ platform, home, run }: System, app: App, scheme: string): Promise<boolean> {
  if (platform === 'linux') {
    // xdg-mime can replace a choice in this file, but not take it back.
    const choices = join(process.env['XDG_CONFIG_HOME'] || join(home, '.config'), 'mimeapps.list')
    if (!existsSync(choices)) return false
    const lines = (await readFile(choices, 'utf8')).split('\n')
    const others = lines.filter((line) => line.replace(/;$/, '') !== `${mimeType(scheme)}=${entryFile(app)}`)
    if (others.length === lines.length) return false
    await writeFile(choices, others.join('\n'))
    return true
  }
  if (platform === 'win32') {
    const key = registryKey(scheme)
    // A missing key is an error too.
    const command = await run('reg', 'query', `${key}\\shell\\open\\command`, '/ve').catch(() => '')
    if (!command.includes(windowsCommand(app))) return false
    await run('reg', 'delete', key, '/f')
    return true
  }
  return false
}
