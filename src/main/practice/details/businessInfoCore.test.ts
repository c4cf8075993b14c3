/*
 * Checks, against faked routes, when saving business details renames the practice on this
 * computer, and what a refused read returns.
 */
import { expect, test } from 'vitest'

import { createTestRequest, gives, refuses } from '#main/core/api/testRequest.ts'

import { createBusinessInfo } from './businessInfoCore.ts'

test('business details name the practice at once; a refused read is handed on', async () => {
  const { request } = createTestRequest({
    'PATCH /practice/business-info': gives({}),
    'GET /practice/business-info': refuses(403, 'ADMIN_REQUIRED'),
  })
  const names: string[] = []
  const place = { setName: (name: string) => void names.push(name), refresh: async () => {} }
  const info = createBusinessInfo({ request, requireSession: async () => ({}), place })
  // Both saves succeed, but the second has no display_name, so it returns before setName. That is
  // why names holds one entry.
  await info.saveBusinessInfo({ display_name: 'Willow' })
  await info.saveBusinessInfo({ ein: '12' })
  expect(names).toEqual(['Willow'])
  expect(await info.getBusinessInfo()).toMatchObject({ error: { code: 'ADMIN_REQUIRED' } })
})
