/*
 * Runs the settings reader and the setup over a test request whose routes give fixed answers, and
 * checks what each answer turns into. The setup cases show when the service's code wins over the
 * status and when the outcome has to stay unknown. The read cases show how single fields fall back
 * and which answers fail as a whole.
 */
import { expect, test } from 'vitest'

import { AnswerLostError, NotSentError } from '#main/core/api/httpRequest.ts'
import { createTestRequest, gives, refuses } from '#main/core/api/testRequest.ts'

import { createEmailSettings } from './emailSettingsCore.ts'
import { createEmailSetup } from './emailSetupCore.ts'

/**
 * Has to match `DOMAIN_ID_PATTERN`, or `domainFrom` would drop the domain that the settings test
 * expects.
 */
const DOMAIN_ID = `d_${'a'.repeat(40)}`
/**
 * Both factories share one request, so `seen` holds the calls of either.
 */
const served = (routes: Parameters<typeof createTestRequest>[0]) => {
  const { request, seen } = createTestRequest(routes)
  const deps = { request, info: () => {} }
  return { ...createEmailSettings(deps), ...createEmailSetup(deps), seen }
}

/**
 * The spaces, the capital and the line break are there for the body check below: the local part is
 * sent trimmed and in lower case, the name only trimmed.
 */
const input = { local_part: ' Willow ', display_name: ' Willow\n', request_key: 'k'.repeat(32) }

// `gives: true` expects a success, and a text expects that code. Without `gives`, the code in the
// answer itself is expected, so the 401 has to come back as `FRESH_SIGN_IN_REQUIRED`.
test.each([
  { why: 'the address was made', answer: gives({ settings: { address: 'A@B.example' }, created: true }), gives: true },
  { why: 'an unreadable success is still one', answer: gives(null), gives: true },
  { why: 'an earlier attempt made it', answer: refuses(409, 'ALREADY_DONE'), gives: true },
  { why: 'the service’s code wins over the status', answer: refuses(401, 'FRESH_SIGN_IN_REQUIRED') },
  { why: 'an unlisted code reads by its status', answer: refuses(403, 'NEW'), gives: 'forbidden' },
  { why: 'a listed code on a 503 is a decision', answer: refuses(503, 'PRACTICE_CHECK_UNAVAILABLE') },
  { why: 'nothing was sent', answer: new NotSentError('offline'), gives: 'offline' },
  { why: 'a lost answer may have made the address', answer: new AnswerLostError('reset'), gives: 'unknown' },
  { why: 'so may a broken service', answer: refuses(500), gives: 'unknown' },
])('setup: $why', async ({ answer, gives: expected }) => {
  const email = served({ 'POST /email/setup': answer })
  const result = await email.setup(input)
  // An answer without `data` makes this false, which does no harm: the cases built on an error
  // name their own `gives`, and that is used first.
  const code = 'data' in answer && (answer.data as { error?: { code: string } } | null)?.error?.code
  expect(result).toMatchObject(expected === true ? { ok: true } : { ok: false, code: expected ?? code })
  expect(email.seen[0]?.body).toEqual({ local_part: 'willow', display_name: 'Willow' })
})

test('settings: each field falls back on its own, and what can’t be told counts as paused', async () => {
  // 3 found of 2 makes no sense, so both counts have to come back as null while the domain stays.
  const domain = { id: DOMAIN_ID, name: 'Willow.example', status: 'bound', found: 3, total: 2, missing: 'signing' }
  // `paused` is expected to fall back to `not_set_up`. `sending_paused` is the text `'false'` and
  // not the boolean, so it still counts as paused.
  const settings = { status: 'paused', address: 'Hi@Mail.example', sending_paused: 'false', domain }
  const email = served({ 'GET /email/settings': gives({ settings, access: 'admin' }) })
  expect(await email.settings()).toMatchObject({
    state: 'ok',
    access: 'read_only',
    settings: {
      status: 'not_set_up',
      address: 'hi@mail.example',
      sending_paused: true,
      domain: { name: 'willow.example', status: 'checking', found: null, total: null, missing: 'signing' },
    },
  })
})

// The same answer goes to both reads, to show where they differ: a 403 is `forbidden` for the
// usage but an error for the settings.
test.each([
  { answer: refuses(404), settings: { state: 'off' }, usage: { state: 'off' } },
  { answer: refuses(403, 'E2'), settings: { state: 'error', code: 'failed' }, usage: { state: 'forbidden' } },
  { answer: gives({}), settings: { code: 'malformed' }, usage: { code: 'malformed' } },
  { answer: new NotSentError('offline'), settings: { state: 'offline' }, usage: { state: 'offline' } },
])('a read answered $answer gives $settings.state', async ({ answer, settings, usage }) => {
  const email = served({ 'GET /email/settings': answer, 'GET /email/usage': answer })
  expect([await email.settings(), await email.usage()]).toMatchObject([settings, usage])
})

test('terms need pages that open over https', async () => {
  // Only `terms_url` is at fault, so the `http` link alone has to make the answer malformed.
  const terms = { terms_version: '1', aup_version: '2', terms_url: 'http://a.example', aup_url: 'https://a.example' }
  const email = served({ 'GET /email/terms': gives(terms) })
  expect(await email.terms()).toEqual({ ok: false, code: 'malformed' })
})
