// The service limits a practice's texts per UTC day. After a refusal the screens remember when texting starts again.
import { tellPages } from '#renderer/data/kept/pageEvents.ts'
import { onReset } from '#renderer/data/kept/resets.ts'
import { DAY_MS, timeLabel } from '#shared/time/day.ts'

export const TEXTING_PAUSED_CODE = 'texting_paused'
export const TEXTING_PAUSED_EVENT = 'kivo-texting-paused'
const STORAGE_KEY = 'kivo.textingPausedUntil'

/** The next midnight in UTC. */
const textingResumesAt = (now = Date.now()): number => (Math.floor(now / DAY_MS) + 1) * DAY_MS

function textingPausedUntil(stored: string | null, now: number): number | null {
  const until = Number(stored)
  return Number.isFinite(until) && until > now ? until : null
}

export function currentTextingPause(now = Date.now()): number | null {
  try {
    return textingPausedUntil(localStorage.getItem(STORAGE_KEY), now)
  } catch {
    return null
  }
}

/** Takes the error code of every send, and says whether it paused texting. */
export function noteSendRefusal(code: string | null | undefined, now = Date.now()): boolean {
  if (code !== TEXTING_PAUSED_CODE) return false
  try {
    localStorage.setItem(STORAGE_KEY, String(textingResumesAt(now)))
  } catch {
    // The service refuses the next text just the same.
  }
  tellPages(TEXTING_PAUSED_EVENT, null)
  return true
}

export const formatResumeTime = (at: number): string => timeLabel(at)

export const textingPausedNotice = (resumesAt: number) => ({
  title: 'Outgoing texts are paused',
  body: `Texting reached today’s limit. Calls and incoming texts still work. Texts start again at ${formatResumeTime(resumesAt)}.`,
})

// One practice's limit must not block texting in the next.
onReset(() => localStorage.removeItem(STORAGE_KEY))
