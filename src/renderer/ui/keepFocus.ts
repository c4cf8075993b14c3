/**
 * A control that is disabled while its work runs loses the focus, and whoever works by keyboard starts over at the top.
 * Once it can be used again, it gets the focus back, unless that went elsewhere.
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
