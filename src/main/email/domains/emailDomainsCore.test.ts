/*
 * Tests the domain connection against a scripted service, with a clock, a practice and a DNS host
 * that a test can change. The link tests go through check, connectUrl and openConnect in that
 * order, because each step needs what the one before it stored. The others give answers from sound
 * to broken to cleanCheck or sendSteps, and compare what comes out.
 */
import { expect, test, vi } from 'vitest'

import { AnswerLostError } from '#main/core/api/httpRequest.ts'
import { createTestRequest, gives, refuses } from '#main/core/api/testRequest.ts'
import { HOUR_MS, MINUTE_MS } from '#shared/time/day.ts'

import { cleanCheck, connectUrlAllowed } from './domainRecords.ts'
import { createEmailDomains } from './emailDomainsCore.ts'

const ID = `d_${'a'.repeat(40)}`
const HOST = 'dns-host.example'
const input = { domain_id: ID, template: 'sending' } as const

/**
 * Sound and required by default. The capital and the closing dot in the name make the plain case
 * cover the tidying of names as well.
 */
const record = (more: object = {}) => ({
  purpose: 'spf',
  type: 'TXT',
  name: 'Willow.example.',
  expected: 'v=spf1 ~all',
  state: 'found',
  required: true,
  ...more,
})
const checkOf = (more: object = {}) => ({
  check: {
    domain_id: ID,
    domain: 'willow.example',
    status: 'verifying',
    connect_automatically: true,
    connect_host: HOST,
    records: [record()],
    ...more,
  },
})

function domains(link = `https://${HOST}/connect`) {
  // The closures below share these three, so a test can change them after the core is made.
  let [host, now, practice] = [HOST, 0, 'willow']
  const opened = vi.fn<(url: string) => Promise<void>>(async () => {})
  const { request, paths } = createTestRequest({
    // A function rather than a fixed answer, so that the host is read at each request and moveTo
    // shows in the next check.
    [`GET /email/domains/${ID}/check`]: () => gives(checkOf({ connect_host: host })),
    // Two hours is longer than the half hour for which the core keeps a link, so its own limit is
    // the one tested.
    [`POST /email/domains/${ID}/connect-url`]: () =>
      gives({ url: link, expires_at: new Date(now + 2 * HOUR_MS).toISOString() }),
  })
  const core = createEmailDomains({
    request,
    practiceId: async () => practice,
    openInBrowser: opened,
    now: () => now,
    info: () => {},
    warn: () => {},
  })
  return {
    ...core,
    opened,
    paths,
    moveTo: (next: string) => void (host = next),
    wait: (ms: number) => void (now += ms),
    switchTo: (next: string) => void (practice = next),
  }
}

test('a sign-in link opens once, on the host that the last check named', async () => {
  const core = domains()
  // No check has named a host yet, so the core refuses by itself; the empty list of paths shows
  // that no request went out.
  expect(await core.connectUrl(input)).toEqual({ ok: false, code: 'DOMAIN_CONNECT_NOT_OFFERED' })
  expect(core.paths()).toEqual([])

  await core.check(input)
  expect(await core.connectUrl(input)).not.toHaveProperty('url')
  // Both calls start before either ends. The first takes the link out before it opens the browser,
  // so the second finds none.
  expect(await Promise.all([core.openConnect(input), core.openConnect(input)])).toEqual([
    { ok: true },
    { ok: false, code: 'no_url' },
  ])
  expect(core.opened).toHaveBeenCalledExactlyOnceWith(`https://${HOST}/connect`)
})

test.each([
  {
    why: 'another host was named meanwhile',
    change: (core: ReturnType<typeof domains>) => core.moveTo('other.example'),
  },
  { why: 'half an hour has passed', change: (core: ReturnType<typeof domains>) => core.wait(30 * MINUTE_MS) },
  { why: 'the person switched practice', change: (core: ReturnType<typeof domains>) => core.switchTo('harbor') },
])('a link ends when $why', async ({ change }) => {
  const core = domains()
  await core.check(input)
  await core.connectUrl(input)
  change(core)
  // The new check drops the link if the host changed. In the other two cases it changes nothing:
  // the link has expired at exactly 30 minutes, or the key now belongs to another practice.
  await core.check(input)
  expect(await core.openConnect(input)).toEqual({ ok: false, code: 'no_url' })
  expect(core.opened).not.toHaveBeenCalled()
})

