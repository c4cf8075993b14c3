const UNDO_LIMIT = 100

export interface EditHistory<State> {
  /** Oldest first. */
  past: State[]
  present: State
  /** The next to redo first. */
  future: State[]
}

export const historyOf = <State>(present: State): EditHistory<State> => ({ past: [], present, future: [] })

/** Compares by identity: an edit that returned its input adds no step. */
export function pushHistory<State>(history: EditHistory<State>, state: State, limit = UNDO_LIMIT): EditHistory<State> {
  if (state === history.present) return history
  return { past: [...history.past, history.present].slice(-limit), present: state, future: [] }
}

export function undo<State extends object>(history: EditHistory<State>): EditHistory<State> {
  const { past, present, future } = history
  const previous = past.at(-1)
  return previous ? { past: past.slice(0, -1), present: previous, future: [present, ...future] } : history
}

export function redo<State extends object>(history: EditHistory<State>): EditHistory<State> {
  const [next, ...future] = history.future
  return next ? { past: [...history.past, history.present], present: next, future } : history
}
