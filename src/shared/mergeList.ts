const inOrder = <Item>(list: readonly Item[], of: readonly Item[]) => list.filter((item) => of.includes(item))

/**
 * Makes the change from `before` to `after` in the newest list, so that what a colleague changed meanwhile stays. The
 * newest order stays too, unless the change moved something.
 */
export function mergeList<Item>(before: readonly Item[], after: readonly Item[], newest: readonly Item[]): Item[] {
  const stayed = inOrder(before, after)
  const isMoved = inOrder(after, before).some((item, at) => item !== stayed[at])
  const [first, second] = isMoved ? [after, newest] : [newest, after]
  return [
    ...first.filter((item) => second.includes(item) || !before.includes(item)),
    ...second.filter((item) => !before.includes(item) && !first.includes(item)),
  ]
}
