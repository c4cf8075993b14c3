/*
 * Checks the sentences shown when a form link or logo change fails, and that a failed upload stops
 * before the logo is finalized. Routes, storage and the session guard are faked, so each case sets
 * just the part that goes wrong.
 */
import { expect, test, vi } from 'vitest'

import { AnswerLostError, NotSentError } from '#main/core/api/httpRequest.ts'
import { createTestRequest, gives, refuses } from '#main/core/api/testRequest.ts'

import { createPracticeSettings } from './practiceSettingsCore.ts'

/**
 * These four bytes are enough to pass the picture check, so the storage and session cases below
 * get as far as the upload.
 */
const PNG = [0x89, 0x50, 0x4e, 0x47]

/**
 * The guard gives the same reply whenever it is asked: with sameSession false, the session counts
 * as changed by the time the upload ends.
 */
function settingsWith(routes: Parameters<typeof createTestRequest>[0], { stored = true, sameSession = true } = {}) {
  const { request, seen } = createTestRequest(routes)
  const putToStorage = vi.fn<(grant: unknown, bytes: Uint8Array) => Promise<boolean>>(async () => stored)
  return {
    seen,
    putToStorage,
    ...createPracticeSettings({ request, putToStorage, epochGuard: () => () => sameSession, warn() {} }),
  }
}

// The first two cases share status 404 and differ in code. A known code is looked up first, so
// slug_unavailable gives its own sentence, while NOT_FOUND falls through to the one for the
// status.
test.each([
  {
    why: 'a code wins over the status',
    answer: refuses(404, 'slug_unavailable'),
    says: 'That link is taken. Try another.',
  },
  { why: 'an older service', answer: refuses(404, 'NOT_FOUND'), says: 'This needs a newer Kivo server.' },
  { why: 'nothing was sent', answer: new NotSentError('offline'), says: 'The link couldn’t be changed. Try again.' },
  { why: 'nobody can tell', answer: new AnswerLostError('reset'), says: 'UNKNOWN' },
])('a form link that can’t be changed: $why', async ({ answer, says }) => {
  await expect(settingsWith({ 'PATCH /practice/slug': answer }).setSlug('new')).rejects.toThrow(says)
})

// The empty answer has no practice_slug, so setSlug falls back to the slug it was given.
test('a form link is shown although the answer lacks it', async () => {
  const { setSlug } = settingsWith({ 'PATCH /practice/slug': gives({}) })
  expect(await setSlug('new')).toEqual({ practice_slug: 'new' })
})

// A case names only what differs from a good upload; the test's parameters fill in a PNG type and
// bytes, and settingsWith fills in the rest.
test.each([
  { why: 'another type', mime: 'image/gif', bytes: PNG, says: 'Use a PNG or JPG.' },
  { why: 'a file that only claims to be a picture', mime: 'image/png', bytes: [1, 2, 3, 4], says: 'Use a PNG or JPG.' },
  { why: 'a refusal by the storage', stored: false, says: 'The logo didn’t upload. Try again.' },
  { why: 'a practice switch during the upload', sameSession: false, says: 'The logo didn’t upload. Try again.' },
])('a logo is never finished after $why', async ({ mime = 'image/png', bytes = PNG, says, ...upload }) => {
  const settings = settingsWith({ 'POST /uploads/logo/initiate': gives({ gcs_path: 'a' }) }, upload)
  const dataB64 = Buffer.from(bytes).toString('base64')
  await expect(settings.uploadLogo({ mime, dataB64 })).rejects.toThrow(says)
  // The error alone wouldn't show how far the upload went, so the requests seen are checked too.
  expect(settings.seen.map(({ path }) => path)).not.toContain('POST /uploads/logo/finalize')
})
