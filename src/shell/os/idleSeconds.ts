import type { ScreenSaver } from 'x11'

import type { X11Display } from '#shell/x11Display.ts'

import type { Bus } from './bus.ts'
import type { System } from './system.ts'

const IDLE_MONITOR = {
  name: 'org.gnome.Mutter.IdleMonitor',
  path: '/org/gnome/Mutter/IdleMonitor/Core',
  interface: 'org.gnome.Mutter.IdleMonitor',
}

/** How long nobody has touched the keyboard or the mouse, or null where the system doesn't tell. */
export async function idleSeconds(
  { platform, run }: System,
  session: Bus | null,
  display: X11Display | null,
): Promise<number | null> {
  if (platform === 'darwin') {
    const nanoseconds = /"HIDIdleTime" = (\d+)/.exec(await run('ioreg', '-c', 'IOHIDSystem', '-d', '4'))
    return nanoseconds ? Math.floor(Number(nanoseconds[1]) / 1e9) : null
  }
  // Under Wayland the X server sees only what is typed into its own windows.
  const [told] = (await session?.call(IDLE_MONITOR, 'GetIdletime').catch(() => null)) ?? []
  if (told !== undefined) return Math.floor(Number(told) / 1000)
  if (!display) return null
  const { client, root, ask } = display
  const saver = await ask<ScreenSaver>((done) => client.require('screen-saver', done))
  const { idle } = await ask<{ idle: number }>((done) => saver.QueryInfo(root, done))
  return Math.floor(idle / 1000)
}
