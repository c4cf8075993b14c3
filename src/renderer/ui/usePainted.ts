import { startTransition, useEffect, useState } from 'react'

/** False until a component's first drawing is on the screen. What follows then doesn't hold that drawing up. */
export function usePainted(initially = false): boolean {
  const [painted, setPainted] = useState(initially)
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
