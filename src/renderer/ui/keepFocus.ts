const CONTROLS = 'button, input, textarea, select, a[href], iframe, [tabindex]'

const controlsIn = (area: Element) =>
  [...area.querySelectorAll<HTMLElement>(CONTROLS)].filter((stop) => stop.tabIndex >= 0 && stop.checkVisibility())
const tabStopsIn = (area: Element) => controlsIn(area).filter((control) => !control.matches(':disabled'))

/** How long a page may be busy before the focus goes on without its disabled controls. */
const BUSY_MS = 2000

/** Returns the focus where the browser or the framework would drop it, which sends keyboard users back to the top. */
export function keepFocus(): void {
  refocusAfterBusy()
  goToNeighbour()
  leaveMenus()
  stayInPopovers()
}

/**
 * A control that is disabled while busy loses the focus. It gets the focus back once it is enabled again, unless the
 * focus has moved elsewhere.
 */
function refocusAfterBusy(): void {
  let last: HTMLElement | null = null
  document.addEventListener('focusin', ({ target }) => {
    last = target instanceof HTMLElement ? target : null
  })
  document.addEventListener('focusout', ({ target }) => {
    if (target instanceof HTMLElement && !target.matches(':disabled')) last = null
  })
  new MutationObserver(() => {
    if (last?.isConnected && !last.matches(':disabled') && document.activeElement === document.body)
      last.focus({ preventScroll: true })
  }).observe(document, { subtree: true, attributeFilter: ['disabled'] })
}

/**
 * A key often takes its own control away, as "Remove" does with its row. The focus then goes to the control that follows,
 * or to the one before. It stays away while the person types: their next space would press a button.
 */
function goToNeighbour(): void {
  let isPressed = false
  const press = ({ key, target }: KeyboardEvent) => {
    const inText = target instanceof Element && target.matches('input, textarea, [contenteditable="true"]')
    isPressed = key === 'Escape' || (!inText && (key === 'Enter' || key === ' '))
  }
  document.addEventListener('keydown', press, true)
  document.addEventListener('pointerdown', () => (isPressed = false), true)
  document.addEventListener('focusout', ({ target, relatedTarget }) => {
    if (!isPressed || relatedTarget || !(target instanceof HTMLElement) || !target.closest(AREA)) return
    // The browser tells of the removal just before it.
    const places = placesOf(target)
    const goOn = (waited = 0) => {
      if (target.isConnected || document.activeElement !== document.body) return
      // Many a page disables everything while it saves.
      if (waited < BUSY_MS && stopAt(places, controlsIn)?.matches(':disabled')) setTimeout(goOn, 100, waited + 100)
      else stopAt(places)?.focus()
    }
    if (!target.matches(':disabled')) return void setTimeout(goOn)
    // "Save" is busy first, and goes once the form is saved.
    const observer = new MutationObserver(() => {
      if (target.isConnected && document.activeElement === document.body) return
      observer.disconnect()
      setTimeout(goOn)
    })
    observer.observe(document, { subtree: true, childList: true })
  })
}

/** The focus never leaves these by itself. */
const AREA = 'main, [role="dialog"]'

export interface Place {
  parent: Element
  /** What stands before it, the nearest last. */
  before: Element[]
}

/** Where the control stands in each of the elements around it. */
export function placesOf(control: Element): Place[] {
  const parent = control.parentElement
  if (!parent) return []
  const siblings = [...parent.children]
  const place = { parent, before: siblings.slice(0, siblings.indexOf(control)) }
  return parent.matches(AREA) ? [place] : [place, ...placesOf(parent)]
}

export function stopAt(places: Place[], stopsIn = tabStopsIn): HTMLElement | undefined {
  for (const { parent, before } of places.filter((place) => place.parent.isConnected)) {
    const stops = stopsIn(parent)
    const last = before.findLast((sibling) => sibling.isConnected)
    const isPast = (stop: Element) => last?.compareDocumentPosition(stop) === Node.DOCUMENT_POSITION_FOLLOWING
    const found = (last ? stops.find(isPast) : stops[0]) ?? stops.at(-1)
    if (found) return found
  }
  return undefined
}

/**
 * The framework's menus stand at the end of the page, and close with the focus still in them. Escape leads back to the
 * button that opened the menu, and Tab to what follows that button.
 */
function leaveMenus(): void {
  const menuOf = (target: EventTarget | null) => (target instanceof Element ? target.closest('[role="menu"]') : null)
  let opener: HTMLElement | null = null
  document.addEventListener('focusin', ({ target, relatedTarget }) => {
    if (menuOf(target) && !menuOf(relatedTarget)) opener = relatedTarget instanceof HTMLElement ? relatedTarget : null
  })
  document.addEventListener('keydown', ({ key, target }) => {
    if ((key === 'Escape' || key === 'Tab') && menuOf(target)) opener?.focus({ preventScroll: true })
  })
}

/** A popover stands at the end of the page too. Until it is closed, Tab goes round in it, as in a dialog. */
function stayInPopovers(): void {
  document.addEventListener('keydown', (event) => {
    const { key, shiftKey, target } = event
    const popover = target instanceof Element ? target.closest('.ant-popover') : null
    // What stands in the page itself is left like the rest of the page.
    if (key !== 'Tab' || !popover || popover.closest('main')) return
    const controls = tabStopsIn(popover)
    const isLeaving = shiftKey
      ? !controls.includes(target as HTMLElement) || target === controls[0]
      : target === controls.at(-1)
    if (!isLeaving) return
    event.preventDefault()
    controls.at(shiftKey ? -1 : 0)?.focus()
  })
}
