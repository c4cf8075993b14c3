/*
 * Drives the forms automations and the client journey through canned service answers. Much of it
 * is about doubt: when the answer to a write is lost, the core reads the state back and reports
 * success only if that state agrees. A route left out of a table acts as a 404 without a NOT_FOUND
 * code, which several cases use to play a service that lacks the feature.
 */
import { expect, test, vi } from 'vitest'

import { AnswerLostError } from '#main/core/api/httpRequest.ts'
import { createTestRequest, gives, refuses } from '#main/core/api/testRequest.ts'
import type { LogEvent } from '#main/core/logEvent.ts'
import { parseApiError } from '#shared/values/apiErrorText.ts'

import { createClientJourney } from './clientJourneyCore.ts'
import { createFormsAutomations } from './formsAutomationsCore.ts'

type Routes = Parameters<typeof createTestRequest>[0]

/**
 * The core comes back together with its test request, so a case can look at the paths and bodies
 * that were sent.
 */
function automations(routes: Routes) {
  const service = createTestRequest(routes)
  const requireSession = async () => ({ practiceId: 'p' })
  return { ...service, core: createFormsAutomations({ request: service.request, requireSession }) }
}

/**
 * The session never changes and the clock stands still, so results depend on the routes alone. The
 * log is a spy whose calls can be read.
 */
function journey(routes: Routes, available = true) {
  const service = createTestRequest(routes)
  const warn = vi.fn<LogEvent>()
  const core = createClientJourney({
    available,
    request: service.request,
    epochGuard: () => () => true,
    now: () => 0,
    warn,
  })
  return { ...service, core, warn }
}

/**
 * Has an older type name and spaces around its URL; neither may survive a save.
 */
const STEP = { id: 'b', type: 'action.webhook', data: { url: ' https://a.example/x ' } }
/**
 * The nodes are stored as b, t, a. Only the edges tell that the chain runs t, a, b.
 */
const STORED = {
  flow_id: 'f1',
  name: 'Welcome',
  enabled: true,
  trigger: { form_id: 'form' },
  graph: {
    nodes: [
      STEP,
      { id: 't', type: 'action_trigger.form_submitted' },
      { id: 'a', type: 'action.tag', data: { tag: 'x' } },
    ],
    edges: [
      { source: 'a', target: 'b' },
      { source: 't', target: 'a' },
    ],
  },
}

test('a stored flow comes back as one chain, and is saved clean', async () => {
  const { core, seen } = automations({ 'GET /flows/f1': gives(STORED), 'PUT /flows/f1': gives({ updated_at: 'now' }) })
  const read = await core.get('f1')
  expect(read).toMatchObject({ enabled: true, branched: false, trigger_form_id: 'form' })
  const saved = await core.save('f1', { name: ' Hi ', enabled: false, spec: read?.spec as never })
  expect(saved).toMatchObject({ name: 'Hi', updated_at: 'now' })
  // The last request is the PUT. Its trigger goes out as node_trigger instead of the stored id t,
  // followed by a and then the webhook step with its present type name and trimmed URL.
  expect(seen.at(-1)?.body).toMatchObject({
    name: 'Hi',
    enabled: false,
    graph: {
      nodes: [
        { id: 'node_trigger' },
        { id: 'a' },
        { type: 'action.webhook_notify', data: { url: 'https://a.example/x' } },
      ],
    },
  })
})

test('a refused save names the step and field, and an unfinished flow is never sent', async () => {
  // The space and the exclamation mark must not reach the tag, which is expected to hold step1.
  const details = { node_id: 'step 1!', field: 'subject' }
  const { core, paths } = automations({
    'GET /flows/f1': gives(STORED),
    'PUT /flows/f1': { status: 422, data: { error: { code: 'INVALID_NODE_CONFIG', details } } },
  })
  const spec = (await core.get('f1'))?.spec as never
  const refused = await core.save('f1', { name: 'A', enabled: true, spec }).catch(parseApiError)
  expect(refused).toMatchObject({ tag: 'automation_save_failed:step1:subject', code: 'INVALID_NODE_CONFIG' })
  await expect(core.save('f1', { name: ' ', enabled: true, spec })).rejects.toThrow('Give it a name.')
  // There is one PUT, from the first save: the blank name was refused before a request was made.
  expect(paths()).toEqual(['GET /flows/f1', 'PUT /flows/f1'])
})

// No code means that the removal succeeded. After a lost answer the flow is read again: without a
// GET route it is gone, and with one it is still there, so the outcome stays UNKNOWN.
test.each([
  { why: 'gone already', routes: { 'DELETE /flows/f1': refuses(404, 'NOT_FOUND') }, code: undefined },
  {
    why: 'an older service only turns it off',
    routes: { 'POST /flows/f1/unpublish': gives({}) },
    code: 'DELETE_UNSUPPORTED',
  },
  { why: 'a lost answer, and it is gone', routes: { 'DELETE /flows/f1': new AnswerLostError('') }, code: undefined },
  {
    why: 'a lost answer, and it is still there',
    routes: { 'DELETE /flows/f1': new AnswerLostError(''), 'GET /flows/f1': gives(STORED) },
    code: 'UNKNOWN',
  },
])('removing a flow: $why', async ({ routes, code }) => {
  const result = await automations(routes).core.remove('f1').catch(parseApiError)
  expect(result?.code).toBe(code)
})

