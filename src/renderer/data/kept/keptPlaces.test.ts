/*
 * A list keeps its scroll place until its newest item is newer than before.
 */
import { expect, test } from 'vitest'

import { placeOf } from './keptPlaces.ts'

test('whoever comes back to a list finds their place, unless something newer waits there', () => {
  const place = placeOf('messages', 5)
  expect(placeOf('messages', 5)).toBe(place)
  expect(placeOf('messages', 6)).not.toBe(place)
})
