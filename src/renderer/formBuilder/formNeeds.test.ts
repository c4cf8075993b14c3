import { expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'

import { formNeeds } from './formNeeds.ts'

test('before the founder leaves, the practice reads that nobody else can open what came in before others joined', async () => {
  vi.stubGlobal('kivoConfig', { practiceScope: true })
  const founder = { id: 'kim', name: 'Kim Lee', email: 'kim@example.com' }
  const form = { form_id: 'f', name: 'Contact us', recipient_mode: 'all', recipients: [], notify_emails: [] }
  playKivo({
    forms: { list: async () => ({ forms: [form] }) as never, people: async () => [{ ...founder, is_me: false }] },
  })
  const needs = await formNeeds({ kind: 'colleague', ...founder })
  expect(needs.map(({ text }) => text)).toEqual([
    expect.stringMatching(/^If Kim was once the only one to get a form, nobody else can open what came in then\./),
  ])
  expect(await formNeeds({ kind: 'colleague', id: 'sam', name: 'Sam Okafor', email: null })).toEqual([])
})
