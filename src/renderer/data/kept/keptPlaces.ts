import { createPlace, type Place } from '#ui/list/WindowedList.tsx'

import { onReset } from './resets.ts'

const places = new Map<string, { place: Place; newest: number }>()
onReset(() => places.clear())

/**
 * How far a list is scrolled, for whoever comes back to it from another page. A search starts at its top, and so does a list in
 * which something newer waits by now.
 */
export function placeOf(list: string, newest = 0): Place {
  const kept = places.get(list)
  if (kept && newest <= kept.newest) return kept.place
  const place = createPlace()
  places.set(list, { place, newest })
  return place
}
