import { expect, test } from 'vitest'

import type { ServiceAnswer, ServiceCall } from '#main/core/signedInRequest.ts'

import { createClientLocation } from './clientLocationCore.ts'
import { createLocalSettings } from './localSettingsCore.ts'
import { createMessagingSettings } from './messagingSettingsCore.ts'
import { createSettings } from './settingsCore.ts'

const done = (data: unknown, status = 200): ServiceAnswer => ({ status, data, outcome: 'done' })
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
    const answer = answers[`${method} ${path}`] ?? refused(404)
    const isUnusable = answer.outcome === 'done' && usable?.(answer.data) === false
    return isUnusable ? { ...answer, outcome: 'unknown' as const } : answer
  }
  return { asked, request, requireSession: async () => {} }
}

const settingsWith = (answers: Record<string, ServiceAnswer>) => {
  const { request, asked } = serviceWith(answers)
  const settings = createSettings({
    request,
    activeSession: async () => ({ practiceId: 'p', token: 't', tokenExpiry: null, userEmail: 'ada@x.example' }),
    refreshPlace: async () => {},
    warn: () => {},
  })
  return { ...settings, asked }
}

test('only a valid colour is sent, and only a 200 counts as saved', async () => {
  const { setBrandColor, asked } = settingsWith({ 'PATCH /practice': done(null, 204) })
  expect(await setBrandColor('#3F6E5')).toMatchObject({ code: 'invalid_input' })
  expect(asked).toEqual([])
  expect(await setBrandColor(null)).toMatchObject({ ok: false, code: 'UNKNOWN' })
  expect(asked).toEqual([['PATCH /practice', { brand_color: null }]])
})

test('a save whose response was lost is settled by reading it back', async () => {
  const practice = { caller_id_name: 'ADA', powered_by: { forms: true, booking: true } }
  const snapshot = done({ practice })
  const { setCallerIdName, setPoweredBy } = settingsWith({
    get 'PATCH /practice'() {
      practice.caller_id_name = 'ADA CARE'
      return lost
    },
    'GET /settings/snapshot': snapshot,
  })
  expect(await setCallerIdName('ADA CARE')).toEqual({ ok: true, caller_id: null })
  // A retry sends the same name, so seeing that name proves nothing.
  expect(await setCallerIdName('ADA CARE')).toMatchObject({ ok: false, code: 'UNKNOWN' })
  expect(await setCallerIdName('OTHER')).toMatchObject({ ok: false, code: 'UNKNOWN' })
  expect(await setPoweredBy({ forms: true, booking: 'yes', other: false })).toEqual({ ok: true })
  expect(await setPoweredBy({ forms: false })).toMatchObject({ ok: false })
  expect(await setPoweredBy({ booking: 'yes' })).toMatchObject({ message: 'Nothing to change.' })
})

test('no second practice is made when the answer to the first was lost', async () => {
  const practice = { id: 'p1', name: 'Ada Care', display_name: '' }
  const found = { 'POST /onboarding/bootstrap': lost, 'GET /memberships': done({ memberships: [{ practice }, {}] }) }
  const given = { practice_name: 'Ada Care', practice_type: 'solo' }
  expect(await settingsWith(found).bootstrapPractice(given)).toEqual({ ok: true })
  const nothing = settingsWith({ 'POST /onboarding/bootstrap': lost })
  await expect(nothing.bootstrapPractice(given)).rejects.toThrow('kivo_api_error|bootstrap_practice_failed|0|')
  expect(nothing.asked[0]).toMatchObject([expect.anything(), { first_name: 'ada', last_name: '' }])
})

test('messaging settings are complete whatever the service sends, and link previews are notified of every save', async () => {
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
  expect(heard).toEqual([true])
  expect(await messaging.save({ link_previews: { enabled: 'no' } })).toMatchObject({ message: 'Nothing to change.' })
  expect(await messaging.appointmentReminders('a/b')).toEqual([])
  expect(await messaging.appointmentReminders('b1')).toBeNull()
  expect(service.asked).toHaveLength(2)
})

test.each([
  { what: 'no', put: lost },
  { what: 'an empty', put: done(null) },
])('messaging settings that got $what answer count as refused only if the service shows so', async ({ put }) => {
  const answers: Record<string, ServiceAnswer> = { 'PUT /practice/messaging-settings': put }
  const messaging = createMessagingSettings(serviceWith(answers))
  const outcomes = [lost, done({ quiet_hours: { enabled: true } }), done({ quiet_hours: { enabled: false } })]
  const seen = []
  for (const shown of outcomes) {
    answers['GET /practice/messaging-settings'] = shown
    const answer = await messaging.save({ quiet_hours: { enabled: false } })
    seen.push(answer.ok || (answer.code ?? 'refused'))
  }
  expect(seen).toEqual(['UNKNOWN', 'refused', true])
})

test.each([
  { why: 'an older word', put: done({ client_location: { mode: 'office', can_edit: true } }), mode: 'full', ok: true },
  { why: 'a lost answer that shows', put: lost, shown: 'virtual', mode: 'virtual', ok: true },
  { why: 'an empty answer that shows', put: done(null), shown: 'virtual', mode: 'virtual', ok: true },
  { why: 'a lost answer that doesn’t', put: lost, shown: 'full', mode: 'virtual', ok: false },
  { why: 'a colleague without the right', put: refused(403), mode: 'full', ok: false },
  { why: 'no such mode', put: done({}), mode: 'elsewhere', ok: false },
])('saving what the AI says of the address: $why', async ({ put, shown, mode, ok }) => {
  const answers = {
    'PUT /practice/client-location': put,
    'GET /practice/client-location': done({ client_location: { mode: shown } }),
  }
  expect(await createClientLocation(serviceWith(answers)).save(mode)).toMatchObject({ ok })
})

test('local settings keep what a patch leaves out, and what is still being written', async () => {
  const written: unknown[] = []
  const settings = createLocalSettings({
    file: { read: () => null, write: async (value) => void written.push(value) },
  })
  await Promise.all([
    settings.update('p', 'ada', { local: { auto_lock_minutes: 5 }, other: {} }),
    settings.update(undefined, undefined, { ui: { theme_mode: 'dark' } }),
  ])
  expect(settings.get('p', 'ada')).toMatchObject({ local: { auto_lock_minutes: 5, debug_logs_enabled: false } })
  expect(written[1]).toMatchObject({
    'p::ada': { local: { auto_lock_minutes: 5 }, ui: { theme_mode: 'system' } },
    'unknown::unknown': { ui: { theme_mode: 'dark' } },
  })
})
