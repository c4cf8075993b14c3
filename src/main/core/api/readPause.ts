import { presence } from '#main/core/desktop/presence.ts'
import { runtime } from '#main/core/runtime.ts'
import { MINUTE_MS } from '#shared/time/day.ts'

/** What is read within this time of a press or a key is what the person asked for. */
const JUST_ASKED_MS = 5000
/** A client may be waiting, so nothing is left unread for longer. */
const LONGEST_MS = 5 * MINUTE_MS

/** When each path may be read again. */
const pauses = new Map<string, number>()

const pathOf = (target: string) => target.split('?', 1)[0] ?? ''

/** After "too many requests", nothing in the background reads the same again for as long as the service asks. */
export const readPause = {
  /** `retryAfter` is the header: seconds, or a date. */
  begin: (target: string, retryAfter = '') => {
    const now = runtime().now()
    const ms = Number(retryAfter) * 1000 || Date.parse(retryAfter) - now
    if (ms > 0) pauses.set(pathOf(target), now + Math.min(ms, LONGEST_MS))
  },
  holds: (target: string): boolean => {
    const path = pathOf(target)
    const left = (pauses.get(path) ?? 0) - runtime().now()
    // A clock that was set back would make the pause last.
    if (left <= 0 || left > LONGEST_MS) pauses.delete(path)
    return pauses.has(path) && !presence.hasPressed(JUST_ASKED_MS)
  },
  heldResponse: () => ({ status: 429, data: { error: { code: 'RATE_LIMITED', message: '' } } }),
}
