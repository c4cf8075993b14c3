/** Starts runs of which only the newest counts: each start gives a check whether its run still is. */
export function createLatest() {
  let newest = 0
  return () => {
    const run = ++newest
    return () => run === newest
  }
}
