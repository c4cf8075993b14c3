/**
 * Finds the card's elements by id and changes their text, label or visibility. The setters share
 * one lookup that throws on an absent id, so a mismatch between markup and script shows at once.
 */
export function element(id: string): HTMLElement {
  const found = document.getElementById(id)
  if (!found) throw new Error(`The card has no #${id}`)
  return found
}

/** An unchanged text is left alone, or a screen reader would announce it again. */
export function setText(id: string, text: string): void {
  const target = element(id)
  if (target.textContent !== text) target.textContent = text
}

export function setLabel(id: string, label: string, tooltip = label): void {
  element(id).setAttribute('aria-label', label)
  element(id).title = tooltip
}

/**
 * An empty string, null or 0 hides the element.
 */
export function showIf(id: string, shown: unknown): void {
  element(id).hidden = !shown
}

export const buttonAt = ({ target }: Event): HTMLButtonElement | null =>
  target instanceof Element ? target.closest('button') : null
