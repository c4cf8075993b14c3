// Runs in every frame, in a world of its own that the page's scripts can't reach: keeps the browser's keys, menus and
// links from leading away from the page, and tells the main process what it can't see from outside.

declare const shellNotice: (text: string) => void
/** Such as "f5" or "ctrl+shift+n". */
declare const shellKeys: string[]

function keepBrowserKeys(event: KeyboardEvent) {
  const held = (event.ctrlKey || event.metaKey ? 'ctrl+' : '') + (event.shiftKey ? 'shift+' : '')
  const keys = held + event.key.toLowerCase()
  if (shellKeys.includes(keys)) event.preventDefault()
  if (keys === 'ctrl+q' && event.isTrusted) shellNotice('quit')
}

/** A link that wants a window of its own, or is clicked as if it did. */
function refuseNewWindow(event: MouseEvent) {
  const link = event.composedPath().find((node) => node instanceof HTMLAnchorElement)
  if (!link?.href || event.defaultPrevented || event.button === 2) return
  const elsewhere = link.target !== '' && link.target !== '_self'
  if (!elsewhere && !event.ctrlKey && !event.metaKey && !event.shiftKey && event.button !== 1) return
  event.preventDefault()
  if (event.isTrusted) shellNotice(`open ${link.href}`)
}

/** Except on editable or selected text, the browser's context menu offers only navigation. */
function keepMenuForText(event: MouseEvent) {
  const [target] = event.composedPath()
  const writes = target instanceof HTMLElement && (target.isContentEditable || target.matches('input, textarea'))
  if (!writes && !isOnSelection(event)) event.preventDefault()
}

/** Beside the selected text, the menu is that of the page, and can save or reload it. */
function isOnSelection({ clientX: x, clientY: y }: MouseEvent): boolean {
  const selection = getSelection()
  if (!selection || selection.isCollapsed) return false
  const areas = [...selection.getRangeAt(0).getClientRects()]
  // The pointer's place is rounded down.
  return areas.some(({ left, right, top, bottom }) => x > left - 1 && x <= right && y > top - 1 && y <= bottom)
}

/** The browser would show a dropped file in place of the page. */
function refuseFile(event: DragEvent) {
  const forInput = event.target instanceof HTMLInputElement && event.target.type === 'file'
  if (event.dataTransfer?.types.includes('Files') && !forInput) event.preventDefault()
}

let inputToldAt = -Infinity

/** At most once a second: it only feeds the idle time. */
function tellOfInput({ isTrusted, timeStamp }: Event) {
  if (!isTrusted || timeStamp - inputToldAt < 1000) return
  inputToldAt = timeStamp
  shellNotice('input')
}

for (const type of ['keydown', 'pointerdown', 'pointermove', 'wheel'])
  addEventListener(type, tellOfInput, { capture: true, passive: true })
addEventListener('keydown', keepBrowserKeys, true)
addEventListener('click', refuseNewWindow)
addEventListener('auxclick', refuseNewWindow)
addEventListener('contextmenu', keepMenuForText)
addEventListener('dragover', refuseFile)
addEventListener('drop', refuseFile)

if (window === window.top) {
  // Closing the window asks first, so that the main process can hide it instead.
  addEventListener('beforeunload', (event) => event.preventDefault())
  addEventListener('focus', () => shellNotice('focus'))
  // A page that replaces another one in a focused window gets no event.
  if (document.hasFocus()) shellNotice('focus')
  // A printed page carries the address, and with it perhaps a client's number, also from a locked screen.
  let hash = ''
  const setHash = (next: string) => history.replaceState(history.state, '', location.pathname + next)
  addEventListener('beforeprint', () => {
    hash = location.hash
    setHash('')
  })
  addEventListener('afterprint', () => location.hash || setHash(hash))
  // The page also loses the focus to a frame inside it, and for a moment when its window returns.
  addEventListener('blur', () => setTimeout(() => document.hasFocus() || shellNotice('blur'), 100))
}

export {}
