/** Applies to `list` what was added to `before` and removed from it elsewhere. The order of `list` stays. */
export const withChangesOf = <Item>(
  list: readonly Item[],
  before: readonly Item[],
  elsewhere: readonly Item[],
): Item[] => [
  ...list.filter((item) => elsewhere.includes(item) || !before.includes(item)),
  ...elsewhere.filter((item) => !before.includes(item) && !list.includes(item)),
]

const inOrder = <Item>(list: readonly Item[], of: readonly Item[]) => list.filter((item) => of.includes(item))

/**
 * Makes the change from `before` to `after` in the newest list, so that what a colleague changed meanwhile stays. The
 * newest order stays too, unless the change moved something.
 */
export function mergeList<Item>(before: readonly Item[], after: readonly Item[], newest: readonly Item[]): Item[] {
  const stayed = inOrder(before, after)
  const isMoved = inOrder(after, before).some((item, at) => item !== stayed[at])
  return isMoved ? withChangesOf(after, before, newest) : withChangesOf(newest, before, after)
}
