import type { Dialogs } from '#shell/desk.ts'

import type { BrowserHost } from './browserHost.ts'
import { createClipboard } from './clipboard.ts'
import { createFileDialogs } from './fileDialogs.ts'
import { createQuestionBox } from './questionBox.ts'
import { wholeDocument } from './wholeDocument.ts'

const PRINT_ORIGIN = 'https://print.invalid'

export function createDialogs(host: BrowserHost): Dialogs {
  const ask = createQuestionBox(host)

  async function printHtml(html: string) {
    const { url, answer } = wholeDocument(PRINT_ORIGIN, html)
    const bounds = await host.mainWindow().bounds()
    const window = await host.openWindow({ role: 'dialog', origin: PRINT_ORIGIN, bounds, answer })
    try {
      await window.load(url)
      window.show()
      const printed = window.session.send('Runtime.evaluate', { expression: 'print()', userGesture: true })
      await printed.catch((error: unknown) => {
        // Whoever closes the window has closed its dialog, too.
        if (!String(error).endsWith('PAGE_GONE')) throw error
      })
    } finally {
      window.destroy()
    }
  }

  return {
    ask,
    showError: async (title, text) => void (await ask({ message: title, detail: text, buttons: ['OK'] })),
    printHtml,
    closeDialogs: host.closeDialogs,
    ...createFileDialogs(host),
    ...createClipboard(host),
  }
}
