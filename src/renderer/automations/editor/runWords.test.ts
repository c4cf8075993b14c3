/*
 * Checks the sentences that describe test results and past runs, the times shown for runs, and how
 * the tag of a refused save is read.
 */
import { expect, test } from 'vitest'

import type { FlowNode } from '#shared/automations/flowSpec.ts'

import { runSummary, runTime, testResultLines } from './runWords.ts'
import { saveErrorTarget } from './useAutomation.ts'

/**
 * The type serves as the id here and in `step`, so a result finds its step by id.
 */
const result = (node_type: string, status = 'completed') => ({
  node_id: node_type,
  node_type,
  status,
  output_summary: null,
  error_code: null,
})
const step = (type: string, data: Record<string, unknown>): FlowNode => ({
  id: type,
  type,
  position: { x: 0, y: 0 },
  data,
})

test('a practice run says what would happen, and a real test what did', () => {
  const steps = [
    step('action.email_notify', { to: ['a@b.co', 'c@d.co', 'e@f.co'] }),
    step('action.webhook_notify', { url: 'https://x.example/path' }),
    step('action.email_autoreply', {}),
  ]
  const results = [
    result('trigger.form_submitted'),
    ...steps.map(({ type }) => result(type)),
    result('action.sms', 'skipped'),
  ]
  // The trigger completed and adds no line, so index 2 is the auto-reply and not the webhook. The
  // text step is missing from `steps`, yet its skipped line needs just the type.
  const lines = (mode: 'sandbox' | 'real', sampleEmail: string | null) =>
    testResultLines(results, { steps, mode, sampleEmail }).map(({ text }) => text)
  expect(lines('sandbox', 'me@b.co')).toEqual([
    'Would email a@b.co and 2 others',
    'Would send to x.example',
    'Would email me@b.co',
    'Send a text skipped · they gave no phone number',
  ])
  expect(lines('real', null)[2]).toBe('Emailed them')
})

const TAG = 'action.tag'
test.each([
  { steps: ['trigger.form_submitted', TAG, TAG, TAG], says: 'All 3 steps done' },
  { steps: ['trigger.form_submitted'], says: 'No steps ran' },
  { status: 'failed', steps: [TAG], says: 'Didn’t finish' },
  { steps: [TAG, 'skipped', 'skipped'], says: 'Email them back skipped · they gave no email · 1 more skipped' },
  { steps: ['failed', 'skipped'], says: 'Email them back didn’t work' },
])('runSummary: $says', ({ status = 'completed', steps, says }) => {
  // An entry with a dot is the type of a completed step. One without is the status of an
  // auto-reply, so 'skipped' stands for a skipped auto-reply.
  const results = steps.map((one) => (one.includes('.') ? result(one) : result('action.email_autoreply', one)))
  expect(runSummary({ status, steps: results }).text).toBe(says)
})

test('yesterday is a calendar day', () => {
  // Months count from 0, so this is half past midnight on March 5. 23:00 on March 4 is just 90
  // minutes earlier and still has to read "Yesterday".
  const now = new Date(2026, 2, 5, 0, 30).getTime()
  const at = (...parts: [number, number, number, number]) => runTime(new Date(...parts).toISOString(), now)
  expect([at(2026, 2, 5, 0), at(2026, 2, 4, 23), at(2026, 2, 3, 23), at(2025, 2, 5, 9), runTime('soon', now)]).toEqual([
    '12:00 am',
    'Yesterday',
    'Mar 3',
    'Mar 5, 2025',
    '',
  ])
})

// An unknown field keeps its step and loses the field, while a tag with one part too many or too
// few names no target.
test.each([
  ['automation_save_failed:s1:body_template', { nodeId: 's1', field: 'body' }],
  ['automation_save_failed:s1:other', { nodeId: 's1', field: null }],
  ['automation_save_failed:s1:a:b', null],
  ['automation_save_failed', null],
])('saveErrorTarget: %s', (tag, target) => expect(saveErrorTarget(tag)).toEqual(target))
