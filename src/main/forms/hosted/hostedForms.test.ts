/*
 * Runs the forms, creation and draft cores against scripted answers instead of a service. Each
 * call of setUp builds its own request stub, draft list and record of unsettled creations, so
 * nothing carries over between tests. The tests then compare what a call returns or throws with
 * the paths and bodies that were sent. The spec helpers are tested both directly and through the
 * configurations that creation sends, and the draft test brings its own file held in memory.
 */
import { mkdtempSync, rmSync, truncateSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { expect, onTestFinished, test } from 'vitest'

import { AnswerLostError } from '#main/core/api/httpRequest.ts'
import { createTestRequest, gives, refuses } from '#main/core/api/testRequest.ts'
import { createUnsettled } from '#main/core/unsettledCore.ts'
import type { FormDraft, NewForm } from '#shared/forms/forms.ts'

import { createFormDrafts } from './formDraftsCore.ts'
import { formListFromApi } from './formRecords.ts'
import { createForms } from './formsCore.ts'
import { createFormsCreator } from './formsCreateCore.ts'
import { formSlugFor, withSecureWording } from './newFormSpec.ts'

/**
 * Has to match the NON_PHI pattern in newFormSpec.ts word for word, or the elements that use it
 * would pass through unchanged.
 */
const WARNING = 'Please avoid including sensitive health details. This form is for general inquiries.'
/**
 * Its buffer of 15 differs from the calendar's 0, so a sent configuration shows which of the two
 * was used.
 */
const BOOKING = { id: 'when', type: 'scheduling', scheduling_config: { buffer_minutes: 15 } }
const CALENDAR = {
  lineId: 'front',
  name: 'Front desk',
  enabled: true,
  hoursSource: 'own',
  practiceSummary: null,
  config: { buffer_minutes: 0 },
} as const
const NAMES = { name: 'Intake', public_title: '', public_description: '' }

const fromSpec = (...elements: object[]): NewForm => ({
  name: 'Intake',
  mode: 'contact',
  form_spec: { elements },
  theme_spec: {},
  template: { kind: 'custom', id: 't', version: 2 },
})

function setUp(routes: Parameters<typeof createTestRequest>[0], pdf?: string, drafted?: FormDraft) {
  const drafts = drafted ? [drafted] : []
  const { request, seen, paths } = createTestRequest(routes)
  const common = { request, epochGuard: () => () => true, warn: () => {} }
  // Both calls of createForm in a test share this creator and its unsettled record, which the
  // lost-answer test needs to recognise its second attempt.
  const createForm = createFormsCreator({
    ...common,
    unsettled: createUnsettled({ now: Date.now, newId: () => 'id' }),
    getTemplate: async (id) => ({
      id,
      version: 3,
      name: 'Booking',
      form_spec: { elements: [BOOKING] },
      theme_spec: {},
    }),
    getBooking: async () => ({
      timezone: 'America/Los_Angeles',
      hours: null,
      calendars: [CALENDAR],
      linkSupported: true,
    }),
    earliestAt: (at) => at,
  })
  const forms = createForms({
    ...common,
    formsUrl: '',
    createForm,
    clearDraft: async () => {},
    // Changes the one draft in place, so the array that setUp returned shows the result. Without a
    // draft, the map and the splice leave it empty.
    changeDraft: async (_formId, change) => void drafts.splice(0, 1, ...drafts.map(change)),
    choosePdf: async () => pdf,
  })
  return {
    forms,
    createForm,
    drafts,
    paths,
    bodies: (path: string) => seen.filter((one) => one.path === path).map(({ body }) => body),
  }
}

const CREATES = { 'POST /forms': gives({ data: { id: 'f' } }), 'PUT /forms/f/config': gives({}) }
const SETTINGS = {
  'PUT /forms/f/recipients': gives({}),
  'PUT /forms/f/notifications': gives({}),
  'PATCH /forms/f': gives({}),
}

test('the list is newest first, without a line’s own forms, whatever shapes its rows have', () => {
  const forms = [
    { id: 'undated', form_slug: 'a', hosted_page_enabled: 0, template_version: 'x' },
    {
      form_id: 'dated',
      form_slug: 'b',
      is_enabled: '1',
      updated_at: { _seconds: 1_700_000_000 },
      template_version: 2.7,
    },
    { id: 'calendar', source: 'kivo_line' },
    { name: 'no id' },
  ]
  // Matching an array also checks its length, so this proves that the line's own form and the row
  // without an id are dropped. The dated row moves ahead of the undated one, 1,700,000,000 seconds
  // become the ISO time, and version 2.7 is cut to 2 while 'x' becomes null.
  expect(formListFromApi({ forms, practice_slug: 'a b' }, 'https://forms.example/').forms).toMatchObject([
    {
      is_enabled: true,
      updated_at: '2023-11-14T22:13:20.000Z',
      template_version: 2,
      hosted_url: 'https://forms.example/f/a%20b/b',
    },
    { name: 'Untitled form', is_enabled: false, embed_enabled: true, template_version: null, hosted_url: null },
  ])
})

// Only a message known to be meant for people is shown; 'internal detail' gives way to general
// words. The code 'constructor' is a name that plain objects inherit, so a careless lookup of
// words by code would find a function there. A lost answer stays UNKNOWN, since the change may
// have been made.
test.each([
  [refuses(409, 'CONFIG_ERROR', 'Nobody can open it'), 'Nobody can open it.'],
  [refuses(409, 'CONFIG_ERROR', 'internal detail'), 'This form can’t go live yet.'],
  [refuses(404, 'constructor'), 'This needs a newer Kivo server'],
  [gives(null), 'The form couldn’t go live. Try again.'],
  [new AnswerLostError(), 'UNKNOWN'],
])('a failed change is put into words: %#', async (answer, words) => {
  await expect(setUp({ 'POST /forms/f/enable': answer }).forms.setEnabled('f', true)).rejects.toThrow(words)
})

test('publishing keeps the template’s provenance, and does not go live when the questions are refused', async () => {
  const { forms, paths, bodies } = setUp({
    'GET /forms/f/config': gives({ source_template_id: 'intake', source_template_version: 4, config_version: 9 }),
    'PATCH /forms/f': gives({}),
    'PUT /forms/f/config': refuses(500),
  })
  await expect(forms.publish('f', { ...NAMES, form_spec: {}, theme_spec: {} })).rejects.toThrow(
    'The questions couldn’t be published',
  )
  // The three are the read of the configuration, the change of names and the refused questions. A
  // fourth would mean that the form was enabled after the refusal.
  expect(paths()).toHaveLength(3)
  expect(bodies('PUT /forms/f/config')).toEqual([
    {
      form_spec: {},
      theme_spec: {},
      source_template_kind: 'standard',
      source_template_id: 'intake',
      source_template_version: 4,
    },
  ])
})

test('publishing never replaces another version than the one that the edits began from, and tells the new one', async () => {
  const { forms, paths } = setUp({
    'GET /forms/f/config': gives({ config_version: 9 }),
    'PATCH /forms/f': gives({}),
    'PUT /forms/f/config': gives({}),
    'POST /forms/f/enable': gives({}),
  })
  const input = { ...NAMES, form_spec: {}, theme_spec: {} }
  // The edits began from 8 but the service holds 9. The single path is the read, so nothing was
  // changed before the refusal.
  await expect(forms.publish('f', { ...input, config_version: 8 })).rejects.toThrow('NEWER_VERSION')
  expect(paths()).toHaveLength(1)
  // The empty answer to the PUT holds no version, and the scripted read says 9 before and after
  // it, so 9 is what is told back.
  expect(await forms.publish('f', { ...input, config_version: 9 })).toEqual({ config_version: 9 })
})

test('a day closed on a booking page is closed in the draft here too, and only what changed can be taken back', async () => {
  const formWith = (...blocked_dates: string[]) => ({
    elements: [{ id: 'when', type: 'scheduling', scheduling_config: { blocked_dates } }],
  })
  const draft = { ...NAMES, name: 'Draft', theme_spec: {}, saved_at: 1, config_version: 9, form_spec: formWith() }
  const routes = {
    'GET /forms/f/config': gives({ config_version: 9, form_spec: formWith('2026-12-25', '2026-12-24') }),
    'PUT /forms/f/config': () => {
      // Replaced while the PUT is answered, so that a read after it finds version 10, as it would
      // once the service had stored the change.
      routes['GET /forms/f/config'] = gives({ config_version: 10 })
      return gives({})
    },
  }
  const { forms, bodies, drafts } = setUp(routes, undefined, draft)
  // The 24th is closed on the live form already, so only the 23rd is reported as changed. Taking
  // back the returned days therefore leaves the 24th closed.
  expect(await forms.setDaysOff('f', ['2026-12-23', '2026-12-24'], true)).toEqual(['2026-12-23'])
  expect(bodies('PUT /forms/f/config')).toMatchObject([
    { form_spec: formWith('2026-12-23', '2026-12-24', '2026-12-25') },
  ])
  // The draft gains only the 23rd, not the days that the live form had before. Its version moves
  // from 9 to 10 too, as publishing from 9 would now be refused as NEWER_VERSION.
  expect(drafts).toEqual([{ ...draft, config_version: 10, form_spec: formWith('2026-12-23') }])
})

test('a taken slug is numbered, then made random, and then creating fails', async () => {
  // Each POST is refused as a conflict, so creation goes through all its slugs: the plain one,
  // five numbered from 2 to 6, and one with six random characters. That makes seven requests, and
  // no eighth.
  const { createForm, bodies } = setUp({ 'POST /forms': refuses(409) })
  await expect(createForm(fromSpec())).rejects.toThrow('forms_create_failed')
  const slugs = ['intake', ...[2, 3, 4, 5, 6].map((n) => `intake-${n}`), expect.stringMatching(/^intake-[a-z\d]{6}$/)]
  expect(bodies('POST /forms')).toMatchObject(slugs.map((form_slug) => ({ form_slug, mode: 'secure_intake' })))
  // 'AB' gives two characters, fewer than the three needed, and so gets the prefix; '!?' leaves
  // nothing. The long name becomes 69 letters, a dash and a 'b'; the cut at 70 leaves the dash
  // last, and it is removed.
  expect(['AB', '!?', `${'a'.repeat(69)} b`].map((name) => formSlugFor(name))).toEqual([
    'form-ab',
    'form',
    'a'.repeat(69),
  ])
})

test('a form whose answer was lost is found by its slug, even if the first look fails too', async () => {
  const routes: Parameters<typeof setUp>[0] = {
    ...CREATES,
    'POST /forms': new AnswerLostError(),
    'GET /forms': refuses(503),
  }
  const { createForm, bodies } = setUp(routes)
  // Neither the POST nor the look for the form gave an answer, so the outcome is open and the
  // error has to say so.
  await expect(createForm(fromSpec())).rejects.toThrow('|0|UNKNOWN')
  routes['GET /forms'] = gives({
    data: [{ id: 'f', name: 'Intake', form_slug: 'intake', updated_at: new Date().toISOString() }],
  })
  expect(await createForm(fromSpec())).toEqual({ form_id: 'f', name: 'Intake' })
  // Still one POST after two calls: the second found the form by its slug instead of making a
  // duplicate.
  expect(bodies('POST /forms')).toHaveLength(1)
})

test('a refused configuration is sent again without subscribe questions, and then the form is deleted', async () => {
  const { createForm, paths, bodies } = setUp({ ...CREATES, 'PUT /forms/f/config': refuses(422) })
  const input = fromSpec(
    { id: 'row', type: 'section', children: ['a', 'b'] },
    { id: 'a', type: 'subscribe', input: 'email' },
    { id: 'b', type: 'subscribe' },
  )
  await expect(createForm(input)).rejects.toThrow('forms_config_failed')
  // Index 1 is the second attempt. Question 'a' becomes a plain email input, required because
  // nothing said false, while 'b' names no kind of address and is dropped, also from the section's
  // children.
  expect(bodies('PUT /forms/f/config')[1]).toMatchObject({
    form_spec: {
      kind: 'secure_intake',
      elements: [{ children: ['a'] }, { id: 'a', type: 'email', hide_label: true, required: true }],
    },
  })
  // The second refusal leaves a form without questions, so it is deleted. CREATES has no route for
  // that, yet the stub records the path.
  expect(paths().at(-1)).toBe('DELETE /forms/f')
})

test('only a template’s booking step is put on the practice’s calendar; a copy keeps its own, and a name that fits', async () => {
  const { forms, createForm, bodies } = setUp({
    ...CREATES,
    'GET /forms': gives({ data: [{ id: 'old', name: 'n'.repeat(200) }] }),
    'GET /forms/old/config': gives({ form_spec: { elements: [BOOKING] } }),
    ...SETTINGS,
  })
  await createForm({ templateId: 'booking' })
  await createForm({ templateId: 'blank' })
  await forms.duplicate('old')
  // Three forms are made but two configurations are expected, so the blank one sends none. The
  // template's step takes the calendar's buffer of 0 and its line; the copy keeps 15.
  expect(bodies('PUT /forms/f/config')).toMatchObject(
    [{ buffer_minutes: 0, calendar_line_id: 'front' }, { buffer_minutes: 15 }].map((scheduling_config) => ({
      form_spec: { elements: [{ scheduling_config }] },
    })),
  )
  // 193 letters and the seven characters of ' (copy)' make 200, so the name is shortened and the
  // suffix stays whole.
  expect(bodies('POST /forms')[2]).toMatchObject({ name: `${'n'.repeat(193)} (copy)` })
})

test('a copy goes to whom the form goes, and is deleted if that can’t be set', async () => {
  const settings = {
    recipient_mode: 'selected',
    recipients: [{ recipient_id: 'dana' }, { recipient_id: 'ruth', is_active: false }],
    notify_emails: ['desk@example.com'],
  }
  const routes = {
    ...CREATES,
    'GET /forms': gives({ data: [{ id: 'old', name: 'Intake', settings }] }),
    'GET /forms/old/config': gives({ form_spec: { elements: [BOOKING] } }),
    ...SETTINGS,
  }
  const { forms, bodies } = setUp(routes)
  await forms.duplicate('old')
  // Ruth is inactive and is left out.
  expect([...bodies('PUT /forms/f/recipients'), ...bodies('PUT /forms/f/notifications')]).toEqual([
    { recipient_mode: 'selected', recipient_key_ids: ['dana'] },
    { notify_emails: ['desk@example.com'] },
  ])

  const refused = setUp({ ...routes, 'PUT /forms/f/recipients': refuses(503) })
  await expect(refused.forms.duplicate('old')).rejects.toThrow('couldn’t be copied')
  // Without this deletion, a copy whose recipients were never set would stay behind.
  expect(refused.paths().at(-1)).toBe('DELETE /forms/f')
})

test('the warning against health details gives way to the secure wording, once', () => {
  const { elements } = withSecureWording({
    elements: [
      { id: 's', type: 'section', children: ['disclaimer_non_phi', 'again', 'only', 'more'] },
      { id: 'disclaimer_non_phi', type: 'callout', variant: 'warning', radius: 4 },
      { id: 'again', type: 'callout', text: WARNING },
      { id: 'only', type: 'paragraph', text: WARNING },
      { id: 'more', type: 'paragraph', text: `${WARNING} Welcome.` },
    ],
  })
  // The first callout is recognised by its id alone, keeps its radius and takes the new id, which
  // the section follows. 'again' would say the same twice and 'only' has no text left, so both
  // vanish from the elements and the children.
  expect(elements).toMatchObject([
    { children: ['disclaimer_secure_delivery', 'more'] },
    { variant: 'info', radius: 4 },
    { text: 'Welcome.' },
  ])
})

test.each([
  { content: '%PDF-', size: 20 * 1024 * 1024 + 1, words: 'PDFs can be up to 20 MB.' },
  { content: 'hello', size: 5, words: 'That file isn’t a PDF.' },
])('a file is checked before it is uploaded: $words', async ({ content, size, words }) => {
  const path = join(mkdtempSync(join(tmpdir(), 'kivo-pdf-')), 'a.pdf')
  onTestFinished(() => rmSync(join(path, '..'), { recursive: true }))
  writeFileSync(path, content)
  // Lengthens the file to one byte over the limit without writing 20 MB of content. For 'hello'
  // the size is already 5.
  truncateSync(path, size)
  const { forms, paths } = setUp({}, path)
  await expect(forms.pickPdf()).rejects.toThrow(words)
  expect(paths()).toEqual([])
})

test('drafts saved at once are both kept, apart by practice, and none is written blindly or after a sign-out', async () => {
  let [stored, practiceId, signedIn] = ['{}', 'willow', true]
  let busy = false
  const readOrThrow = (): unknown => {
    if (busy) throw new Error('EBUSY')
    return JSON.parse(stored)
  }
  // The wait before storing lets other calls run in between. Saves that weren't queued would both
  // read '{}', and the later write would lose the earlier draft.
  const write = async (value: unknown) => void (stored = await Promise.resolve(JSON.stringify(value)))
  const drafts = createFormDrafts({
    file: { readOrThrow, write },
    practiceId: async () => practiceId,
    epochGuard: () => () => signedIn,
    now: () => 7,
  })
  const draft = { ...NAMES, form_spec: {}, theme_spec: {}, saved_at: 1, config_version: 3 }
  await Promise.all([drafts.saveDraft('a', draft), drafts.saveDraft('b', draft), drafts.clearDraft('b')])
  expect([await drafts.getDraft('a'), await drafts.getDraft('b')]).toEqual([{ ...draft, saved_at: 7 }, null])
  busy = true
  // A file that can't be read must fail the save. Treating it as empty would write back 'b' alone
  // and lose 'a', which the next check finds still there.
  await expect(drafts.saveDraft('b', draft)).rejects.toThrow('EBUSY')
  busy = false
  expect(await drafts.getDraft('a')).not.toBeNull()
  practiceId = 'harbor'
  expect(await drafts.getDraft('a')).toBeNull()
  signedIn = false
  await expect(drafts.saveDraft('a', draft)).rejects.toThrow('SESSION_ENDED')
})
