/** For runs of which only the latest counts: each call returns a check for whether its run is still the latest. */
export function createLatest() {
  let newest = 0
  return () => {
    const run = ++newest
    return () => run === newest
  }
}
