/*
 * Each row runs a few build settings through buildSettingsIn and resolveKivoConfig, then compares
 * only the config fields that the row names.
 */
import { expect, test } from 'vitest'

import { buildSettingsIn, resolveKivoConfig } from './kivoConfig.ts'

// ENV and EMERGENCY_CALLING are compared untrimmed, so ' staging' gives production and ' 0' keeps
// the prompts; ' report-only ' is trimmed first and counts.
test.each([
  { why: 'blanks are no setting', given: { APP_NAME: '  ' }, gives: { appName: 'Kivo' } },
  { why: 'blanks around one go', given: { APP_ID: ' kivo ' }, gives: { appId: 'kivo', practiceScope: true } },
  { why: 'the line-only build', given: { APP_ID: 'kivo_line' }, gives: { practiceScope: false } },
  { why: 'staging is written exactly so', given: { ENV: ' staging' }, gives: { environment: 'production' } },
  { why: 'only "0" turns the 911 prompts off', given: { EMERGENCY_CALLING: ' 0' }, gives: { emergencyCalling: true } },
  { why: 'a policy to watch', given: { CSP_MODE: ' report-only ' }, gives: { cspMode: 'report-only' } },
  {
    why: 'one slash before the way back to a forgotten password',
    given: { AUTH_URL: 'https://in.example' },
    gives: { passwordResetUrl: 'https://in.example/setup/forgot' },
  },
])('$why', ({ given, gives }) => {
  // Rows omit the prefix: APP_ID becomes BUILD_KIVO_APP_ID, without which the filter would drop
  // it.
  const settings = Object.fromEntries(Object.entries(given).map(([name, value]) => [`BUILD_KIVO_${name}`, value]))
  expect(resolveKivoConfig(buildSettingsIn({ ...settings, HOME: '/' }))).toMatchObject(gives)
})
