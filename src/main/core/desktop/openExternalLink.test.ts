/*
 * Checks which addresses open at once, which need a question and which are blocked, first on
 * decideExternalUrl alone and then through openExternalLink. The second part runs on a fake shell
 * that records what was opened and asked, and answers with the button set in "answer".
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'

import { installTestRuntime } from '#main/core/testRuntime.ts'
import { resolveKivoConfig } from '#shared/account/kivoConfig.ts'
import type { Question } from '#shell/api.ts'

import { decideExternalUrl } from './externalLinkRules.ts'
import { openExternalLink } from './openExternalLink.ts'

const config = resolveKivoConfig({
  BUILD_KIVO_API_URL: 'https://api.staging.example',
  BUILD_KIVO_STORAGE_URL: 'https://files.provider.example',
})

// Port 443 is the default of https, so the URL parser drops it and the address passes, unlike
// 8443. The folder of updates must match as a whole name: "kivo-updates-2" only shares its
// beginning. In the last case the parser reads the backslash as a slash, so the host is
// kivo.example and the rest is its path.
test.each([
  { url: 'http://kivo.example/', is: 'scheme' },
  { url: 'file:///etc/passwd', is: 'scheme' },
  { url: 'mailto:ada@x.example', is: 'scheme' },
  { url: 'https://kivo.example@evil.example/', is: 'credentials' },
  { url: 'https://kivo.example:8443/', is: 'port' },
  { url: 'https://kivo.example:443/', is: 'open' },
  { url: `https://kivo.example/${'a'.repeat(8192)}`, is: 'not_a_url' },
  { url: 'https://HELP.kivo.example/a', is: 'open' },
  { url: 'https://notkivo.example/', is: 'confirm' },
  { url: 'https://api.staging.example/', is: 'open' },
  { url: 'https://files.provider.example/kivo-updates/mac', is: 'open' },
  { url: 'https://files.provider.example/kivo-updates-2/mac', is: 'confirm' },
  { url: 'https://checkout.stripe.com/pay', is: 'open' },
  { url: 'https://kivo.example\\@evil.example/', is: 'open' },
])('$url: $is', ({ url, is }) => {
  const decision = decideExternalUrl(url, config)
  expect(decision.action === 'block' ? decision.reason : decision.action).toBe(is)
})

test('the help pages of the porting guides open without a question', () => {
  const decisions = Object.values(config.carrierHelpUrls).map((url) => decideExternalUrl(url, config).action)
  // Comparing sets also fails when there are no help pages, since an empty set isn't equal to one
  // with "open".
  expect(new Set(decisions)).toEqual(new Set(['open']))
})

const opened: string[] = []
const asked: Question[] = []
/**
 * The index of the pressed button: 0 opens, 1 cancels.
 */
let answer = 0

beforeEach(() => {
  installTestRuntime({
    shell: {
      openExternal: async (url: string) => void opened.push(url),
      ask: async (question: Question) => {
        asked.push(question)
        return answer
      },
    },
  })
  vi.spyOn(console, 'info').mockImplementation(() => {})
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})

afterEach(() => vi.restoreAllMocks())

test('an unknown site opens only after confirmation, and exactly the checked address opens', async () => {
  expect(await openExternalLink('https://kivo.example\\@evil.example/', { source: 'message' })).toBe('opened')
  // The address that opens is the parsed one, with a slash in place of the backslash. Taking it
  // out of the list leaves only the clinic's for the next check.
  expect(opened.splice(0)).toEqual(['https://kivo.example/@evil.example/'])

  expect(await openExternalLink('https://clinic.example/a', { source: 'message' })).toBe('opened')
  answer = 1
  expect(await openExternalLink('https://clinic.example/b', { source: 'message' })).toBe('cancelled')
  expect(opened).toEqual(['https://clinic.example/a'])
  expect(asked[0]).toMatchObject({ message: 'Open clinic.example in your browser?', defaultButton: 1, cancelButton: 1 })

  // The same address is blocked or opened by its source alone: only "app" allows the schemes of
  // other programs.
  expect(await openExternalLink('mailto:a@b.example', { source: 'window_open' })).toBe('blocked')
  expect(await openExternalLink('mailto:a@b.example', { source: 'app' })).toBe('opened')
})
