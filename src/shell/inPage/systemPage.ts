// In a hidden page: shows notices, and watches whether someone is at the computer.
import { on, send } from './transport.ts'

/** The compiler doesn't know it yet. */
declare class IdleDetector extends EventTarget {
  readonly userState: 'active' | 'idle'
  readonly screenState: 'locked' | 'unlocked'
  start: (options: { threshold: number }) => Promise<void>
}

/**
 * IdleDetector's start() rejects a threshold below one minute, so idleness shows a minute after
 * the last input at the earliest.
 */
const LEAST_THRESHOLD_MS = 60_000
const EVENTS = { show: 'shown', click: 'clicked', close: 'closed' }
/**
 * Held under the id that came with the request until the notice closes, so that a later
 * 'take-away' can find it.
 */
const notices = new Map<number, Notification>()

on('show', (...notice) => {
  const [id, title, body, silent] = notice as [number, string, string, boolean]
  const shown = new Notification(title, { body, silent })
  notices.set(id, shown)
  for (const [event, kind] of Object.entries(EVENTS)) shown.addEventListener(event, () => send('notice', id, { kind }))
  shown.addEventListener('error', () => send('notice', id, { kind: 'failed', error: 'NOT_SHOWN' }))
  shown.addEventListener('close', () => notices.delete(id))
})
// Closing fires the notice's own 'close' event, which reports 'closed' and drops the entry; an id
// no longer held does nothing.
on('take-away', (id) => notices.get(Number(id))?.close())

const detector = new IdleDetector()
detector.addEventListener('change', () => {
  send('presence', detector.userState === 'idle', detector.screenState === 'locked')
})
void detector.start({ threshold: LEAST_THRESHOLD_MS })
