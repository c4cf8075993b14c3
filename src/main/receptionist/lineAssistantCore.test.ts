/*
 * Checks how crisis settings and a line's assistant treat answers that are partial, refused or
 * unexpected. The canned routes are replaced between calls on the same object, so one instance
 * meets several answers in turn.
 */
import { expect, test } from 'vitest'

import { createTestRequest, gives, refuses } from '#main/core/api/testRequest.ts'

import { createCrisis } from './crisisCore.ts'
import { createLineAssistant } from './lineAssistantCore.ts'

const requireSession = async () => ({})

test('crisis settings say whether 988 is a test number', async () => {
  // The record holds one unknown field: it has to survive, while mode, oncall and ring_secs are
  // filled in with defaults.
  const routes = { 'GET /lines/a/crisis': gives({ data: { newer: 1 }, lifeline: '988' }) }
  const crisis = createCrisis({ ...createTestRequest(routes), requireSession })
  const config = { newer: 1, mode: '988_only', oncall: [], ring_secs: 25 }
  expect(await crisis.getCrisis('a')).toEqual({ config, lifeline_stand_in: false })
  routes['GET /lines/a/crisis'] = gives({ data: {} })
  expect((await crisis.getCrisis('a')).lifeline_stand_in).toBe(true)
  // The lifeline alone isn't enough: without data the read fails.
  routes['GET /lines/a/crisis'] = gives({ lifeline: '988' })
  await expect(crisis.getCrisis('a')).rejects.toThrow('crisis_get_failed')
})

test('crisis settings are sent whole, and are what was sent unless the service answers with a record', async () => {
  // true is no record, so the result has to come from what was sent.
  const { request, seen } = createTestRequest({ 'PATCH /lines/a/crisis': gives({ data: true }) })
  const config = { mode: 'oncall_then_988' as const, oncall: [{ name: 'Ana', number: '+15125550143' }], ring_secs: 20 }
  expect(await createCrisis({ request, requireSession }).updateCrisis('a', config)).toEqual(config)
  expect(seen[0]?.body).toEqual({ crisis_config: config })
})

test('an assistant that may not be seen is none; one that can’t be read is a failure', async () => {
  const routes: Parameters<typeof createTestRequest>[0] = { 'GET /lines/a/ai-assistant': refuses(403) }
  const { getAiAssistant } = createLineAssistant({ ...createTestRequest(routes), requireSession })
  expect(await getAiAssistant('a')).toBeNull()
  // Unlike the 403, a 503 must reach the caller as an error with its tag and status.
  routes['GET /lines/a/ai-assistant'] = refuses(503)
  await expect(getAiAssistant('a')).rejects.toThrow('kivo_api_error|ai_assistant_get_failed|503|')
})
