import { useEffect, useState } from 'react'

const PAUSE_MS = 1500

let lastKeyAt = -Infinity
window.addEventListener('keydown', () => (lastKeyAt = performance.now()), true)
// Whoever clicks has stopped typing.
window.addEventListener('pointerdown', () => (lastKeyAt = -Infinity), true)

const hasPaused = () => performance.now() - lastKeyAt >= PAUSE_MS

/**
 * False while someone who was typing when the component appeared is still at it. The lock can come in the middle of a
 * sentence, whose rest must not end up in the password field and count as a try.
 */
export function useTypingPaused(): boolean {
  const [paused, setPaused] = useState(hasPaused)
  useEffect(() => {
    if (paused) return
    const timer = window.setInterval(() => setPaused(hasPaused()), 100)
    return () => window.clearInterval(timer)
  }, [paused])
  return paused
}
