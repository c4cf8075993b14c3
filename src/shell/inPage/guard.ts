// Runs in every frame, in a world of its own that the page's scripts can't reach: keeps the browser's keys and links from
// leading away from the page, and tells the main process what it can't see from outside.

declare const shellNotice: (text: string) => void
declare const shellKeys: { modified: string; plain: string; shifted: string }

const top = window === window.top

addEventListener(
  'keydown',
  (event) => {
    const key = event.key.toLowerCase()
    const modified = event.ctrlKey || event.metaKey
    const keys = modified ? (event.shiftKey ? shellKeys.shifted : shellKeys.modified) : shellKeys.plain
    if (keys.split(' ').includes(key)) event.preventDefault()
  },
  true,
)

function refuseNewWindow(event: MouseEvent) {
  const link = event.composedPath().find((node) => node instanceof HTMLAnchorElement)
  if (!link?.href || event.defaultPrevented || event.button === 2) return
  const elsewhere = link.target !== '' && link.target !== '_self'
  if (!elsewhere && !event.ctrlKey && !event.metaKey && !event.shiftKey && event.button !== 1) return
  event.preventDefault()
  if (event.isTrusted) shellNotice(`open ${link.href}`)
}
addEventListener('click', refuseNewWindow)
addEventListener('auxclick', refuseNewWindow)

if (top) {
  // Closing the window asks first, so that the main process can hide it instead.
  addEventListener('beforeunload', (event) => event.preventDefault())
  addEventListener('focus', () => shellNotice('focus'))
  // The page also loses the focus to a frame inside it.
  addEventListener('blur', () => setTimeout(() => document.hasFocus() || shellNotice('blur')))
}

export {}
