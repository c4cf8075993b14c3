/*
 * Switches starting at login on or off and reports the resulting state. Windows keeps it as a
 * value in the registry; elsewhere it is a file in a folder that the session reads, a launch agent
 * on macOS and a desktop entry otherwise. In both ways the change comes first and the state is
 * then read back, so the answer reflects what is stored rather than what was asked.
 */
import { mkdir, readFile, rm, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'

import { desktopEntry, type App } from './desktopEntry.ts'
import type { System } from './system.ts'

const WINDOWS_KEY = 'HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Run'

/** Says whether the application starts with the person's session, after changing it if asked. */
export async function openAtLogin(system: System, app: App, set?: boolean): Promise<boolean> {
  if (system.platform === 'win32') return inRegistry(system, app, set)
  const file = startFile(system, app)
  if (set === true) {
    await mkdir(dirname(file.path), { recursive: true })
    await writeFile(file.path, file.content)
  }
  // Compared with false itself, since an omitted `set` only asks. With `force`, a file that is
  // already missing is no error.
  if (set === false) await rm(file.path, { force: true })
  // A missing or unreadable file reads as empty, which counts as not starting.
  const present = await readFile(file.path, 'utf8').catch(() => '')
  // Desktops turn an entry off by a line of their own.
  return present !== '' && !/^(Hidden=true|X-GNOME-Autostart-enabled=false)$/m.test(present)
}

function startFile({ platform, home }: System, app: App): { path: string; content: string } {
  if (platform === 'darwin') {
    return { path: join(home, 'Library/LaunchAgents', `${app.id}.plist`), content: launchAgent(app) }
  }
  // An empty variable counts as unset here, which ?? would not do.
  const configuration = process.env['XDG_CONFIG_HOME'] || join(home, '.config')
  return { path: join(configuration, 'autostart', `${app.id}.desktop`), content: desktopEntry(app, {}) }
}

function launchAgent({ id, command }: App): string {
  // The ampersand is replaced first, or those that the other two replacements bring in would be
  // escaped again.
  const text = (value: string) =>
    `<string>${value.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;')}</string>`
  return `<?xml version="1.0" encoding="UTF-8"?>
<plist version="1.0">
<dict>
  <key>Label</key>${text(id)}
  <key>ProgramArguments</key><array>${command.map(text).join('')}</array>
  <key>RunAtLoad</key><true/>
</dict>
</plist>
`
}

async function inRegistry({ run }: System, { name, command }: App, set?: boolean): Promise<boolean> {
  // Each part gets its own quotation marks, so a program path with spaces stays one argument.
  const line = command.map((part) => `"${part}"`).join(' ')
  if (set === true) await run('reg', 'add', WINDOWS_KEY, '/v', name, '/t', 'REG_SZ', '/d', line, '/f')
  // Deleting a value that doesn't exist fails, which is fine here: the query below decides the
  // answer.
  if (set === false) await run('reg', 'delete', WINDOWS_KEY, '/v', name, '/f').catch(() => {})
  return run('reg', 'query', WINDOWS_KEY, '/v', name).then(
    () => true,
    () => false,
  )
}
