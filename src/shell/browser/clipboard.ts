/*
 * Runs each clipboard call in a hidden page of its own, opened with both permissions and destroyed
 * afterwards, even on failure.
 */
import type { Dialogs } from '#shell/desk.ts'

import type { BrowserHost } from './browserHost.ts'

const ORIGIN = 'https://clipboard.invalid'

/** A hidden page may read and write the clipboard; the pages of the application may not read it. */
export function createClipboard(host: BrowserHost): Pick<Dialogs, 'readClipboard' | 'writeClipboard'> {
  async function run(expression: string): Promise<string> {
    const page = await host.openHidden(
      { origin: ORIGIN, answer: () => ({ headers: { 'Permissions-Policy': 'clipboard-read=(self)' }, body: '' }) },
      ['clipboard-read', 'clipboard-write'],
    )
    try {
      await page.load(`${ORIGIN}/`)
      // The clipboard API refuses a document without focus, and a hidden page gets none by itself.
      await page.session.send('Emulation.setFocusEmulationEnabled', { enabled: true })
      const { result, exceptionDetails } = await page.session.send('Runtime.evaluate', {
        expression: `navigator.clipboard.${expression}`,
        awaitPromise: true,
        userGesture: true,
      })
      // A rejected clipboard promise arrives as details in the reply, not as a failed send.
      if (exceptionDetails) throw new Error('CLIPBOARD_REFUSED')
      return String(result.value ?? '')
    } finally {
      page.destroy()
    }
  }

  return {
    readClipboard: () => run('readText()'),
    // Written as a JSON literal, quotes and line breaks in the text can't end the expression.
    writeClipboard: async (text) => void (await run(`writeText(${JSON.stringify(text)})`)),
  }
}
