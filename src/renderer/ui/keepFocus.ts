/**
 * A control that is disabled while busy loses the focus, which sends keyboard users back to the top. It gets the focus
 * back once it is enabled again, unless the focus has moved elsewhere.
 */
export function keepFocus(): void {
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
