/**
 * Tells fields that take text from other elements. An input counts as one unless its type is
 * listed here, so a missing or unknown type counts too.
 */
const NOT_TYPED = ['checkbox', 'radio', 'button', 'submit', 'reset', 'range', 'color', 'file', 'image']

/** Whether the element takes text input. */
export function isTypingTarget(target: EventTarget | null): boolean {
  if (!(target instanceof HTMLElement)) return false
  if (target.isContentEditable || target instanceof HTMLTextAreaElement || target instanceof HTMLSelectElement)
    return true
  return (
    target instanceof HTMLInputElement && !NOT_TYPED.includes((target.getAttribute('type') ?? 'text').toLowerCase())
  )
}
