/*
 * Keeps the state of rows that are being marked done, without React. A press makes an entry,
 * timers take it through its phases, and onCommit waits until the undo window ends or something
 * cuts it short. One toast at most is up; when another row is pressed or gets its toast, the row
 * in the old one commits. Changes of phase and toast are published as a new snapshot through
 * onChange.
 */
import { finishBeforeLeaving } from '#ui/beforeLeaving.ts'

export type DonePhase = 'rest' | 'pressed' | 'ticked' | 'folding' | 'hidden'

/** Milliseconds; tokens.css is written from them too. */
export const DONE_TIMING = { pressMs: 120, foldAtMs: 600, foldMs: 240, reduceFadeMs: 150, undoMs: 6000 }
export type DoneTiming = typeof DONE_TIMING

/** However late the pointer leaves the toast, this much is left to press "Undo". */
const LEAST_LEFT_MS = 1000

export interface DoneHandlers {
  /** Does the real work, once the chance to undo has gone by. */
  onCommit: () => void | Promise<void>
  onUndo?: (() => void) | undefined
  label?: string | undefined
}

export interface DoneSnapshot {
  /**
   * Holds only rows with an entry; an id that is missing here is at rest.
   */
  phases: Readonly<Record<string, DonePhase>>
  toast: { readonly id: string; readonly label: string } | null
  reduceMotion: boolean
}

export interface DoneTimers<Handle = unknown> {
  set: (run: () => void, ms: number) => Handle
  clear: (handle: Handle) => void
  now: () => number
}

const realTimers: DoneTimers<number> = {
  set: (run, ms) => window.setTimeout(run, ms),
  clear: (handle) => window.clearTimeout(handle),
  now: () => Date.now(),
}

export interface DoneOptions {
  timing?: Partial<DoneTiming> | undefined
  timers?: DoneTimers
  reduceMotion?: boolean
  onChange?: (snapshot: DoneSnapshot) => void
}

interface Entry {
  handlers: DoneHandlers
  phase: DonePhase
  /**
   * The phase timers of this row. The undo timer is kept apart, since it belongs to the one toast.
   */
  timers: unknown[]
  committed: boolean
}

export type DoneController = ReturnType<typeof createDoneController>

