/** Makes the change from `before` to `after` in the newest list, so that what a colleague changed meanwhile stays. */
export function mergeList<Item>(before: readonly Item[], after: readonly Item[], newest: readonly Item[]): Item[] {
  const kept = newest.filter((item) => after.includes(item) || !before.includes(item))
  return [...kept, ...after.filter((item) => !before.includes(item) && !newest.includes(item))]
}
