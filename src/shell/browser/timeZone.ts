import type { BrowserHost } from './browserHost.ts'

const CHECK_MS = 60_000
const READ_ZONE = '({ name: Intl.DateTimeFormat().resolvedOptions().timeZone, offset: new Date().getTimezoneOffset() })'

/** Node stays in the time zone that it started in. The browser follows the computer's, so it is asked. */
export function followTimeZone(host: BrowserHost): void {
  async function follow() {
    const { result } = await host.mainWindow().session.send('Runtime.evaluate', {
      expression: READ_ZONE,
      returnByValue: true,
    })
    const { name, offset } = result.value as { name: string; offset: number }
    if (offset === new Date().getTimezoneOffset()) return
    // Any change of the variable makes Node look again, except on Windows, where it takes the name.
    process.env.TZ = name
    // Programs that are started from here would inherit it, and stay in that zone.
    delete process.env.TZ
  }
  // Without a browser, the next check will do.
  setInterval(() => void follow().catch(() => {}), CHECK_MS).unref()
}
