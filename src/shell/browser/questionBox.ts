/*
 * Asks a question in a dialog window of its own and resolves to the index of the chosen button.
 * The window opens at a provisional height of 200, and its page sends back its height and the
 * answer as messages. Once the page has loaded, the window is placed over its parent or the main
 * window, and shown.
 */
import type { Rect } from '#shell/api.ts'
import type { Dialogs } from '#shell/desk.ts'
import { source as bridge } from '#shell/inPage/questionBox.ts?script'

import type { BrowserHost } from './browserHost.ts'

const ORIGIN = 'https://question.invalid'
const WIDTH = 440
const POLICY = "default-src 'none'; style-src 'unsafe-inline'"

/**
 * The default button is drawn last because of its order, whatever its index; the index still
 * follows the caller's array.
 */
const STYLE = `
  :root { color-scheme: light dark; --line: #d5d9de; --strong: #1f5f8b; --on-strong: #fff; font: 14px/1.45 system-ui, sans-serif }
  @media (prefers-color-scheme: dark) { :root { --line: #4a5058; --strong: #8cc4ea; --on-strong: #10202c } }
  body { margin: 0; padding: 24px 24px 20px; cursor: default; user-select: none }
  h1 { margin: 0; font-size: 16px; line-height: 1.35; font-weight: 600; text-wrap: balance }
  p { margin: 8px 0 0; opacity: .8; white-space: pre-line; overflow-wrap: anywhere; user-select: text }
  footer { display: flex; flex-wrap: wrap; justify-content: flex-end; gap: 8px; margin-top: 24px }
  button { font: inherit; min-width: 84px; min-height: 36px; padding: 6px 16px; border: 1px solid var(--line); border-radius: 8px;
    background: transparent; color: inherit }
  button[autofocus] { order: 1; border-color: var(--strong); background: var(--strong); color: var(--on-strong) }
  button:focus-visible { outline: 2px solid var(--strong); outline-offset: 2px }`

/** Asks in a small window of its own, as systems do. */
export function createQuestionBox(host: BrowserHost): Dialogs['ask'] {
  // With three buttons and no choice given, 0 is the default and 2 cancels. A single button is
  // both.
  return async ({ message, detail, buttons, defaultButton = 0, cancelButton = buttons.length - 1, parent }) => {
    const items = buttons.map((label, index) => {
      const marks = (index === defaultButton ? ' autofocus' : '') + (index === cancelButton ? ' data-cancel' : '')
      return `<button${marks}>${escaped(label)}</button>`
    })
    const body = `<!doctype html><title>${escaped(message)}</title><style>${STYLE}</style>
      <h1>${escaped(message)}</h1>${detail ? `<p>${escaped(detail)}</p>` : ''}<footer>${items.join('')}</footer>`
    const main = host.windows.find(({ role }) => role === 'main')
    const around = await (parent ?? main)?.bounds()

    let height = 200
    let answer = (_index: number) => {}
    // Only the first call settles the promise, so the window's closing after a click can't change
    // the answer.
    const answered = new Promise<number>((resolve) => (answer = resolve))
    const box = await host.openWindow(
      {
        role: 'dialog',
        origin: ORIGIN,
        bounds: inside(around ?? { x: 0, y: 0, width: WIDTH, height: 200 }, 200),
        bridge,
        answer: () => ({
          headers: { 'Content-Type': 'text/html; charset=utf-8', 'Content-Security-Policy': POLICY },
          body,
        }),
      },
      (_page, channel, [value]) => {
        if (channel === 'answer') answer(Number(value))
        else height = Number(value)
      },
    )
    box.on('closed', () => answer(cancelButton))
    try {
      await box.load(`${ORIGIN}/`)
      const [screen] = await host.workAreas()
      // Uses the height reported by now, or 200 if none has come. Without a window to lie over,
      // the first work area serves.
      box.setBounds(inside(around ?? screen ?? box.normalBounds(), height))
      box.show()
      return await answered
    } finally {
      box.destroy()
    }
  }
}

/** In the middle, and a little above it. */
function inside({ x, y, width, height: whole }: Rect, height: number): Rect {
  // Over a window of 1000 by 800 at 100, 50, a box 200 high gets x = 100 + 560 / 2 = 380 and y =
  // 50 + 600 / 3 = 250.
  return { x: Math.round(x + (width - WIDTH) / 2), y: Math.round(y + (whole - height) / 3), width: WIDTH, height }
}

function escaped(text: string): string {
  // One pass over the text, so the ampersands that it writes are not escaped again.
  return text.replace(/[&<>"]/g, (sign) => `&#${sign.charCodeAt(0)};`)
}
