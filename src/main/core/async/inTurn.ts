/** Runs changes of the same thing one after the other, in the order asked; a failed one doesn't stop the next. */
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
