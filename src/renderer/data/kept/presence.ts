import { useEffect } from 'react'

const REPORT_EVERY_MS = 1000
/** Whoever reads or waits for an answer moves the mouse more often. */
const AWAY_MS = 30_000

let lastInputAt = 0
/** Since when somebody has been using Kivo without a break. */
let thereSince = 0
let wasElsewhere = false
const reportedAt = { pressed: 0, moved: 0 }
let pointer = ''
const waiting = new Set<(thereSince: number) => void>()

/** A shortcut, as for the search or a call, may lead straight to somebody else, and so may Tab or an arrow. */
const isTyping = (event: Event): boolean =>
  event instanceof KeyboardEvent && event.key.length === 1 && !event.ctrlKey && !event.metaKey && !event.altKey

function noteUse(isReading: boolean): void {
  const now = Date.now()
  if (wasElsewhere || Math.abs(now - lastInputAt) > AWAY_MS) thereSince = now
  wasElsewhere = !document.hasFocus()
  lastInputAt = now
  const due = [...waiting]
  waiting.clear()
  for (const run of due) run(isReading ? 0 : thereSince)
}

function noteInput(event: Event): void {
  if (event instanceof MouseEvent && event.type === 'pointermove') {
    // The browser also sends one when the page moves under a pointer that nobody touches.
    const place = `${event.screenX} ${event.screenY}`
    if (place === pointer) return
    pointer = place
  }
  noteUse(isTyping(event))
  const pressed = event.type === 'pointerdown' || event.type === 'keydown'
  const kind = pressed ? 'pressed' : 'moved'
  if (lastInputAt - reportedAt[kind] < REPORT_EVERY_MS && lastInputAt >= reportedAt[kind]) return
  reportedAt[kind] = lastInputAt
  void window.kivo.session.noteInput(pressed).catch(() => {})
}

/**
 * Runs once somebody has used the mouse or keyboard in Kivo since that time: at once, or with the next input. A window in
 * front doesn't tell that anybody sits before it. `run` hears since when they have been there, or 0 if they opened the page
 * or type, and so surely read. Returns a function that cancels it.
 */
export function whenUsedSince(at: number, run: (thereSince: number) => void): () => void {
  if (lastInputAt >= at) {
    run(0)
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
    window.addEventListener('blur', () => (wasElsewhere = true), { signal })
    // Whoever typed the password hasn't opened what then comes back to the screen.
    const stopUnlocks = window.kivo.session.onUnlocked(() => {
      lastInputAt = 0
    })
    // A click on a notice opens a page as one in Kivo does.
    const stopNotices = window.kivo.system.onNavigate(() => noteUse(false))
    return () => {
      listening.abort()
      stopUnlocks()
      stopNotices()
    }
  }, [])
}
