import { useEffect } from 'react'

const REPORT_EVERY_MS = 1000

let lastInputAt = 0
const reportedAt = { pressed: 0, moved: 0 }
let pointer = ''
const waiting = new Set<(isPassing: boolean) => void>()

/** A shortcut, as for the search or a call, may lead straight to somebody else. */
const isTyping = (event: Event): boolean =>
  event instanceof KeyboardEvent && !event.ctrlKey && !event.metaKey && !event.altKey && event.key !== 'Shift'

function noteInput(event: Event): void {
  if (event instanceof MouseEvent && event.type === 'pointermove') {
    // The browser also sends one when the page moves under a pointer that nobody touches.
    const place = `${event.screenX} ${event.screenY}`
    if (place === pointer) return
    pointer = place
  }
  lastInputAt = Date.now()
  const due = [...waiting]
  waiting.clear()
  for (const run of due) run(!isTyping(event))
  const pressed = event.type === 'pointerdown' || event.type === 'keydown'
  const kind = pressed ? 'pressed' : 'moved'
  if (lastInputAt - reportedAt[kind] < REPORT_EVERY_MS && lastInputAt >= reportedAt[kind]) return
  reportedAt[kind] = lastInputAt
  void window.kivo.session.noteInput(pressed).catch(() => {})
}

/**
 * Runs once somebody has used the mouse or keyboard in Kivo since that time: at once, or with the next input. A window in
 * front doesn't tell that anybody sits before it. `isPassing` is true if it waited for an input that wasn't typing.
 * Returns a function that cancels it.
 */
export function whenUsedSince(at: number, run: (isPassing: boolean) => void): () => void {
  if (lastInputAt >= at) {
    run(false)
    return () => {}
  }
  waiting.add(run)
  return () => void waiting.delete(run)
}

const INPUTS = ['pointerdown', 'pointermove', 'keydown', 'wheel'] as const

/** Follows the person's input for as long as the shell is open. */
export function useInputWatch(): void {
  useEffect(() => {
    const listening = new AbortController()
    const { signal } = listening
    for (const input of INPUTS) window.addEventListener(input, noteInput, { signal, capture: true, passive: true })
    // Whoever typed the password hasn't opened what then comes back to the screen.
    const stop = window.kivo.session.onUnlocked(() => {
      lastInputAt = 0
    })
    return () => {
      listening.abort()
      stop()
    }
  }, [])
}
