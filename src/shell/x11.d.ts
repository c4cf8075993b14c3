// The parts of the X11 client that the shell uses; requests are named as in the protocol.
declare module 'x11' {
  /** Answering true says that the error was dealt with; else the client also emits it. */
  export type Done<T = void> = (error: Error | null, value: T) => true | void

  export interface X11Event {
    name: string
    /** Of the server's clock, in ms. */
    time: number
    /** A window, as far as the event has one. */
    wid: number
    /** Of key events: the key's place on the keyboard, and the modifiers held. */
    keycode: number
    buttons: number
    /** Of property events. */
    atom: number
  }

  export interface ScreenSaver {
    QueryInfo: (window: number, done: Done<{ idle: number }>) => void
  }

  export interface TestInput {
    KeyPress: number
    KeyRelease: number
    FakeInput: (kind: number, keycode: number, time: number, window: number, x: number, y: number) => void
  }

  export interface X11Client {
    stream: { on: (event: 'close', listener: () => void) => void }
    display: { min_keycode: number; max_keycode: number; resource_mask: number }
    /** The server's numbers of names. */
    atoms: Record<string, number>
    on: ((event: 'event', listener: (event: X11Event) => void) => void) &
      ((event: 'error' | 'end', listener: (error?: Error) => void) => void)
    require: ((extension: 'screen-saver', done: Done<ScreenSaver>) => void) &
      ((extension: 'xtest', done: Done<TestInput>) => void)
    terminate: () => void

    ChangeProperty: (
      mode: 0 | 1 | 2,
      window: number,
      property: number,
      type: number,
      unit: 8 | 16 | 32,
      values: number[] | Buffer,
    ) => void
    ChangeWindowAttributes: (window: number, values: { eventMask: number }) => void
    GetKeyboardMapping: (first: number, count: number, done: Done<number[][]>) => void
    GetProperty: (
      remove: 0 | 1,
      window: number,
      property: number,
      type: number,
      from: number,
      to: number,
      done: Done<{ type: number; data: Buffer }>,
    ) => void
    GetSelectionOwner: (selection: number, done: Done<number>) => void
    GrabKey: (
      window: number,
      ownerEvents: 0 | 1,
      modifiers: number,
      keycode: number,
      pointerMode: 0 | 1,
      keyboardMode: 0 | 1,
      done: Done,
    ) => void
    InternAtom: (onlyIfExists: boolean, name: string, done: Done<number>) => void
    MapWindow: (window: number) => void
    SendEvent: (window: number, propagate: 0 | 1, eventMask: number, event: Buffer) => void
    SetInputFocus: (window: number, revertTo: 0 | 1 | 2) => void
    SetSelectionOwner: (owner: number, selection: number, time: number) => void
    UngrabKey: (window: number, keycode: number, modifiers: number) => void
    UnmapWindow: (window: number) => void
  }

  const x11: {
    createClient: (done: (error: Error | null, display: { client: X11Client; screen: { root: number }[] }) => void) => {
      on: (event: 'error', listener: (error: Error) => void) => void
    }
    keySyms: Record<string, { code: number }>
  }
  export default x11
}
