/** A queue for each key: work runs in the order requested, and a failure doesn't stop the next. */
export function createInTurn() {
  const last = new Map<string, Promise<unknown>>()

  return function inTurn<T>(what: string, change: () => Promise<T>): Promise<T> {
    const result = (last.get(what) ?? Promise.resolve()).then(change)
    const settled = result.catch(() => {})
    last.set(what, settled)
    void settled.then(() => last.get(what) === settled && last.delete(what))
    return result
  }
}
