/**
 * The framework's `Select` gives its list no name. The field speaks for the list while it is open, but not while it closes,
 * so the list takes the field's name.
 */
export function nameLists(): void {
  new MutationObserver((changes) => {
    for (const { target, oldValue } of changes) {
      if (!(target instanceof HTMLInputElement)) continue
      const list = document.getElementById(target.getAttribute('aria-controls') ?? oldValue ?? '')
      if (list?.closest('.ant-select-dropdown'))
        list.ariaLabel = target.ariaLabel ?? target.labels?.[0]?.textContent ?? null
    }
  }).observe(document, { subtree: true, attributeFilter: ['aria-controls'], attributeOldValue: true })
}
