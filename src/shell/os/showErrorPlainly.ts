import type { Desk } from '#shell/desk.ts'

import { thisSystem } from './system.ts'

const READ_WITHIN_MS = 10_000
const ALERT = 'on run argv\ndisplay alert (item 1 of argv) message (item 2 of argv) as critical\nend run'

/** For when no browser can draw a box. Resolves when the words have been read, or can't be shown. */
export async function showErrorPlainly(desk: Pick<Desk, 'notify'>, title: string, text: string): Promise<void> {
  if (thisSystem.platform === 'darwin') return void (await thisSystem.run('osascript', '-e', ALERT, title, text))
  await new Promise<void>((read) => {
    desk.notify({ title, body: text }, ({ kind }) => {
      // Some desktops take a notice away as soon as its program has ended.
      if (kind === 'shown') setTimeout(read, READ_WITHIN_MS)
      else read()
    })
  })
}