test.each([
  ['https://dns-host.example:443/a', true],
  ['https://DNS-host.example/a', true],
  ['https://dns-host.example:8443/a', false],
  ['https://login.dns-host.example/a', false],
  ['https://dns-host.example.evil.example/a', false],
  ['https://dns-host.example@evil.example/a', false],
  ['https://me@dns-host.example/a', false],
  ['http://dns-host.example/a', false],
  ['https://dns-host.example\\@evil.example', false],
  ['javascript://dns-host.example/%0aalert(1)', false],
])('%s may open: %s', async (url, allowed) => {
  expect(connectUrlAllowed(url, HOST)).toBe(allowed)
  // The same link also goes through connectUrl, which shows that the rule is applied there and not
  // just defined.
  const core = domains(url)
  await core.check(input)
  expect(await core.connectUrl(input)).toMatchObject(allowed ? { ok: true } : { code: 'blocked' })
})

test('a check counts every record, and shows only sound ones under the domain', () => {
  const elsewhere = record({ name: 'evil.example' })
  const strange = [record({ type: 'CNAME' }), record({ expected: 'naïve' }), 'junk']
  const many = Array.from({ length: 12 }, () => record({ expected: null }))
  const view = (records: unknown[], more = {}) => cleanCheck(checkOf({ ready: true, records, ...more }))?.view
  // Of five entries, "junk" is no object and isn't counted. The other four are required and found,
  // but the foreign name, the CNAME and the value outside ASCII are left out of the shown records.
  expect(view([elsewhere, ...strange, record()])).toMatchObject({
    found: 4,
    required: 4,
    ready: true,
    records: [{ name: 'willow.example', value: 'v=spf1 ~all' }],
  })
  // The thirteenth record lies beyond the twelve that are shown, yet it still holds back ready.
  expect(view([...many, record({ state: 'not_yet' })])).toMatchObject({ found: 12, required: 13, ready: false })
  // The service says ready here too, but with no required record that isn't enough.
  expect(view([])).toMatchObject({ ready: false })
  // An IP address is no domain name, so no connection is offered. The capitals make the key
  // unknown, and the name is then dropped, although "x" alone would do.
  expect(view([], { connect_host: '10.0.0.1', dns_host: { key: 'GoDaddy', name: 'x' } })).toMatchObject({
    connect_automatically: false,
    host: { key: 'unknown', name: null },
  })
})

// The cases turn on whether something may have been sent. A lost answer, a bare 502 and "sent"
// without a date stay unknown, while a 503 with a listed code is a plain refusal.
test.each([
  { answer: gives({ sent: true, expires_at: '2026-01-01' }), result: { ok: true } },
  { answer: gives({ sent: false }), result: { code: 'failed' } },
  { answer: gives({ sent: true }), result: { code: 'unknown' } },
  { answer: new AnswerLostError('reset'), result: { code: 'unknown' } },
  { answer: refuses(502), result: { code: 'unknown' } },
  { answer: refuses(503, 'STEPS_UNAVAILABLE'), result: { code: 'STEPS_UNAVAILABLE' } },
  { answer: refuses(422), result: { code: 'INVALID_ADDRESS' } },
  { answer: refuses(422, 'INVALID_NOTE', 'The note can only be plain text.'), result: { code: 'note_html' } },
  { answer: refuses(422, 'INVALID_NOTE', 'No.'), result: { code: 'note_link' } },
])('steps answered with $answer end as $result', async ({ answer, result }) => {
  const { request, seen } = createTestRequest({ [`POST /email/domains/${ID}/send-steps`]: answer })
  // Rejects when called, so the test would fail if sendSteps asked for the practice or opened the
  // browser.
  const unused = () => Promise.reject(new Error('unused'))
  const deps = { request, practiceId: unused, openInBrowser: unused, now: () => 0, info: () => {}, warn: () => {} }
  const { sendSteps } = createEmailDomains(deps)
  expect(await sendSteps({ domain_id: ID, to: 'a@b.example', note: '' })).toMatchObject(result)
  // The empty note must be missing from the body, not sent as empty text.
  expect(seen[0]?.body).toEqual({ to: 'a@b.example' })
})
