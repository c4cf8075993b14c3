const TAB_STOPS = 'button:enabled, input:enabled, textarea:enabled, select:enabled, a[href], [tabindex]'

/** Returns the focus where the browser or the framework would drop it, which sends keyboard users back to the top. */
export function keepFocus(): void {
  refocusAfterBusy()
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
    const controls = [...popover.querySelectorAll<HTMLElement>(TAB_STOPS)].filter(
      (control) => control.tabIndex >= 0 && control.checkVisibility(),
    )
    const isLeaving = shiftKey
      ? !controls.includes(target as HTMLElement) || target === controls[0]
      : target === controls.at(-1)
    if (!isLeaving) return
    event.preventDefault()
    controls.at(shiftKey ? -1 : 0)?.focus()
  })
}
