/*
 * Checks the support report line by line, and the scrubbing of free text by pairs of input and
 * output. The report tests send a raw record through the allow list and then the formatter, with a
 * fixed clock, so a change in either step shows up.
 */
import { expect, test } from 'vitest'

import { HOUR_MS } from '#shared/time/day.ts'

import { allowListed, diagnosticsLines, scrubText } from './diagnosticsFields.ts'

const NOW = new Date(2026, 2, 5, 15, 7).getTime()

/**
 * Several values are bad on purpose: 'development' comes out as production, the line id with a
 * plus sign and spaces is dropped, 'bad code' becomes no code, and an error 25 hours old counts as
 * none.
 */
const FULL = {
  appVersion: '1.8.2',
  updateChannel: 'latest',
  platform: 'darwin',
  osRelease: '23.4.0',
  arch: 'arm64',
  environment: 'development',
  deviceId: 'dev_7f3a',
  practiceId: 'pr_21',
  signedIn: true,
  sessionRenewedAt: new Date(2026, 2, 5, 9, 14).getTime(),
  lastSyncAt: new Date(2026, 2, 4, 10, 2).getTime(),
  signalConnected: true,
  calling: [
    { lineId: 'ln_1', via: 'own identity', ready: true },
    { lineId: 'ln_2', via: 'line login' },
    { lineId: '+1 555 123 4567', via: 'line login', ready: true },
  ],
  e911Set: true,
  inboxKeyVersion: 2,
  inboxKeyState: 'no_key',
  lastApiError: { at: NOW - HOUR_MS, status: 500, code: 'bad code' },
  unauthorized24h: 3.7,
  lastError: { at: NOW - 25 * HOUR_MS, message: 'line_sync_failed' },
  patient: 'Maria',
}

const linesOf = (record: object) =>
  diagnosticsLines(allowListed(record), { online: true, update: 'not_available', now: NOW })

test('the report of a signed-in computer', () =>
  expect(linesOf(FULL)).toEqual([
    'App: Kivo for Mac 1.8.2 · up to date',
    'Update channel: latest',
    'System: darwin 23.4.0 (arm64)',
    'Device ID: dev_7f3a',
    'Environment: production',
    'Practice ID: pr_21',
    'Signed in: yes',
    'Session started: 9:14 am',
    'Connection: online',
    'Live updates: connected',
    'Last sync: Mar 4, 10:02 am',
    'Calls on this computer: ln_1 (own identity, ready); ln_2 (line login, connecting)',
    '911 address set: yes',
    'Inbox key: version 2 (no key)',
    'Last API error: no code (HTTP 500) at 2:07 pm',
    '401s in 24 hours: 3',
    'Last error: none in 24 hours',
  ]))

test('when signed out, the report says nothing about the practice', () => {
  const lines = linesOf({ ...FULL, signedIn: 'yes', deviceId: '5551234567', appVersion: '1.8 2' })
  // Six lines up to "Signed in: no", then the two errors and the 401 count.
  expect(lines).toHaveLength(9)
  expect(lines.join()).not.toMatch(/pr_21|ln_1|555/)
  expect(lines[0]).toContain('unknown')
})

// The second row keeps its opening bracket because a phone match starts at a plus sign or a digit.
// The last row is cut from 200 characters to 120, or 60 pairs.
test.each([
  ['sent to maria@example.com with Bearer abc.def-1', 'sent to [email] with Bearer [redacted]'],
  ['call from (555) 123-4567 failed', 'call from ([number] failed'],
  [`key ${'a1'.repeat(20)} is gone`, 'key [redacted] is gone'],
  ['x '.repeat(100), 'x '.repeat(60)],
])('%s is scrubbed', (text, scrubbed) => expect(scrubText(text)).toBe(scrubbed))
