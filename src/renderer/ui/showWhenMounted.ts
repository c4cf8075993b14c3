/** A `ref` for a message that may appear out of sight of the button that caused it. */
export function showWhenMounted(element: HTMLElement | null): void {
  element?.scrollIntoView({ block: 'nearest' })
}
