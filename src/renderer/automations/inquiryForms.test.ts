import { afterEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'

import { brokenJourney } from './brokenLinks.ts'
import { readInquiryForms } from './inquiryForms.ts'

afterEach(() => void vi.unstubAllGlobals())

test.each([
  { why: 'no form is marked', forms: [[true, false]], missing: 'No form starts it' },
  { why: 'the marked form is a draft', forms: [[false, true]], missing: 'No form starts it' },
  { why: 'a published form is marked', forms: [[true, true]] },
  { why: 'the service doesn’t tell which are', forms: [[true, null]] },
])('the client journey lacks $missing when $why', async ({ forms, missing }) => {
  const list = forms.map(([is_enabled, new_client_inquiry]) => ({ name: 'Contact us', is_enabled, new_client_inquiry }))
  playKivo({ forms: { list: async () => ({ forms: list, practice_slug: null }) as never } })
  expect(brokenJourney({ booking_form_id: 'b' }, null, await readInquiryForms())?.text).toBe(missing)
})
