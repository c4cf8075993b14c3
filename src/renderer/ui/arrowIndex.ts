import type { KeyboardEvent } from 'react'

/** Where an arrow key, Home or End leads among `count` items; null for any other key. */
export function arrowIndex(event: Pick<KeyboardEvent, 'key' | 'preventDefault'>, index: number, count: number) {
  const target = {
    ArrowRight: (index + 1) % count,
    ArrowDown: (index + 1) % count,
    ArrowLeft: (index - 1 + count) % count,
    ArrowUp: (index - 1 + count) % count,
    Home: 0,
    End: count - 1,
  }[event.key]
  if (target === undefined) return null
  event.preventDefault()
  return target
}
