/*
 * Checks the template service against a catalogue held in memory, where an object of files stands
 * for the remote host and a counter for the clock. Each test creates its own service through
 * createCatalogue(), calls list() or get(), and looks at the result, the requested URLs or the
 * logged events. The service keeps what it has read, so the order of calls, file changes and clock
 * steps within a test matters.
 */
import { expect, test, vi } from 'vitest'

import { newsletterSignup } from './catalogue/newsletterSignup.ts'
import { paymentAuthorization } from './catalogue/paymentAuthorization.ts'
import { createFormsTemplatesService, type FormsTemplatesDeps } from './formTemplatesCore.ts'

const HOUR = 60 * 60 * 1000
const builtIn = [newsletterSignup, paymentAuthorization]
const { form_spec, theme_spec } = newsletterSignup

/** `files` may be changed while the service runs. An Error is a failed request. */
function createCatalogue(files: Record<string, unknown>, useRemote = true) {
  // Time moves only through pass(), so expiry can be tested to the millisecond.
  let now = 0
  const warn = vi.fn<FormsTemplatesDeps['warn']>()
  // A name that is absent from the files answers like an HTTP error, with ok false, while an Error
  // rejects like a lost connection.
  const fetch = vi.fn<FormsTemplatesDeps['fetch']>(async (url) => {
    const file = files[url.replace('https://forms.example/', '')]
    if (file instanceof Error) throw file
    return { ok: file !== undefined, body: file ?? null }
  })
  const deps = { builtIn, baseUrl: 'https://forms.example', useRemote, fetch, warn, now: () => now }
  return { ...createFormsTemplatesService(deps), warn, fetch, pass: (ms: number) => void (now += ms) }
}

/**
 * The spaces around the name let the list test show that names are trimmed.
 */
const row = { template_id: 'remote', template_name: ' Remote ', mode: 'contact' }

test('a remote list replaces the built-in one; invalid rows are dropped, and the first of two with one id counts', async () => {
  const { list } = createCatalogue({
    'manifest.json': {
      templates: [
        { ...row, best_for: ' ', category: 'Clinical Screening (Structure)', version: 2.5 },
        { ...row, template_name: 'Twice' },
        { ...row, template_id: '../secret' },
        { ...row, template_id: 'nameless', template_name: ' ' },
        { ...row, template_id: 'odd', mode: 'public' },
        { ...row, template_id: 'long', template_name: 'n'.repeat(250), best_for: 'Why', category: 'new', version: 4 },
        null,
      ],
    },
  })
  // 2.5 is not a whole number, so the version becomes 1; the blank best_for becomes null, and 250
  // letters are cut to 200. "Twice" shares its id with the first row and is left out.
  expect(await list()).toEqual([
    { id: 'remote', name: 'Remote', description: null, category: 'screening', kind: 'contact', version: 1 },
    { id: 'long', name: 'n'.repeat(200), description: 'Why', category: 'website', kind: 'contact', version: 4 },
  ])
})

test.each([
  { why: 'unreachable', manifest: new Error('offline') },
  { why: 'missing', manifest: undefined },
  { why: 'malformed', manifest: { templates: 'none' } },
  { why: 'empty', manifest: { templates: [] } },
])('while the remote list is $why, the last good one is used, else the built-in one', async ({ manifest }) => {
  const files: Record<string, unknown> = { 'manifest.json': manifest }
  const { list, pass } = createCatalogue(files)
  expect(await list()).toMatchObject([{ id: 'newsletter-signup', version: 3 }, { id: 'payment-authorization' }])
  // The object is changed in place, so the running service sees the new file at its next read. No
  // time has to pass first, because an unusable answer isn't kept.
  files['manifest.json'] = { templates: [row] }
  expect(await list()).toMatchObject([{ id: 'remote' }])
  files['manifest.json'] = manifest
  // One millisecond more than an hour, as a list that is exactly one hour old still counts as
  // fresh.
  pass(HOUR + 1)
  expect(await list()).toMatchObject([{ id: 'remote' }])
})

test('a list is read once an hour, and a template once a week', async () => {
  const { get, fetch, pass } = createCatalogue({
    'manifest.json': { templates: [row] },
    'remote.json': newsletterSignup,
  })
  // splice(0) empties the record of calls while reading it, so each check sees only the requests
  // made since the previous one.
  const filesRead = () => fetch.mock.calls.splice(0).map(([url]) => url.split('/').at(-1))
  await get('remote')
  pass(HOUR)
  await get('remote')
  expect(filesRead()).toEqual(['manifest.json', 'remote.json'])
  // The clock now stands at 169 hours, past the 168 for which a template is kept.
  pass(7 * 24 * HOUR)
  await get('remote')
  expect(filesRead()).toEqual(['manifest.json', 'remote.json'])
})

test('an invalid template file is never used, and the built-in template takes its place', async () => {
  const broken = { form_spec: { ...form_spec, elements: [{ type: 'script' }] }, theme_spec }
  const { get, warn } = createCatalogue({
    'manifest.json': { templates: [row] },
    'remote.json': broken,
    'newsletter-signup.json': broken,
    'payment-authorization.json': new Error('timeout'),
  })
  // No built-in template has this id, so there is nothing to fall back on.
  expect(await get('remote')).toBeNull()
  // The remote list doesn't name this template or the next one; both are found through the
  // built-in summaries.
  expect(await get('newsletter-signup')).toMatchObject({ version: 3, form_spec })
  expect(await get('payment-authorization')).toMatchObject({ name: 'Payment Authorization Form' })
  expect(warn.mock.calls.map(([event, meta]) => [event, meta?.template_id])).toEqual([
    ['forms_templates_spec_invalid', 'remote'],
    ['forms_templates_spec_invalid', 'newsletter-signup'],
    ['forms_templates_spec_failed', 'payment-authorization'],
  ])
})

test('what can’t be a template’s id is never requested', async () => {
  const { get, fetch } = createCatalogue({})
  // Not even the list may be requested for these, which shows that the id is checked first.
  expect(await Promise.all(['blank', 'Upper', '-dash', '../x', 'a'.repeat(81)].map((id) => get(id)))).toEqual(
    Array.from({ length: 5 }, () => null),
  )
  expect(fetch).not.toHaveBeenCalled()
})

test('the practice’s name is filled in everywhere, escaped in markup, and the catalogue stays as it was', async () => {
  const { get } = createCatalogue({}, false)
  const before = structuredClone(paymentAuthorization)
  // In a plain replacement string, $& would insert the matched placeholder again; here it has to
  // come through as typed.
  const template = await get('payment-authorization', ' Smith & $& <Sons> ')
  const texts = JSON.stringify(template)
  expect(texts).toContain('I authorize Smith & $& <Sons> to charge')
  expect(texts).toContain('I tell Smith &#38; $&#38; &#60;Sons&#62; in writing')
  expect(texts).not.toContain('{{practice_name}}')
  expect(paymentAuthorization).toEqual(before)
  expect(await get('payment-authorization', ' ')).toMatchObject({ form_spec: before.form_spec })
})
