/*
 * Runs the profile and account-closing cores against canned answers keyed by method and path. The
 * cases are mostly failures: a photo upload that stops halfway, refused or unreadable answers, and
 * writes whose outcome has to be read back or reported as unknown.
 */
import { expect, test } from 'vitest'

import { AnswerLostError } from '#main/core/api/httpRequest.ts'
import { createTestRequest, gives, refuses } from '#main/core/api/testRequest.ts'

import { createClosing } from './closingCore.ts'
import { createProfile, type ProfileDeps } from './profileCore.ts'

/**
 * The case's own deps are spread last, so it replaces just the dependency it is about and keeps
 * the working defaults for the rest.
 */
function newProfile(routes: Parameters<typeof createTestRequest>[0], deps: Partial<ProfileDeps> = {}) {
  const { request, paths } = createTestRequest(routes)
  const defaults = { putToStorage: async () => true, epochGuard: () => () => true, warn: () => {} }
  return { profile: createProfile({ request, ...defaults, ...deps }), paths }
}

test.each<[string, Partial<ProfileDeps>]>([
  ['the storage host refuses it', { putToStorage: async () => false }],
  ['the storage host can’t be reached', { putToStorage: () => Promise.reject(new AnswerLostError()) }],
  ['the person signed out meanwhile', { epochGuard: () => () => false }],
])('a photo is not finalized when %s', async (_why, deps) => {
  const { profile, paths } = newProfile({ 'POST /me/avatar/initiate': gives({ gcs_path: 'p' }) }, deps)
  await expect(profile.uploadAvatar({ mime: 'image/png', dataB64: 'AAAA' })).rejects.toThrow('didn’t upload')
  // The list of paths is the proof: initiate was asked, and no finalize followed.
  expect(paths()).toEqual(['POST /me/avatar/initiate'])
})

// A clear refusal keeps its code and words. An unreadable success and a 502 both become UNKNOWN,
// because the device may have been removed all the same.
test.each([
  [refuses(403, 'NOT_YOURS', 'Not your device.'), 'NOT_YOURS: Not your device.'],
  [gives(null), /^UNKNOWN: /],
  [refuses(502), /^UNKNOWN: /],
])('removing a device answered with %o fails with "%s"', async (answer, message) => {
  // The slash in the id must arrive encoded, or a/b would read as two path segments.
  const { profile } = newProfile({ 'POST /devices/a%2Fb/revoke': answer })
  await expect(profile.signOutDevice('a/b')).rejects.toThrow(message)
})

test('only a 404 means that there is no device list', async () => {
  // An empty route table acts as a 404 here, since devices() gives null for no other answer.
  expect(await newProfile({}).profile.devices()).toBeNull()
  await expect(newProfile({ 'GET /me/devices': refuses(503, 'DOWN') }).profile.devices()).rejects.toThrow('DOWN')
})

test('an unreadable answer to a deletion request is settled by the request on file', async () => {
  const filed = { requested_at: '2026-03-05T12:00:00Z' }
  const closing = createClosing(
    createTestRequest({
      'POST /account/delete-request': gives(null),
      'GET /account/delete-request': gives({ request: filed }),
    }),
  )
  expect(await closing.requestDeletion()).toEqual(filed)
})

test('a close request stays unknown when its response is lost and the read-back fails too', async () => {
  const lost = new AnswerLostError()
  const closing = createClosing(
    createTestRequest({ 'POST /practice/close-request': lost, 'GET /practice/close-request': lost }),
  )
  await expect(closing.requestClose('Willow')).rejects.toThrow(/^UNKNOWN: /)
})