test('switching off counts as done if only its answer was lost', async () => {
  const { core } = automations({
    'POST /flows/f1/enable': new AnswerLostError(''),
    'GET /flows/f1': gives({ ...STORED, enabled: false }),
  })
  // The flow reads back as disabled. That confirms this call and contradicts the next one, which
  // therefore fails.
  await core.setEnabled('f1', false)
  await expect(core.setEnabled('f1', true)).rejects.toThrow('automation_enable_failed')
})

test('one unknown submission doesn’t keep the others from being told; a service without journeys does', async () => {
  const path = (id: string) => `POST /client-journey/submissions/${id}/status`
  const { core, paths, warn } = journey({
    [path('a')]: refuses(404, 'NOT_FOUND'),
    [path('b')]: refuses(500),
    [path('c')]: refuses(429),
  })
  // The NOT_FOUND settles a, and the 500 leaves b open. The 429 at c ends the round, so c and d
  // come back too, although d was never asked about.
  expect(await core.submissionStatus(['a', 'b', 'c', 'd'], 'done')).toEqual(['b', 'c', 'd'])
  // Nothing answers for e, which reads as a service without journeys: f is not asked about, and
  // nothing is left to retry.
  expect(await core.submissionStatus(['e', 'f'], 'done')).toEqual([])
  expect(paths()).toEqual(['a', 'b', 'c', 'e'].map(path))
  // There is no entry for e, because a service without journeys isn't logged as a failure.
  expect(warn.mock.calls.map(([, meta]) => meta?.status)).toEqual([404, 500, 429])
})

const DRAFT = { enabled: true, booking_form_id: 'f', reply_subject: 'Hi', reply_body: 'There', assignee_sub: null }

// BOOKING_PAGE_OTHER has no text of its own; its prefix is enough to blame the field. In the lost
// case there are no settings to read back, so the code stays UNKNOWN. In the last case the 2 is
// the default, as the answer holds no hours.
test.each([
  {
    why: 'a code of the booking page',
    answer: refuses(422, 'BOOKING_PAGE_OTHER'),
    says: { error: 'That isn’t one of your booking pages. Pick another.', field: 'booking_form_id' },
  },
  {
    why: 'not allowed',
    answer: refuses(403, 'FORBIDDEN', 'no'),
    says: { error: 'Only Owners and Admins can change this.' },
  },
  { why: 'lost on the way', answer: new AnswerLostError(''), says: { ok: false, code: 'UNKNOWN' } },
  {
    why: 'no settings in the answer',
    answer: gives({}),
    says: { ok: true, settings: { ...DRAFT, waiting_after_business_hours: 2 } },
  },
])('saving the journey: $why', async ({ answer, says }) => {
  expect(await journey({ 'PUT /client-journey/settings': answer }).core.saveSettings(DRAFT)).toMatchObject(says)
})

test('a save or a Done whose answer was lost is found again', async () => {
  // Both writes lose their answers and the reads decide. An empty waiting list shows that j is
  // done, and stored settings equal to the draft show the save. The hours arrive as the text '3'
  // and come out as a number.
  const { core } = journey({
    'POST /client-journey/j/done': new AnswerLostError(''),
    'GET /client-journey/waiting': gives({ items: [] }),
    'PUT /client-journey/settings': new AnswerLostError(''),
    'GET /client-journey/settings': gives({ settings: { ...DRAFT, waiting_after_business_hours: '3' } }),
  })
  expect(await core.saveSettings(DRAFT)).toMatchObject({ ok: true, settings: { waiting_after_business_hours: 3 } })
  expect(await core.markDone('j')).toEqual({ ok: true })
})

test('who is waiting: broken entries are dropped, and a failure is not an empty list', async () => {
  const item = { journey_id: 'j', since: '2026-03-04T12:00:00Z', reason: 'no_email' }
  // An unknown reason, a null and a blank journey_id each drop their entry. The last one stays,
  // even without a submission_id, which becomes empty text.
  const items = [{ ...item, reason: 'bored' }, null, { ...item, journey_id: ' ' }, item]
  const { core } = journey({ 'GET /client-journey/waiting': gives({ items }) })
  expect(await core.listWaiting()).toMatchObject({ available: true, items: [{ ...item, submission_id: '' }] })
  await expect(journey({ 'GET /client-journey/waiting': refuses(500) }).core.listWaiting()).rejects.toThrow(
    'Couldn’t load',
  )
  expect(await journey({}).core.listWaiting()).toEqual({ available: false, items: [] })
})
