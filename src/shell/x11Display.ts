import x11, { type Done, type X11Client } from 'x11'

export interface X11Display {
  client: X11Client
  root: number
  /** Makes a promise of a request: `ask((done) => client.InternAtom(false, 'WM_STATE', done))`. */
  ask: <T>(request: (done: Done<T>) => void) => Promise<T>
}

/** A connection to the X server that draws this desktop, or null where there is none. */
export async function openX11(): Promise<X11Display | null> {
  if (!process.env['DISPLAY']) return null
  return new Promise((opened) => {
    const connection = x11.createClient((error, display) => {
      const root = display?.screen[0]?.root
      opened(error || root === undefined ? null : { client: display.client, root, ask })
    })
    // Errors of single requests reach whoever asked; without a listener the others would end the process.
    connection.on('error', () => opened(null))
  })
}

const ask: X11Display['ask'] = (request) =>
  new Promise((resolve, reject) => {
    request((error, value) => {
      if (error) reject(error)
      else resolve(value)
      return true
    })
  })
