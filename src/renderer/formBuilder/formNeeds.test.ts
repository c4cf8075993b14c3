/*
 * Checks the sentences that formNeeds gives for a colleague who leaves and for a person who takes
 * days off. Each test stubs kivoConfig and plays a bridge with just the calls it needs, then
 * compares the texts. The second test also runs automationNeeds on the same time off.
 */
import { expect, test, vi } from 'vitest'

import { automationNeeds } from '#renderer/automations/automationNeeds.ts'
import { playKivo } from '#renderer/data/testBridge.ts'

import { formNeeds } from './formNeeds.ts'

test('before the founder leaves, the practice reads that nobody else can open what came in before others joined', async () => {
  vi.stubGlobal('kivoConfig', { practiceScope: true })
  const founder = { id: 'kim', name: 'Kim Lee', email: 'kim@example.com' }
  const form = { form_id: 'f', name: 'Contact us', recipient_mode: 'all', recipients: [], notify_emails: [] }
  playKivo({
    forms: { list: async () => ({ forms: [form] }) as never, people: async () => [{ ...founder, is_me: false }] },
  })
  const needs = await formNeeds.colleague?.({ kind: 'colleague', ...founder })
  // The form goes to all, so it isn't Kim's alone, and it has no alert emails. Only the sentence
  // about the past remains, because people() lists Kim.
  expect(needs?.map(({ text }) => text)).toEqual([
    expect.stringMatching(/^If Kim was once the only one to get a form, nobody else can open what came in then\./),
  ])
  // Sam isn't among people() and gets no form or alert, so there is nothing to tell.
  expect(await formNeeds.colleague?.({ kind: 'colleague', id: 'sam', name: 'Sam Okafor', email: null })).toEqual([])
})

test('whoever is away for days reads which forms and inquiries nobody else gets', async () => {
  vi.stubGlobal('kivoConfig', { practiceScope: true })
  const settings = {
    timezone: 'UTC',
    blocked_dates: ['2099-01-05', '2099-01-06', '2099-01-07'],
    clinician_subs: ['kim'],
  }
  const users = ['kim', 'sam'].map((id) => ({
    user_id: id,
    name: id,
    email: `${id}@example.com`,
    role: id === 'kim' ? 'owner' : 'clinician',
  }))
  const form = (name: string, ...ids: string[]) => ({
    form_id: name,
    name,
    is_enabled: true,
    recipient_mode: 'selected',
    // An inbox may be known by another id than its person.
    recipients: ids.map((id) => ({ id: `inbox:${id}`, email: `${id}@example.com`, active: true })),
  })
  playKivo({
    users: { list: async () => users as never },
    lineControls: { all: async () => [{ id: 'line' }] as never },
    lines: {
      getScheduling: async () => ({ form_id: 'booking', data: settings }) as never,
      listSendableLinks: async () => [],
    },
    forms: {
      list: async () => ({ forms: [form('Check-in', 'kim'), form('Intake', 'kim', 'sam')] }) as never,
      getConfig: async () => null as never,
    },
    clientJourney: { getSettings: async () => ({ enabled: true, assignee_sub: null }) as never },
  })
  // Three days in a row stand for a longer absence, which is what makes formNeeds look at who else
  // reads the forms.
  const thing = { kind: 'timeOff', id: '', lineId: 'line', days: settings.blocked_dates } as const
  const needs = [await formNeeds.timeOff?.(thing), await automationNeeds.timeOff?.(thing)]
  // “Intake” isn't named, since Sam is an active recipient too. Kim's inbox ids differ from the
  // user id, so “Check-in” is found by email.
  expect(needs.flat().map((need) => need?.text)).toEqual([
    'Only kim gets what clients send with “Check-in”.',
    'kim gets the new client inquiries that need a person.',
  ])
})
