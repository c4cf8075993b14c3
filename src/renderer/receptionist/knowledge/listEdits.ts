/** Replaces the item at `index`, or appends it where the list has none. */
export const withAnswer = <Item>(list: readonly Item[], index: number, item: Item): Item[] =>
  index in list ? list.with(index, item) : [...list, item]

export const withoutAnswer = <Item>(list: readonly Item[], index: number): Item[] => list.toSpliced(index, 1)

export const withAnswerAt = <Item>(list: readonly Item[], position: number, item: Item): Item[] =>
  list.toSpliced(position, 0, item)
