import type { Frame } from '#shell/api.ts'
import type { X11Display } from '#shell/x11Display.ts'

const SUBSTRUCTURE = 0x18_0000
const REPLACE = 0
const PLACED_BY_USER = 1 << 0
const MINIMUM_SIZE = 1 << 4
const GRAVITY = 1 << 9
/** The place is the page's, not the frame's; otherwise the window wanders at each showing. */
const STATIC = 10
const FROM_A_PAGER = 2
const NO_WINDOW = 0
/** Holds the text that was marked last, for the middle mouse button. */
const PRIMARY = 1

export type X11Windows = NonNullable<Awaited<ReturnType<typeof createX11Windows>>>

/** What the browser's protocol can't do to a window on an X11 desktop. Null where nobody manages the windows. */
export async function createX11Windows({ client, root, ask }: X11Display) {
  const atoms = new Map<string, Promise<number>>()

  function atom(name: string): Promise<number> {
    const known = atoms.get(name) ?? ask<number>((done) => client.InternAtom(false, name, done))
    atoms.set(name, known)
    return known
  }

  async function numbersOf(window: number, property: string): Promise<number[]> {
    const name = await atom(property)
    const { data } = await ask<{ data: Buffer }>((done) => client.GetProperty(0, window, name, 0, 0, 10_000, done))
    return Array.from({ length: data.length >> 2 }, (_, at) => data.readUInt32LE(at * 4))
  }

  async function tellManager(window: number, message: string, ...values: number[]) {
    const event = Buffer.alloc(32)
    event.writeUInt8(33, 0)
    event.writeUInt8(32, 1)
    event.writeUInt32LE(window, 4)
    event.writeUInt32LE(await atom(message), 8)
    for (const [at, value] of values.entries()) event.writeUInt32LE(value, 12 + at * 4)
    client.SendEvent(root, 0, SUBSTRUCTURE, event)
  }

  const atomsOf = (names: string[]) => Promise.all(names.map((name) => atom(`_NET_WM_STATE_${name}`)))

  if ((await numbersOf(root, '_NET_SUPPORTING_WM_CHECK')).length === 0) return null
  const passing = await atomsOf(['HIDDEN', 'FOCUSED'])
  /** A desktop forgets these of a window that is withdrawn. */
  const statesOfHidden = new Map<number, number[]>()

  return {
    /** All windows of a process that the desktop manages, in the order in which they appeared. */
    ofProcess: async (pid: number): Promise<number[]> => {
      const windows = await numbersOf(root, '_NET_CLIENT_LIST')
      const owners = await Promise.all(windows.map((window) => numbersOf(window, '_NET_WM_PID').catch(() => [])))
      return windows.filter((_, at) => owners[at]?.[0] === pid)
    },
    frameOf: async (window: number): Promise<Frame> => {
      const [left = 0, right = 0, top = 0, bottom = 0] = await numbersOf(window, '_NET_FRAME_EXTENTS').catch(() => [])
      return { left, right, top, bottom }
    },
    /** No frame, above all others, not in the taskbar, from its next showing on. */
    makeCard: async (window: number) => {
      const hints = await atom('_MOTIF_WM_HINTS')
      client.ChangeProperty(REPLACE, window, hints, hints, 32, [2, 0, 0, 0, 0])
      statesOfHidden.set(window, await atomsOf(['ABOVE', 'SKIP_TASKBAR']))
    },
    /** Stays before the window that it belongs to, which waits for it. */
    makeDialog: async (window: number, owner: number) => {
      client.ChangeProperty(REPLACE, window, await atom('WM_TRANSIENT_FOR'), await atom('WINDOW'), 32, [owner])
      statesOfHidden.set(window, await atomsOf(['MODAL', 'SKIP_TASKBAR']))
    },
    /** Also keeps the window's place when it is hidden and shown again. */
    setMinSize: async (window: number, { width, height }: { width: number; height: number }) => {
      const [hints, type] = await Promise.all([atom('WM_NORMAL_HINTS'), atom('WM_SIZE_HINTS')])
      const values = Array.from({ length: 18 }, () => 0)
      values.splice(0, 1, PLACED_BY_USER | MINIMUM_SIZE | GRAVITY)
      values.splice(5, 2, width, height)
      values.splice(17, 1, STATIC)
      client.ChangeProperty(REPLACE, window, hints, type, 32, values)
    },
    /** Gone from the screen and the taskbar; the page runs on. */
    withdraw: async (window: number) => {
      const states = await numbersOf(window, '_NET_WM_STATE')
      if (!statesOfHidden.has(window))
        statesOfHidden.set(
          window,
          states.filter((state) => !passing.includes(state)),
        )
      client.UnmapWindow(window)
      const event = Buffer.alloc(32)
      event.writeUInt8(18, 0)
      event.writeUInt32LE(root, 4)
      event.writeUInt32LE(window, 8)
      client.SendEvent(root, 0, SUBSTRUCTURE, event)
    },
    /** As the button in the window's frame does. */
    close: (window: number) => tellManager(window, '_NET_CLOSE_WINDOW', 0, FROM_A_PAGER),
    /** A menu closes when its window loses the keyboard, which the window then gets back. */
    closeMenu: async (window: number) => {
      client.SetInputFocus(NO_WINDOW, 0)
      await tellManager(window, '_NET_ACTIVE_WINDOW', FROM_A_PAGER, 0, 0)
    },
    /** Text that is marked in this window's program can be pasted anywhere, also where the page no longer shows it. */
    forgetMarkedText: async (window: number) => {
      const holder = await ask<number>((done) => client.GetSelectionOwner(PRIMARY, done))
      // All windows of a program have ids that differ only in these bits.
      const programOf = (id: number) => (id & ~client.display.resource_mask) >>> 0
      if (programOf(holder) === programOf(window)) client.SetSelectionOwner(NO_WINDOW, PRIMARY, 0)
    },
    /** Without `activate` the keyboard stays where it is. */
    present: async (window: number, activate: boolean) => {
      const states = statesOfHidden.get(window)
      statesOfHidden.delete(window)
      if (states) client.ChangeProperty(REPLACE, window, await atom('_NET_WM_STATE'), await atom('ATOM'), 32, states)
      // A window that nobody has used at any time gets no focus when it appears.
      if (!activate)
        client.ChangeProperty(REPLACE, window, await atom('_NET_WM_USER_TIME'), await atom('CARDINAL'), 32, [0])
      client.MapWindow(window)
      if (activate) await tellManager(window, '_NET_ACTIVE_WINDOW', FROM_A_PAGER, 0, 0)
    },
  }
}
