/*
 * Checks the exact policy built from a configuration, the pair of headers in report-only mode, and
 * what is read out of a browser's console message. Addresses that are not set come from the
 * configuration's defaults.
 */
import { expect, test } from 'vitest'

import { resolveKivoConfig } from '#shared/account/kivoConfig.ts'

import { buildMainCsp, cspViolationSummary, mainCspHeaders } from './contentSecurityPolicy.ts'

test('the pages reach only what this build is configured for, each origin named once', () => {
  // The API and the broker share an origin, which must appear once. The signal address is plain
  // ws, so connect-src has to leave it out.
  const config = resolveKivoConfig({
    BUILD_KIVO_API_URL: 'https://one.example/api',
    BUILD_KIVO_BROKER_URL: 'https://one.example/broker',
    BUILD_KIVO_SIGNAL_URL: 'ws://plain.example/ws',
    BUILD_KIVO_PICTURES_URL: 'https://pictures.example/library',
  })
  expect(buildMainCsp(config, { dev: false }).split('; ')).toEqual([
    "default-src 'self'",
    "script-src 'self'",
    "style-src 'self' 'unsafe-inline'",
    "img-src 'self' data: blob: https://storage.kivo.example https://pictures.example",
    "font-src 'self' data:",
    "media-src 'self' blob: data: https://storage.kivo.example",
    "connect-src 'self' https://one.example wss://rtc.kivo.example",
    "frame-src 'self'",
    "object-src 'none'",
    "base-uri 'self'",
    "frame-ancestors 'none'",
  ])
})

// The wide policy is in the enforced header, the narrow one in the header that merely reports.
test('a report-only policy refuses nothing yet', () => {
  const headers = mainCspHeaders(resolveKivoConfig({}), { dev: false, mode: 'report-only' })
  expect(headers['Content-Security-Policy']?.[0]).toContain("connect-src 'self' https: wss:")
  expect(headers['Content-Security-Policy-Report-Only']?.[0]).toContain('wss://signal.kivo.example wss://rtc')
})

// The capital in "Evil" checks that the host is lowercased. A message without a quoted address
// counts as inline, and an unrelated one gives null.
test.each([
  {
    message: `Refused to connect to 'https://Evil.example/x' because it violates the following Content Security Policy directive: "connect-src 'self'".`,
    is: { directive: 'connect-src', host: 'evil.example', reportOnly: false },
  },
  {
    message: `[Report Only] Refused to execute inline script: Content Security Policy directive "script-src 'self'"`,
    is: { directive: 'script-src', host: 'inline', reportOnly: true },
  },
  { message: 'Uncaught TypeError', is: null },
])('what $message tells', ({ message, is }) => expect(cspViolationSummary(message)).toEqual(is))
