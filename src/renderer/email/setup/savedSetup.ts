/*
 * Keeps an unfinished run in localStorage, one entry for each practice, so that it can be taken up
 * again. toSaved picks the few values worth keeping, and fromSaved checks each of them on the way
 * back, since stored text may be old or damaged. One bad value discards the whole run.
 */
import { DAY_MS, MINUTE_MS } from '#shared/time/day.ts'
import { numberOrNull, recordOf } from '#shared/values/read.ts'

import { FIELD_MAX, type SavedSetup, type SetupField, type SetupState } from './setupReducer.ts'

const RESUME_MAX_MS = 7 * DAY_MS
/**
 * The 32 hexadecimal digits from newRunKey fit this.
 */
const RUN_KEY = /^[A-Za-z0-9_-]{16,128}$/

export const resumeKey = (practiceId: string): string => `kivo.emailSetup.${practiceId}`

/** Null once the run has ended. */
export function toSaved(state: SetupState, savedAt: number): SavedSetup | null {
  if (state.phase === 'done') return null
  const { step, runKey, name, localPart, ownLocal, ownDomain } = state
  return { step, runKey, name, localPart, ownLocal, ownDomain, savedAt }
}

export function fromSaved(text: string | null, now: number): SavedSetup | null {
  let row: Record<string, unknown>
  try {
    row = recordOf(JSON.parse(text ?? 'null'))
  } catch {
    return null
  }
  const field = (name: SetupField) => {
    const value = row[name]
    // An empty text is valid and stays apart from null, which is why the checks below compare with
    // null.
    return typeof value === 'string' && value.length <= FIELD_MAX[name] ? value : null
  }
  const [name, localPart, ownLocal, ownDomain] = [
    field('name'),
    field('localPart'),
    field('ownLocal'),
    field('ownDomain'),
  ]
  const { runKey } = row
  const savedAt = numberOrNull(row.savedAt)
  const step = ([1, 2, 3] as const).find((one) => one === row.step)
  if (name === null || localPart === null || ownLocal === null || ownDomain === null) return null
  if (!step || typeof runKey !== 'string' || !RUN_KEY.test(runKey)) return null
  // A run saved 8 days ago is dropped. One dated 30 seconds ahead is kept, as the clock may have
  // been set back a little, but one dated 2 minutes ahead is not.
  if (savedAt === null || now - savedAt > RESUME_MAX_MS || savedAt - now > MINUTE_MS) return null
  return { step, runKey, name, localPart, ownLocal, ownDomain, savedAt }
}

/** The page's storage may refuse; then the run just can't be resumed. */
export const savedSetup = {
  read: (practiceId: string): SavedSetup | null => {
    try {
      return fromSaved(localStorage.getItem(resumeKey(practiceId)), Date.now())
    } catch {
      return null
    }
  },
  write: (practiceId: string, state: SetupState): void => {
    const saved = toSaved(state, Date.now())
    try {
      if (saved) localStorage.setItem(resumeKey(practiceId), JSON.stringify(saved))
      else localStorage.removeItem(resumeKey(practiceId))
    } catch {
      // Nothing to resume, then.
    }
  },
}
