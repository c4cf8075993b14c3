import { expect, test } from 'vitest'

import { AnswerLostError, NotSentError } from '#main/core/api/httpRequest.ts'
import { createTestRequest, gives, refuses } from '#main/core/api/testRequest.ts'
import { createUnsettled } from '#main/core/unsettledCore.ts'

import { createLineFeatures } from './lineFeatures.ts'
import { createLineSettings } from './lineSettings.ts'
import type { SentCopy } from './sentCopies.ts'

function newSettings(routes: Parameters<typeof createTestRequest>[0]) {
  const { request, seen } = createTestRequest(routes)
  const mirrored: unknown[] = []
  const copies: SentCopy[] = []
  const deps = { request, requireSession: async () => ({}) }
  return {
    seen,
    mirrored,
    copies,
    ...createLineSettings({
      ...deps,
      epochGuard: () => () => true,
      store: { mirror: (_id, changes) => void mirrored.push(changes) },
    }),
    ...createLineFeatures({
      ...deps,
      sentCopies: async () => copies,
      unsettled: createUnsettled({ now: () => 0, newId: () => 'id' }),
    }),
  }
}

test('a setting is sent under its name; the response’s record wins over what was sent', async () => {
  const rule = { default_mode: 'ring' }
  const line = newSettings({
    'PATCH /lines/a/forwarding': gives({}),
    'PATCH /lines/a/call-recording': gives({ data: { on: true } }),
    'PATCH /lines/a/auto-reply': refuses(403, 'X', 'Only owners'),
    'PATCH /lines/a/crisis': gives({ data: true }),
  })
  expect(await line.updateForwarding('a', rule)).toBe(rule)
  await line.updateForwarding('a', null)
  expect(line.mirrored).toEqual([{ forwarding_rule: '{"default_mode":"ring"}' }, { forwarding_rule: null }])
  expect(await line.updateCallRecording('a', {})).toEqual({ on: true })
  const crisis = { mode: 'oncall_then_988' as const, oncall: [{ name: 'Ana', number: '+15125550143' }], ring_secs: 20 }
  expect(await line.updateCrisis('a', crisis)).toEqual(crisis)
  expect(line.seen.map(({ body }) => body)).toEqual([
    { forwarding_rule: rule },
    { forwarding_rule: null },
    { call_recording: {} },
    { crisis_config: crisis },
  ])
  await expect(line.updateAutoReply('a', {})).rejects.toThrow('Only owners')
  await expect(line.updateMissedCallText('a', {})).rejects.toThrow('missed_call_text_update_failed:404')
  await expect(line.updateMissedCallText('a', undefined)).rejects.toThrow('Invalid settings')
})

test('a setting is null only when the service has no record', async () => {
  const routes: Parameters<typeof newSettings>[0] = { 'GET /lines/a/ai-assistant': refuses(403) }
  const line = newSettings(routes)
  expect([await line.getAiAssistant('a'), await line.getCalendarConfig('a')]).toEqual([null, null])
  routes['GET /lines/a/ai-assistant'] = refuses(503)
  routes['GET /lines/a/calendar'] = new NotSentError('ENOTFOUND')
  await expect(line.getAiAssistant('a')).rejects.toThrow('kivo_api_error|ai_assistant_get_failed|503|')
  await expect(line.getCalendarConfig('a')).rejects.toThrow('calendar_get_failed|0|NOT_SENT')
})

test('crisis settings say whether 988 is a test number', async () => {
  const routes = { 'GET /lines/a/crisis': gives({ data: { newer: 1 }, lifeline: '988' }) }
  const line = newSettings(routes)
  const config = { newer: 1, mode: '988_only', oncall: [], ring_secs: 25 }
  expect(await line.getCrisis('a')).toEqual({ config, lifeline_stand_in: false })
  routes['GET /lines/a/crisis'] = gives({ data: {} })
  expect((await line.getCrisis('a')).lifeline_stand_in).toBe(true)
  routes['GET /lines/a/crisis'] = gives({ lifeline: '988' })
  await expect(line.getCrisis('a')).rejects.toThrow('crisis_get_failed')
})

test.each([
  { why: 'the provider’s page', url: 'https://accounts.google.com/o?state=s', opens: true },
  { why: 'no encryption', url: 'http://accounts.google.com/o?state=s', opens: false },
  { why: 'another host', url: 'https://accounts.google.com.example.com/o?state=s', opens: false },
  { why: 'another port', url: 'https://accounts.google.com:8443/o?state=s', opens: false },
  { why: 'no state', url: 'https://accounts.google.com/o?state=', opens: false },
  { why: 'no address', url: undefined, opens: false },
])('a calendar is connected on the provider’s own page: $why', async ({ url, opens }) => {
  const line = newSettings({ 'POST /oauth/google/start-url': gives({ url }) })
  const asked = await line.calendarConnectUrl('a', 'google').catch((error: Error) => error.message)
  expect(asked).toBe(opens ? url : 'calendar_connect_failed')
})

test('an unknown calendar is asked for nowhere', async () => {
  const line = newSettings({})
  await expect(line.calendarConnectUrl('a', 'apple')).rejects.toThrow('Unknown calendar provider')
  expect(line.seen).toEqual([])
})

test('a reminder and a knowledge answer that may have arrived aren’t sent again as new', async () => {
  const routes: Parameters<typeof newSettings>[0] = {
    'POST /lines/a/sms/reminder': new AnswerLostError('ECONNRESET'),
    'POST /lines/a/ai-learning/faq': new AnswerLostError('ECONNRESET'),
    'GET /lines/a/ai-learning': gives({ data: { faqs: [{ question: 'Open?', answer: 'Yes' }] } }),
  }
  const line = newSettings(routes)
  const to = '+15035550101'
  const remind = () => line.sendReminder('a', to, 'visit', { time: '3 PM' })
  await expect(remind()).rejects.toThrow('reminder_send_failed|0|UNKNOWN')
  line.copies.push({ to, body: 'Another text', telnyx_message_id: null })
  await expect(remind()).rejects.toThrow('reminder_send_failed|0|UNKNOWN')
  line.copies.push({ to, body: 'See you at 3 PM', telnyx_message_id: null })
  expect(await remind()).toEqual({ ok: true, body: 'See you at 3 PM' })
  expect(line.seen).toHaveLength(1)

  const remindInOwnWords = () => line.sendReminder('a', to, 'Bring your card.', { name: '', time: '' })
  await expect(remindInOwnWords()).rejects.toThrow('reminder_send_failed|0|UNKNOWN')
  line.copies.push({ to, body: 'Bring your card.', telnyx_message_id: null })
  expect(await remindInOwnWords()).toEqual({ ok: true, body: 'Bring your card.' })

  await line.addAiFaq('a', 'Open?', 'Yes')
  await expect(line.addAiFaq('a', 'Open?', 'No')).rejects.toThrow('ai_faq_add_failed')
})
