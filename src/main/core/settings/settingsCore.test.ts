/*
 * Checks the settings modules against a scripted service that records each request, so a test can
 * assert what was sent as well as what came back. Answers are keyed by method and path, and come
 * in three kinds: done, refused and lost. The local settings are tested with an in-memory file
 * instead.
 */
import { expect, test } from 'vitest'

import type { ServiceAnswer, ServiceCall } from '#main/core/signedInRequest.ts'

import { createClientLocation } from './clientLocationCore.ts'
import { createLocalSettings } from './localSettingsCore.ts'
import { createMessagingSettings } from './messagingSettingsCore.ts'
import { createSettings } from './settingsCore.ts'

const done = (data: unknown, status = 200): ServiceAnswer => ({ status, data, outcome: 'done' })
/**
 * Status 0 with an unknown outcome: the request may or may not have taken effect.
 */
const lost: ServiceAnswer = { status: 0, data: null, outcome: 'unknown' }
const refused = (status: number, message?: string): ServiceAnswer => ({
  status,
  data: message ? { error: { message } } : null,
  outcome: 'refused',
})

/** A service that gives these answers, and what it was asked. */
function serviceWith(answers: Record<string, ServiceAnswer>) {
  const asked: unknown[] = []
  const request = async (path: string, { method = 'GET', body, usable }: ServiceCall = {}) => {
    asked.push(body === undefined ? `${method} ${path}` : [`${method} ${path}`, body])
    // A path without a scripted answer behaves like a 404, which some tests rely on.
    const answer = answers[`${method} ${path}`] ?? refused(404)
    // Applies the caller's own usable check, so a success with an unfit body reaches the code
    // under test as unknown.
    const isUnusable = answer.outcome === 'done' && usable?.(answer.data) === false
    return isUnusable ? { ...answer, outcome: 'unknown' as const } : answer
  }
  return { asked, request, requireSession: async () => {} }
}

const settingsWith = (answers: Record<string, ServiceAnswer>) => {
  const { request, asked } = serviceWith(answers)
  const settings = createSettings({
    request,
    // The part of the address before the @ matters: the bootstrap test expects it as the first
    // name.
    activeSession: async () => ({ practiceId: 'p', token: 't', tokenExpiry: null, userEmail: 'ada@x.example' }),
    refreshPlace: async () => {},
    warn: () => {},
  })
  return { ...settings, asked }
}

test('only a valid colour is sent, and only a 200 counts as saved', async () => {
  const { setBrandColor, asked } = settingsWith({ 'PATCH /practice': done(null, 204) })
  // One digit short, so it is rejected before any request, as the empty list below confirms.
  expect(await setBrandColor('#3F6E5')).toMatchObject({ code: 'invalid_input' })
  expect(asked).toEqual([])
  // A 204 is a success by outcome, yet it still must not count as saved. Null is a valid colour
  // and is sent as it is.
  expect(await setBrandColor(null)).toMatchObject({ ok: false, code: 'UNKNOWN' })
  expect(asked).toEqual([['PATCH /practice', { brand_color: null }]])
})

test('no second practice is made when the answer to the first was lost', async () => {
  const practice = { id: 'p1', name: 'Ada Care', display_name: '' }
  const found = { 'POST /onboarding/bootstrap': lost, 'GET /memberships': done({ memberships: [{ practice }, {}] }) }
  const given = { practice_name: 'Ada Care', practice_type: 'solo' }
  // The listed practice has the name that was asked for, which settles the lost answer as a
  // success. The empty entry beside it must be skipped, not break the search.
  expect(await settingsWith(found).bootstrapPractice(given)).toEqual({ ok: true })
  const nothing = settingsWith({ 'POST /onboarding/bootstrap': lost })
  // Here the memberships request gets a 404, so nothing proves that the practice exists and the
  // lost answer is thrown with its status 0.
  await expect(nothing.bootstrapPractice(given)).rejects.toThrow('kivo_api_error|bootstrap_practice_failed|0|')
  expect(nothing.asked[0]).toMatchObject([expect.anything(), { first_name: 'ada', last_name: '' }])
})

test('messaging settings are complete whatever the service sends, and link previews are notified of every save', async () => {
  // Mixes missing, null and wrongly typed values. The text 'false' isn't the boolean, so quiet
  // hours stay enabled.
  const sent = { reminders: { hours_before: [48, '2', 2], sms_text: null }, quiet_hours: { enabled: 'false' } }
  const service = serviceWith({ 'PUT /practice/messaging-settings': done(sent) })
  const messaging = createMessagingSettings(service)
  const heard: boolean[] = []
  messaging.onLinkPreviewSwitchChange((enabled) => heard.push(enabled))
  expect(await messaging.save({ quiet_hours: { start: '09:00' }, other: 1 })).toMatchObject({
    ok: true,
    settings: {
      quiet_hours: { start: '08:00', end: '20:00', enabled: true },
      reminders: { hours_before: [48, 2], channels: { sms: true, email: false } },
      can_edit: false,
    },
  })
  // The answer had no link_previews, which reads as enabled, and the listener is told although the
  // patch didn't touch it.
  expect(heard).toEqual([true])
  expect(await messaging.save({ link_previews: { enabled: 'no' } })).toMatchObject({ message: 'Nothing to change.' })
  expect(await messaging.appointmentReminders('a/b')).toEqual([])
  expect(await messaging.appointmentReminders('b1')).toBeNull()
  // Only the first save and the request for b1 went out. The patch without a usable change and the
  // id with a slash were stopped earlier.
  expect(service.asked).toHaveLength(2)
})

test.each([
  { why: 'an older word', put: done({ client_location: { mode: 'office', can_edit: true } }), mode: 'full', ok: true },
  { why: 'an empty answer', put: done(null), mode: 'virtual', ok: false },
  { why: 'a colleague without the right', put: refused(403), mode: 'full', ok: false },
  { why: 'no such mode', put: done({}), mode: 'elsewhere', ok: false },
])('saving what the AI says of the address: $why', async ({ put, mode, ok }) => {
  // The answer decides as well as the status: 'office' is accepted as confirming 'full', while an
  // empty success isn't.
  const service = serviceWith({ 'PUT /practice/client-location': put })
  expect(await createClientLocation(service).save(mode)).toMatchObject({ ok })
})

test('local settings keep what a patch leaves out, and what is still being written', async () => {
  const written: unknown[] = []
  const settings = createLocalSettings({
    file: { read: () => null, write: async (value) => void written.push(value) },
  })
  // Both updates start before either write has finished, so the second must build on the first
  // one's values in memory; read always gives null here.
  await Promise.all([
    settings.update('p', 'ada', { local: { auto_lock_minutes: 5 }, other: {} }),
    settings.update(undefined, undefined, { ui: { theme_mode: 'dark' } }),
  ])
  expect(settings.get('p', 'ada')).toMatchObject({ local: { auto_lock_minutes: 5, debug_logs_enabled: false } })
  // The second write holds both entries. Building on the file instead would have lost the one for
  // ada.
  expect(written[1]).toMatchObject({
    'p::ada': { local: { auto_lock_minutes: 5 }, ui: { theme_mode: 'system' } },
    'unknown::unknown': { ui: { theme_mode: 'dark' } },
  })
})