export function createDoneController(options: DoneOptions = {}) {
  const timing = { ...DONE_TIMING, ...options.timing }
  const timers = options.timers ?? (realTimers as DoneTimers)
  const entries = new Map<string, Entry>()
  let toast: DoneSnapshot['toast'] = null
  let reduceMotion = options.reduceMotion ?? false
  let undoTimer: unknown = null
  // The time at which the running undo timer ends; remaining keeps what is left of it while the
  // toast is held.
  let deadline = 0
  let remaining = 0
  let held = false
  let current: DoneSnapshot = { phases: {}, toast, reduceMotion }

  function publish() {
    const phases = Object.fromEntries([...entries].map(([id, { phase }]) => [id, phase]))
    // The snapshot is replaced, never changed in place, and stays the same object between changes.
    // Readers that compare it by identity, as useSyncExternalStore does, depend on both.
    current = { phases, toast, reduceMotion }
    options.onChange?.(current)
  }

  function stopUndoTimer() {
    if (undoTimer !== null) timers.clear(undoTimer)
    undoTimer = null
  }

  function takeToastDown(id: string) {
    if (toast?.id !== id) return
    stopUndoTimer()
    toast = null
    held = false
  }

  function startUndoWindow(id: string, ms: number) {
    stopUndoTimer()
    remaining = ms
    if (held) return
    deadline = timers.now() + ms
    undoTimer = timers.set(() => commit(id), ms)
  }

  function showToast(id: string) {
    const entry = entries.get(id)
    if (!entry || entry.committed) return
    // The toast before this one loses its chance to be undone, so its row commits first.
    if (toast && toast.id !== id) commit(toast.id)
    toast = { id, label: entry.handlers.label ?? 'Marked done' }
    held = false
    startUndoWindow(id, timing.undoMs)
    publish()
  }

  function setPhase(id: string, phase: DonePhase) {
    const entry = entries.get(id)
    if (!entry || entry.phase === phase) return
    entry.phase = phase
    // A committed row keeps its entry until it has folded away. Removed earlier, it would return
    // to rest in the middle of the fold.
    if (entry.committed && phase === 'hidden') entries.delete(id)
    publish()
  }

  function commit(id: string) {
    const entry = entries.get(id)
    if (!entry || entry.committed) return
    // Set before the handler runs, so that a call to undo or commit from inside it finds the work
    // already done.
    entry.committed = true
    // The other half of the rule in setPhase: a row that is already hidden has no later phase to
    // wait for.
    if (entry.phase === 'hidden') entries.delete(id)
    takeToastDown(id)
    runSafely(entry.handlers.onCommit)
    publish()
  }

  function press(id: string, handlers: DoneHandlers) {
    // A second press does nothing while the row is pending or still folding, and its handlers are
    // not replaced.
    if (entries.has(id)) return
    if (toast) commit(toast.id)
    const entry: Entry = { handlers, phase: reduceMotion ? 'ticked' : 'pressed', timers: [], committed: false }
    entries.set(id, entry)
    publish()
    // Both delays count from the press: hidden comes at 600 + 240 = 840 ms, or at 600 + 150 = 750
    // ms with reduced motion.
    const hideAfter = timing.foldAtMs + (reduceMotion ? timing.reduceFadeMs : timing.foldMs)
    if (reduceMotion) showToast(id)
    else
      entry.timers.push(
        timers.set(() => {
          setPhase(id, 'ticked')
          showToast(id)
        }, timing.pressMs),
      )
    entry.timers.push(
      timers.set(() => setPhase(id, 'folding'), timing.foldAtMs),
      timers.set(() => setPhase(id, 'hidden'), hideAfter),
    )
  }

  // Without an id it undoes the row in the toast. It returns false when there is nothing to undo
  // or the row has committed.
  function undo(id = toast?.id): boolean {
    const entry = id === undefined ? undefined : entries.get(id)
    if (id === undefined || !entry || entry.committed) return false
    // Otherwise an old timer could fold the row again if it were pressed anew.
    entry.timers.forEach(timers.clear)
    takeToastDown(id)
    entries.delete(id)
    if (entry.handlers.onUndo) runSafely(entry.handlers.onUndo)
    publish()
    return true
  }

  function hold(on: boolean) {
    if (!toast || held === on) return
    if (on) {
      // Held 5500 ms into the window, 500 are left; on release the window starts again with at
      // least LEAST_LEFT_MS.
      remaining = Math.max(0, deadline - timers.now())
      stopUndoTimer()
      held = true
    } else {
      held = false
      startUndoWindow(toast.id, Math.max(remaining, LEAST_LEFT_MS))
    }
  }

  return {
    press,
    undo,
    hold,
    flush: () => {
      if (toast) commit(toast.id)
    },
    setReduceMotion: (on: boolean) => {
      if (on === reduceMotion) return
      // Counts for later presses; the timers of a row already under way stay as they were set.
      reduceMotion = on
      publish()
    },
    phase: (id: string): DonePhase => entries.get(id)?.phase ?? 'rest',
    snapshot: () => current,
    /**
     * Commits whatever is pending. The controller stays usable, because React mounts components twice in development.
     */
    dispose: () => {
      // A Map is walked in the order of insertion, so rows commit in the order they were pressed,
      // and commit may delete the current one on the way.
      for (const [id, entry] of entries) {
        entry.timers.forEach(timers.clear)
        commit(id)
      }
      // Drops the committed rows that were not hidden yet, because their phase timers are gone and
      // nothing else would remove them.
      entries.clear()
      publish()
    },
  }
}

/** One callback that throws must not stop the others. */
function runSafely(work: () => void | Promise<void>) {
  // Only an error thrown at once is caught here; a promise goes on to finishBeforeLeaving.
  try {
    finishBeforeLeaving(work())
  } catch (error) {
    reportError(error)
  }
}
