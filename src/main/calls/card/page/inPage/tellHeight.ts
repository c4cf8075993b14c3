import { send } from './bridge.ts'

/** The window is as high as what it shows: at once, so that it appears at its size, and whenever that changes. */
export function tellHeight(): void {
  const content = document.querySelector('main')
  if (!content) return
  let told = 0
  function tell({ offsetHeight }: HTMLElement): void {
    // Whoever enlarged the card's text still needs its buttons.
    const zoom = outerWidth / innerWidth || 1
    const height = Math.ceil(offsetHeight * zoom)
    if (height !== told) send('height', (told = height))
  }
  tell(content)
  new ResizeObserver(() => tell(content)).observe(content)
}
