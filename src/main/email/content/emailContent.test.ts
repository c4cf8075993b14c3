/*
 * Tests templates, automations, images and drafts against faked routes and a fixed time, and ends
 * with the check that the channel makes on a template. One helper joins templates and automations
 * around a practice that can be switched; another opens draft stores over a temporary folder and a
 * keychain held in a map. The tests replace a route, switch the practice or make the keychain fail
 * between calls, and so play an outage, a change of session or a restart. Since calls build on
 * what earlier ones left in the cache or the file, the order within a test matters.
 */
import { mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { expect, onTestFinished, test } from 'vitest'

import { AnswerLostError, NotSentError } from '#main/core/api/httpRequest.ts'
import { createTestRequest, gives, refuses } from '#main/core/api/testRequest.ts'
import { jsonFile } from '#main/core/jsonFile.ts'
import { createPracticeCache } from '#main/core/practiceCache.ts'
import { createFieldEncryption } from '#main/core/secrets/fieldEncryptionCore.ts'
import { installTestRuntime } from '#main/core/testRuntime.ts'
import { createUnsettled } from '#main/core/unsettledCore.ts'
import type { EmailBlockSpec } from '#shared/email/email.ts'

import { emailContentHandlers } from './contentIpc.ts'
import { builtinOf, builtinsOf, templateFor } from './emailAutomationRecords.ts'
import { createEmailAutomations } from './emailAutomationsCore.ts'
import { createEmailDrafts } from './emailDraftsCore.ts'
import { createEmailImages } from './emailImagesCore.ts'
import { createTemplates } from './templatesCore.ts'

/**
 * Rows carry this same time as their last update, so by default they look as if they had been
 * saved just now.
 */
const NOW = Date.parse('2026-03-04T10:00:00Z')
const LIST = 'GET /email/templates'
/**
 * A lost answer leaves open whether the service acted, while a request that wasn't sent surely
 * changed nothing. The two must lead to different results.
 */
const LOST = new AnswerLostError('lost')
const NOT_SENT = new NotSentError('offline')

const spec: EmailBlockSpec = { v: 1, style: { font: 'sans', logo: true }, blocks: [{ type: 'divider' }] }
const input = { name: 'Parking', sends_as: 'regular', subject: 'Where to park', spec } as const
/**
 * Repeats the words of `input`, so that a saved template can be recognised in the list; `more`
 * comes last and can override any field.
 */
const row = (more: object = {}) => ({
  id: 't1',
  ...input,
  version: 1,
  updated_at: new Date(NOW).toISOString(),
  ...more,
})

/**
 * The routes object is handed back, and a test that replaces an entry changes what the next
 * request gets.
 */
function setUp(routes: Parameters<typeof createTestRequest>[0]) {
  const { request, paths } = createTestRequest(routes)
  let practice = 'willow'
  let epoch = 0
  const clock = {
    now: () => NOW,
    epochGuard: () => {
      // Each guard remembers the epoch at which it was taken, so one switch makes all earlier
      // guards false for good.
      const taken = epoch
      return () => taken === epoch
    },
  }
  const common = { request, practiceId: async () => practice }
  const templates = createTemplates({
    ...common,
    cache: createPracticeCache(clock),
    unsettled: createUnsettled({ now: () => NOW, newId: () => 'id' }),
    // Gives the time back unchanged, so the service's clock and the local one agree here.
    earliestAt: (time) => time,
  })
  const automations = createEmailAutomations({
    ...common,
    epochGuard: clock.epochGuard,
    cache: createPracticeCache(clock),
    sendTest: templates.test,
  })
  // Practice and epoch have to change together: with the practice alone, guards taken earlier
  // would still call themselves current.
  const switchTo = (next: string) => {
    practice = next
    epoch += 1
  }
  return { templates, automations, routes, paths, switchTo }
}

test('offline, the practice sees its own last list, also when it was read during a switch', async () => {
  // Only the first row is valid: 'a.b' doesn't pass as an id and 0 doesn't pass as a version. The
  // field name 'X' is dropped too.
  const { templates, routes, switchTo } = setUp({
    [LIST]: gives({
      templates: [row(), row({ id: 'a.b' }), row({ version: 0 })],
      fields: { regular: ['first_name', 'X'] },
    }),
  })
  expect(await templates.list()).toMatchObject({
    state: 'ok',
    templates: [{ id: 't1' }],
    fields: { regular: ['first_name'] },
  })
  routes[LIST] = NOT_SENT
  expect(await templates.list()).toMatchObject({ state: 'offline', templates: [{ id: 't1' }] })
  // A single template is found as well while the service can't be reached.
  expect(await templates.get('t1')).toMatchObject({ name: 'Parking' })

  // The switch happens while the request is under way, after the list has asked for its practice,
  // so the rows belong to willow although maple is signed in when they arrive.
  routes[LIST] = () => {
    switchTo('maple')
    return gives({ templates: [row({ id: 'of-willow' })] })
  }
  await templates.list()
  routes[LIST] = NOT_SENT
  // Maple has never had a list of its own, so nulls show that willow's rows weren't filed under
  // it.
  expect(await templates.list()).toEqual({ state: 'offline', templates: null, fields: null, fetchedAt: null })
})

const NEW = 'POST /email/templates'
const CHANGE = 'PATCH /email/templates/t1'
test.each([
  {
    why: 'a lost answer of a new template is looked up',
    route: NEW,
    answer: LOST,
    listed: [row()],
    gives: { ok: true },
  },
  {
    why: 'an older template with the same words is not taken for the new one',
    route: NEW,
    answer: LOST,
    listed: [row({ updated_at: '2026-01-01T00:00:00Z' })],
    gives: { ok: false, problem: 'unknown' },
  },
  {
    why: 'a lost answer of a change is looked up',
    route: CHANGE,
    answer: LOST,
    listed: [row({ version: 2 })],
    gives: { ok: true, template: { version: 2 } },
  },
  { why: 'offline, nothing was sent', route: NEW, answer: NOT_SENT, gives: { ok: false, problem: 'offline' } },
  {
    why: 'a colleague was faster',
    route: CHANGE,
    answer: refuses(409, 'template_changed'),
    gives: { ok: false, problem: 'template_changed' },
  },
  {
    why: 'a message with markup is not shown',
    route: NEW,
    answer: refuses(422, 'X', '<b>no</b>'),
    gives: { ok: false, message: 'This template can’t be saved. Check what you entered.' },
  },
])('saving a template: $why', async ({ route, answer, listed = [], gives: expected }) => {
  const { templates, paths } = setUp({ [route]: answer, [LIST]: gives({ templates: listed }) })
  // An id with its version makes this a change of an existing template; without them it is a new
  // one.
  const existing = route === CHANGE ? { id: 't1', version: 1 } : {}
  expect(await templates.save({ ...input, ...existing })).toMatchObject(expected)
  // The write goes out exactly once even when its answer is lost, since a repeated POST could
  // create a second template. The list decides instead.
  expect(paths().filter((path) => path === route)).toHaveLength(1)
})

test.each([
  { why: 'a template that is in use', answer: refuses(409, 'template_in_use'), gives: { problem: 'template_in_use' } },
  { why: 'a lost answer that had arrived', answer: LOST, gives: { ok: true } },
])('removing $why', async ({ answer, gives: expected }) => {
  // The archived row is what a lookup finds after the lost answer, and it proves that the removal
  // arrived.
  const { templates } = setUp({ [CHANGE]: answer, [LIST]: gives({ templates: [row({ archived: true })] }) })
  expect(await templates.archive('t1', 1)).toMatchObject(expected)
})

test('previews tell offline from refused', async () => {
  const PREVIEW = 'POST /email/templates/preview'
  const { templates, routes } = setUp({ [PREVIEW]: gives({ html: '<p>', missing_fields: ['first_name', 1] }) })
  // The answer has no text, which becomes an empty string, and the 1 among the missing fields is
  // dropped because it isn't text.
  expect(await templates.preview({ spec })).toEqual({ html: '<p>', text: '', missingFields: ['first_name'] })
  routes[PREVIEW] = NOT_SENT
  // Being offline gives a fixed code, whereas a refusal carries the service's own message.
  await expect(templates.preview({ spec })).rejects.toThrow('email_preview_offline')
  routes[PREVIEW] = refuses(422, 'X', 'Too many images.')
  await expect(templates.preview({ spec })).rejects.toThrow('Too many images.')
})

test('a removal whose answer is lost is looked up in the library', async () => {
  const image = { id: 'a'.repeat(64), url: 'https://pictures.example/a.png' }
  const routes: Parameters<typeof createTestRequest>[0] = {
    [`DELETE /email/images/${image.id}`]: LOST,
    'GET /email/images': gives({ images: [] }),
  }
  const images = createEmailImages(createTestRequest(routes))
  // The answer is lost, but the library no longer has the image, so the removal counts as done and
  // nothing is thrown.
  await images.remove(image.id)
  // With the image still listed, the same lost answer means that the removal failed.
  routes['GET /email/images'] = gives({ images: [image] })
  await expect(images.remove(image.id)).rejects.toThrow('The image couldn’t be removed.')
  // When the library can't be read either, the outcome stays open, and the message must say so
  // instead of calling it failed.
  routes['GET /email/images'] = NOT_SENT
  await expect(images.remove(image.id)).rejects.toThrow('Kivo can’t tell')
})

test('built-in e-mails are cleaned, listed in their order and matched with their templates', () => {
  const builtin = (key: string, more: object = {}) => ({ key, on: true, ...more })
  // 'newsletter' isn't a known key and disappears; the other two come back in the order of the key
  // list, not in that of the rows.
  const keys = builtinsOf([builtin('forms_reminder'), builtin('newsletter'), builtin('client_journey')])
  expect(keys.map(({ key }) => key)).toEqual(['client_journey', 'forms_reminder'])
  // Of the hours, 0, 24.5 and 800 go, and a count of 2.7 becomes 2. The 'push' send is dropped
  // whole, while the other one has no event and an unknown status, so it gets 'sms' and
  // 'not_sent'.
  expect(
    builtinOf(
      builtin('welcome_packet', {
        timing: { hours_before: [0, 24, 24.5, 800, 48], first_after_hours: 0, then_daily_at: '9:00' },
        settings: { bundle_id: null, sms_text: 'x'.repeat(2001), channels: { email: true, sms: 'yes' } },
        sent_this_week: 2.7,
        recent_sends: [
          { message_id: 'm', channel: 'push' },
          { message_id: 'n', channel: 'sms', status: 'bounced' },
        ],
      }),
    ),
  ).toMatchObject({
    timing: { kind: 'fixed', hours_before: [24, 48] },
    settings: { bundle_id: null, channels: { email: true } },
    sent_this_week: 2,
    recent_sends: [{ message_id: 'n', event: 'sms', status: 'not_sent', at: null }],
  })
  const templates = [
    { id: 'a', name: 'Starter', origin: 'starter:forms_reminder' },
    { id: 'b', name: 'Old', used_in: ['forms_reminder'], archived: true },
    { id: 'c', name: 'Own', used_in: ['forms_reminder'] },
  ]
  // 'b' is in use but archived, so it is out; 'c' is in use and wins over the starter 'a',
  // although 'a' comes first.
  expect(templateFor('forms_reminder', templates)?.id).toBe('c')
  // Without 'c' no usable template is in use, and the starter made for this key is taken.
  expect(templateFor('forms_reminder', templates.slice(0, 2))?.id).toBe('a')
})

test('a saved built-in keeps its template, which the answer doesn’t name', async () => {
  const AUTOMATIONS = '/email/automations'
  const { automations, routes } = setUp({
    [`GET ${AUTOMATIONS}`]: gives({ builtins: [{ key: 'forms_reminder', on: true }] }),
    [`PUT ${AUTOMATIONS}`]: gives({ builtin: { key: 'forms_reminder', on: false } }),
    [LIST]: gives({ templates: [row({ used_in: ['forms_reminder'] })] }),
    'POST /email/templates/t1/test': { status: 202, data: null },
  })
  // Has to run before the save: it fills the cache from which the save takes the template.
  await automations.list()
  const saved = await automations.save({ key: 'forms_reminder', enabled: false })
  expect(saved).toMatchObject({ ok: true, builtin: { on: false, template: { id: 't1' } } })
  expect(await automations.test('forms_reminder')).toEqual({ ok: true })
  // No template is in use for this key and none is its starter, so there is nothing to send.
  expect(await automations.test('welcome_packet')).toMatchObject({ ok: false })
  routes[`GET ${AUTOMATIONS}`] = NOT_SENT
  // The service's last list said on: true, so on: false can only come from the save, which updated
  // the kept list.
  expect(await automations.list()).toMatchObject({ state: 'offline', builtins: [{ on: false }] })
})

test('a change of a built-in whose answer was lost never reaches the next practice, and isn’t called failed', async () => {
  const AUTOMATIONS = '/email/automations'
  const { automations, routes, paths, switchTo } = setUp({
    [`PUT ${AUTOMATIONS}`]: LOST,
    [`GET ${AUTOMATIONS}`]: gives({ builtins: [{ key: 'welcome_packet', on: true }] }),
  })
  const turnOn = () => automations.save({ key: 'welcome_packet', enabled: true })
  // The change gets no answer, but the list shows the automation on, which is what was asked for,
  // so it counts as saved.
  expect(await turnOn()).toMatchObject({ ok: true, builtin: { on: true } })
  // The list still says on: true, so turning it off is known to have failed.
  expect(await automations.save({ key: 'welcome_packet', enabled: false })).toMatchObject({ problem: 'failed' })
  routes[`GET ${AUTOMATIONS}`] = NOT_SENT
  // Now neither the change nor the list gets an answer, and the result must not claim a failure.
  expect(await turnOn()).toMatchObject({ problem: 'unknown' })

  const before = paths().length
  // Not awaited on purpose: the save takes its epoch guard at once, before the switch below makes
  // that guard false.
  const late = turnOn()
  switchTo('harbor')
  await late
  // One PUT and nothing after it: neither the repeat nor the lookup may run once the practice has
  // changed.
  expect(paths().slice(before)).toEqual([`PUT ${AUTOMATIONS}`])
})

const PNG = [0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a]
const b64 = (bytes: number[]) => Buffer.from(bytes).toString('base64')
test('a picture is judged by its first bytes, before anything is sent', async () => {
  const image = { id: 'a'.repeat(64), url: 'https://pictures.example/a.png' }
  const { request, paths } = createTestRequest({
    'POST /email/images': gives({ image }),
    'GET /email/images': gives({ images: [image, { ...image, url: 'http://pictures.example/a.png' }, { id: 'A' }] }),
  })
  const images = createEmailImages({ request })
  // The label says JPEG but the bytes are those of the PNG constant, and the two have to agree.
  await expect(images.upload({ mime: 'image/jpeg', dataB64: b64(PNG) })).rejects.toThrow('Use a PNG, JPG or WebP')
  // 8 bytes plus 5 × 1,048,576 − 7 make 5,242,881, a single byte over the limit of 5 MB.
  const large = Buffer.concat([Buffer.from(PNG), Buffer.alloc(5 * 1024 * 1024 - 7)]).toString('base64')
  await expect(images.upload({ mime: 'image/png', dataB64: large })).rejects.toThrow('Images can be up to 5 MB.')
  // Must stand before the valid upload below, as it shows that both refusals came without any
  // request.
  expect(paths()).toEqual([])
  expect((await images.upload({ mime: 'image/png', dataB64: b64(PNG) })).image.url).toBe(image.url)
  // Of the three listed images one remains: the second has an http address and the third an id
  // that isn't valid.
  expect(await images.list()).toHaveLength(1)
})

function draftsIn(folder: string) {
  installTestRuntime({ userData: folder })
  const secrets = new Map<string, Buffer>()
  let practice = 'willow'
  let failing = false
  // Makes a new encryption for each opened store, as after a restart, so a key can only come from
  // the shared map of secrets.
  const encryption = () =>
    createFieldEncryption({
      keychain: {
        getSecret: async (_service, account) => {
          if (failing) throw new Error('keychain locked')
          const secret = secrets.get(account)
          // Copies on the way out, as setSecret does on the way in, so overwriting a buffer
          // elsewhere can't alter the stored secret.
          return secret ? Buffer.from(secret) : null
        },
        setSecret: async (_service, account, secret) => void secrets.set(account, Buffer.from(secret)),
      },
      practiceWritesAreClosed: () => false,
      info: () => {},
    })
  const open = () => {
    const { encryptField, decryptField } = encryption()
    return createEmailDrafts({
      file: jsonFile('email-drafts.json'),
      practiceId: async () => practice,
      encryptField,
      decryptField,
      // The guard always says current, so switching here changes the practice without ending the
      // session.
      epochGuard: () => () => true,
      now: () => NOW,
    })
  }
  return {
    open,
    secrets,
    failKeychain: (on: boolean) => void (failing = on),
    switchTo: (next: string) => void (practice = next),
  }
}

test('drafts are unreadable in their file, and only what the key refuses is dropped', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'drafts-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const file = join(folder, 'email-drafts.json')
  const { open, secrets, failKeychain, switchTo } = draftsIn(folder)
  const drafts = open()
  // Saved at the same time on purpose: each save rewrites the whole file, so without taking turns
  // one draft would overwrite the other.
  await Promise.all([drafts.save('t1', { words: 'Bring your card' }, 3), drafts.save('t2', { words: 'Second' }, 0)])
  expect(readFileSync(file, 'utf8')).not.toContain('card')
  // The mask leaves only the permission bits; 0o600 lets the owner read and write and nobody else.
  expect(statSync(file).mode & 0o777).toBe(0o600)

  // A store opened anew holds no key yet and has to ask the keychain, which fails on the next
  // line. The error must come through and the draft must stay, as the load after it shows.
  const restarted = open()
  failKeychain(true)
  await expect(restarted.load('t1')).rejects.toThrow('keychain locked')
  failKeychain(false)
  expect(await restarted.load('t1')).toEqual({
    spec: { words: 'Bring your card' },
    savedAt: new Date(NOW).toISOString(),
    version: 3,
  })
  switchTo('maple')
  // Drafts are stored under practice and key together, so maple looks for 'maple:t1' and finds
  // nothing.
  expect(await restarted.load('t1')).toBeNull()
  switchTo('willow')

  // With the secrets gone the old drafts can't be decrypted any more, and loading one removes it
  // from the file.
  secrets.clear()
  expect(await open().load('t1')).toBeNull()
  // 't2' is just as unreadable but stays, because only the draft that was loaded is dropped.
  expect(Object.keys(JSON.parse(readFileSync(file, 'utf8')).drafts)).toEqual(['willow:t2'])
  // A file with another version number is read as having no drafts, without an error.
  writeFileSync(file, '{"v":2}')
  expect(await drafts.load('t2')).toBeNull()
})

test.each([
  { why: 'an id without its version', more: { id: 't1' } },
  { why: 'a subject of two lines', more: { subject: 'a\nb' } },
  { why: 'an unsafe link', more: { spec: { ...spec, blocks: [{ type: 'button', label: [], href: {} }] } } },
])('the channel refuses a template with $why', async ({ more }) => {
  const save: (argument: never, from: never) => unknown = emailContentHandlers.EMAIL_TEMPLATES_SAVE
  // The check throws at once and not through a rejected promise, so the call is wrapped in a
  // function and nothing is awaited.
  expect(() => save({ ...input, ...more } as never, {} as never)).toThrow('invalid_request')
})
