/*
 * Loads two records of a line, its automatic reply and its missed call text, and saves edits to
 * them. Both run through one hook: `read` fills the load, and a patch goes to `send`, which merges
 * the changed fields into a newly read record and puts back the whole of it. What `send` returns
 * is what it has put, not the service's answer.
 */
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { changeNewest } from '#renderer/data/saving/changeNewest.ts'
import { usePatched } from '#renderer/data/saving/usePatched.ts'
import {
  DEFAULT_COOLDOWN_MINUTES,
  DEFAULT_REPLIES,
  type AutoReplyRules,
  type MissedCallText,
} from '#shared/lines/lineSettings.ts'
import { mergeFields } from '#shared/values/mergeChange.ts'
import type { Newest } from '#shared/values/newest.ts'
import { isRecordObject } from '#shared/values/read.ts'

/** The service stores these records whole, so each change is applied to a fresh read and erases nobody else's. */
function useWholeRecord<Value extends object>(
  key: readonly [string, ...unknown[]],
  empty: Value,
  get: () => Promise<unknown>,
  put: (value: Newest<Value>) => Promise<unknown>,
) {
  async function read() {
    const stored = await get()
    // An answer that is no object, such as null, becomes the defaults, so the merge in `send` has
    // a record to build on as well.
    return isRecordObject(stored) ? (stored as Value) : empty
  }
  async function send(changes: Partial<Value>, before: Partial<Value>) {
    const next = await changeNewest(read, (newest) => ({ ...newest, ...mergeFields(before, changes, newest) }))
    await put(next)
    return next
  }
  const load = useLoad({ key, load: read, live: { signals: ['line'], pollMs: false } })
  const { value, patch } = usePatched(load, send, { failure: 'Couldn’t save' })
  return { load, value, change: (changes: Partial<Value>) => void patch(changes) }
}

/**
 * A line with no stored record counts as enabled here, while the missed call text below counts as
 * off.
 */
export const useAutoReply = (lineId: string) =>
  useWholeRecord<Partial<AutoReplyRules>>(
    ['lines', 'autoReply', lineId],
    { enabled: true, cooldown_minutes: DEFAULT_COOLDOWN_MINUTES },
    () => window.kivo.lines.getAutoReply(lineId),
    (rules) => window.kivo.lines.updateAutoReply(lineId, rules),
  )

export const useMissedCallText = (lineId: string) =>
  useWholeRecord<MissedCallText>(
    ['lines', 'missedCallText', lineId],
    { enabled: false, message: DEFAULT_REPLIES.missed, cooldown_minutes: DEFAULT_COOLDOWN_MINUTES },
    () => window.kivo.lines.getMissedCallText(lineId),
    (settings) => window.kivo.lines.updateMissedCallText(lineId, settings),
  )
