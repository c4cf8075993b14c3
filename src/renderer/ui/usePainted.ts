import { startTransition, useEffect, useState } from 'react'

/**
 * False until a component's first drawing is on the screen. What follows then doesn't hold that drawing up. `isUrgent` doesn't
 * wait; in a hidden window nothing is ever painted.
 */
export function usePainted(isUrgent = false): boolean {
  const [painted, setPainted] = useState(isUrgent)
  if (isUrgent && !painted) setPainted(true)
  useEffect(() => {
    let timer = 0
    const frame = requestAnimationFrame(() => {
      timer = window.setTimeout(() => startTransition(() => setPainted(true)))
    })
    return () => {
      cancelAnimationFrame(frame)
      window.clearTimeout(timer)
    }
  }, [])
  return painted
}
