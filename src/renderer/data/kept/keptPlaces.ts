import { createPlace, type Place } from '#ui/list/WindowedList.tsx'

import { onReset } from './resets.ts'

const places = new Map<string, Place>()
onReset(() => places.clear())

/** How far a list is scrolled, for whoever comes back to it from another page. A search starts at its top. */
export function placeOf(list: string): Place {
  const place = places.get(list) ?? createPlace()
  places.set(list, place)
  return place
}
