import type { Dialogs } from '#shell/desk.ts'

import type { BrowserHost } from './browserHost.ts'
import { createClipboard } from './clipboard.ts'
import { createFileDialogs } from './fileDialogs.ts'
import { createQuestionBox } from './questionBox.ts'

const PRINT_ORIGIN = 'https://print.invalid'
const PRINT_POLICY = "default-src 'none'; img-src data:; font-src data:; style-src 'unsafe-inline'"

export function createDialogs(host: BrowserHost): Dialogs {
  const ask = createQuestionBox(host)

  async function printHtml(html: string) {
    const headers = { 'Content-Type': 'text/html; charset=utf-8', 'Content-Security-Policy': PRINT_POLICY }
    const bounds = await host.mainWindow().bounds()
    const window = await host.openWindow({
      role: 'dialog',
      origin: PRINT_ORIGIN,
      bounds,
      answer: () => ({ headers, body: html }),
    })
    try {
      await window.load(`${PRINT_ORIGIN}/`)
      window.show()
      await window.session.send('Runtime.evaluate', { expression: 'print()', userGesture: true })
    } finally {
      window.destroy()
    }
  }

  return {
    ask,
    showError: async (title, text) => void (await ask({ message: title, detail: text, buttons: ['OK'] })),
    printHtml,
    ...createFileDialogs(host),
    ...createClipboard(host),
  }
}
