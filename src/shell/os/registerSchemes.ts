import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'

import { desktopEntry, type App } from './desktopEntry.ts'
import type { System } from './system.ts'

/** Makes the application the one that opens links such as "kivo://home". On macOS its bundle declares them instead. */
export async function registerSchemes({ platform, home, run }: System, app: App, schemes: string[]): Promise<void> {
  if (platform === 'linux') {
    const types = schemes.map((scheme) => `x-scheme-handler/${scheme}`)
    const folder = join(process.env['XDG_DATA_HOME'] || join(home, '.local/share'), 'applications')
    const file = `${app.id}.desktop`
    await mkdir(folder, { recursive: true })
    await writeFile(join(folder, file), desktopEntry(app, { MimeType: `${types.join(';')};` }))
    await run('xdg-mime', 'default', file, ...types)
  }
  if (platform === 'win32') {
    const command = [...app.command, '%1'].map((part) => `"${part}"`).join(' ')
    for (const scheme of schemes) {
      const key = `HKCU\\Software\\Classes\\${scheme}`
      await run('reg', 'add', key, '/ve', '/d', `URL:${app.name}`, '/f')
      await run('reg', 'add', key, '/v', 'URL Protocol', '/d', '', '/f')
      await run('reg', 'add', `${key}\\shell\\open\\command`, '/ve', '/d', command, '/f')
    }
  }
}
