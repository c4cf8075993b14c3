/*
 * Builds the desk's dialogs around one browser host: errors are questions with a single button,
 * and printing goes through a temporary window of its own.
 */
import type { Dialogs } from '#shell/desk.ts'

import type { BrowserHost } from './browserHost.ts'
import { createClipboard } from './clipboard.ts'
import { createFileDialogs } from './fileDialogs.ts'
import { createQuestionBox } from './questionBox.ts'
import { unlessClosed } from './unlessClosed.ts'
import { wholeDocument } from './wholeDocument.ts'

const PRINT_ORIGIN = 'https://print.invalid'

export function createDialogs(host: BrowserHost): Dialogs {
  const openQuestion = createQuestionBox(host)
  // Without a `cancelButton` the last button's index stands in: 2 for three buttons, 0 for the
  // lone OK of `showError`. A `cancelButton` of 0 is kept.
  const ask: Dialogs['ask'] = (question) =>
    unlessClosed(openQuestion(question), question.cancelButton ?? question.buttons.length - 1)

  async function printHtml(html: string) {
    const { url, answer } = wholeDocument(PRINT_ORIGIN, html)
    const bounds = await host.mainWindow().bounds()
    const window = await host.openWindow({ role: 'dialog', origin: PRINT_ORIGIN, bounds, answer })
    try {
      await window.load(url)
      window.show()
      // Awaited, because `finally` destroys the window, which must not happen before the page has
      // answered.
      await window.session.send('Runtime.evaluate', { expression: 'print()', userGesture: true })
    } finally {
      // Also runs when loading or printing fails, and the error still reaches the caller.
      window.destroy()
    }
  }

  return {
    ask,
    showError: async (title, text) => void (await ask({ message: title, detail: text, buttons: ['OK'] })),
    printHtml: (html) => unlessClosed(printHtml(html), undefined),
    closeDialogs: host.closeDialogs,
    ...createFileDialogs(host),
    ...createClipboard(host),
  }
}
