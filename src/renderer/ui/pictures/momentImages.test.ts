/*
 * Checks that the lookup finds a different file for each listed name, scheme and density.
 */
import { expect, test } from 'vitest'

import { momentImage } from './momentImages.ts'

test('every moment has its picture in both schemes and densities', () => {
  const files = (['all-caught-up', 'forms-inbox-first', 'line-live', 'sign-in', 'unlock-disc'] as const).flatMap(
    (name) =>
      (['light', 'dark'] as const).flatMap((scheme) => [
        momentImage(name, scheme, '2x'),
        momentImage(name, scheme, '3x'),
      ]),
  )
  // 5 names × 2 schemes × 2 densities make 20. Empty results are filtered out and duplicates merge
  // in the set, so either would lower the count.
  expect(new Set(files.filter(Boolean)).size).toBe(20)
})
