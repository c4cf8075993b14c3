import type { DeskEvent } from '#shell/desk.ts'

import type { Bus } from './bus.ts'

const LOGIN = 'org.freedesktop.login1'
/** Desktops whose lock screens say when they go up and down. */
const LOCK_SCREENS = ['org.freedesktop', 'org.gnome', 'org.cinnamon', 'org.mate', 'org.xfce'].map(
  (maker) => `${maker}.ScreenSaver`,
)

/** Listens for suspend, and returns whether the system reports it. */
export async function watchSleep(system: Bus, tell: (event: DeskEvent) => void): Promise<boolean> {
  let told = false
  await system.watch(LOGIN, (served) => {
    told = served
  })
  await system.hear(`${LOGIN}.Manager`, 'PrepareForSleep', ([starting]) => tell(starting ? 'suspend' : 'resume'))
  await system.hear(`${LOGIN}.Session`, 'Lock', () => tell('lock-screen'))
  await system.hear(`${LOGIN}.Session`, 'Unlock', () => tell('unlock-screen'))
  return told
}

export async function watchLockScreen(session: Bus, tell: (event: DeskEvent) => void): Promise<void> {
  for (const lockScreen of LOCK_SCREENS) {
    await session.hear(lockScreen, 'ActiveChanged', ([up]) => tell(up ? 'lock-screen' : 'unlock-screen'))
  }
}

const TICK_MS = 10_000
const SLEPT_MS = 60_000

/** Where the system doesn't say that it sleeps, the clock does: it jumps while no timer runs. */
export function watchClockJump(now: () => number, tell: (event: DeskEvent) => void): () => void {
  let last = now()
  const timer = setInterval(() => {
    const slept = now() - last > SLEPT_MS
    last = now()
    if (!slept) return
    tell('suspend')
    tell('resume')
  }, TICK_MS)
  timer.unref()
  return () => clearInterval(timer)
}
