/*
 * Runs the newsletters service and the design imports service against made-up answers, one route
 * at a time, and checks both what callers get back and what was sent. Routes are keyed by method
 * and path, and seen collects the requests, so a test can show that refused input never left the
 * app. The two helpers build a new service on each call, so tests share no state. Lost answers,
 * unsent requests and unreadable bodies are told apart throughout, because people are told
 * different things about each.
 */
import { expect, test, vi } from 'vitest'

import { AnswerLostError, NotSentError } from '#main/core/api/httpRequest.ts'
import { createTestRequest, gives, refuses } from '#main/core/api/testRequest.ts'
import type { EmailBlockSpec } from '#shared/email/email.ts'
import { importErrorView, preCheck } from '#shared/newsletters/designImports.ts'

import { createDesignImportsService, type DesignImportsDeps } from './designImportsCore.ts'
import { createNewslettersService } from './newslettersCore.ts'

type Routes = Parameters<typeof createTestRequest>[0]

const SPEC: EmailBlockSpec = { v: 1, style: { font: 'sans', logo: true }, blocks: [{ type: 'divider' }] }

/**
 * Newsletters are switched on and the time zone is fixed to UTC, so the list's timeZone can be
 * compared.
 */
function newsletters(routes: Routes) {
  const { request, seen } = createTestRequest(routes)
  const warn = vi.fn<() => void>()
  const service = createNewslettersService({ request, practiceScope: true, timeZone: async () => 'UTC', warn })
  return { service, seen }
}

/**
 * By default the picker finds a three-byte file whose extension is in capitals, which shows that
 * case doesn't matter. A test replaces only the step it is about.
 */
function imports(routes: Routes, files: Partial<DesignImportsDeps> = {}) {
  const { request, seen } = createTestRequest(routes)
  const file = { choose: async () => '/d.HTM', size: async () => 3, readText: async () => '<p>' }
  return { service: createDesignImportsService({ request, warn: () => {}, ...file, ...files }), seen }
}

test('the list drops unreadable rows, and an outage is not "off"', async () => {
  const listOf = (answer: Routes[string]) => newsletters({ 'GET /newsletters': answer }).service.list()
  // The first row falls on the dot in its id and the second on its unknown status. The third
  // stays, with its version raised from 0 to 1.
  const rows = [
    { id: 'a.b', status: 'draft' },
    { id: 'x', status: 'archived' },
    { id: 'n', status: 'held', version: 0 },
  ]
  // toMatchObject still compares the length of arrays, so this also shows that the two bad rows
  // and the unknown reason "moon" are gone.
  expect(
    await listOf(gives({ newsletters: rows, availability: { available: true, reasons: ['trust_level', 'moon'] } })),
  ).toMatchObject({
    newsletters: [{ id: 'n', version: 1 }],
    availability: { available: false, reasons: ['trust_level'] },
    timeZone: 'UTC',
  })
  // A 403 means newsletters are off for this practice. A 500 or an unsent request must throw
  // instead, or an outage would look like a feature that is switched off.
  expect(await listOf(refuses(403))).toEqual({ enabled: false })
  await expect(listOf(refuses(500))).rejects.toThrow('didn’t load')
  await expect(listOf(new NotSentError())).rejects.toThrow('didn’t load')
})

// Offline and a lost answer both have status 0, so only the code tells them apart. An empty answer
// holds no version for the next save, so it counts as a failure even though the service said yes.
test.each([
  {
    why: 'a colleague’s change',
    answer: refuses(409, 'NEWSLETTER_CHANGED'),
    gives: { status: 409, code: 'NEWSLETTER_CHANGED' },
  },
  {
    why: 'offline',
    answer: new NotSentError(),
    gives: { status: 0, code: 'NOT_SENT', error: expect.stringContaining('offline') },
  },
  { why: 'a lost answer', answer: new AnswerLostError(), gives: { status: 0, code: 'UNKNOWN' } },
  {
    why: 'no version in the answer',
    answer: gives({}),
    gives: { status: 500, code: 'UNKNOWN', error: expect.stringContaining('Couldn’t save') },
  },
])('a save that met $why says so', async ({ answer, gives: expected }) => {
  const result = await newsletters({ 'PATCH /newsletters/n': answer }).service.save('n', 2, SPEC)
  expect(result).toMatchObject({ ok: false, ...expected })
})

test('a new newsletter whose answer is lost is not called a failure', async () => {
  const { service, seen } = newsletters({ 'POST /newsletters': new AnswerLostError() })
  const result = await service.createDraft({ name: 'N', source: { type: 'blank' }, listIds: ['a', 'b', 'a'] })
  // The code UNKNOWN is what makes refused() choose the careful sentence.
  expect(result).toMatchObject({ code: 'UNKNOWN', error: expect.stringContaining('can’t tell') })
  expect(seen[0]?.body).toEqual({ name: 'N', source: { type: 'blank' }, list_ids: ['a', 'b'] })
})

test('templates: the name is cleaned or refused before anything is sent; imported words can’t replace one', async () => {
  const { service, seen } = newsletters({
    'POST /newsletters/templates': gives({ template: { id: 't', name: 'Monthly news', origin: 'my_template' } }),
    'GET /newsletters/n': gives({ newsletter: { content: { type: 'imported' } } }),
  })
  const from = { spec: SPEC }
  // A tab gets the name refused, while the extra plain spaces two calls further down are cleaned
  // away.
  expect(await service.saveTemplate({ name: 'News\t', from })).toMatchObject({ code: 'VALIDATION_ERROR' })
  // These 61 emoji are 122 UTF-16 units, so the name is over 60 whichever way it is counted.
  expect(await service.saveTemplate({ name: '😀'.repeat(61), from })).toMatchObject({ code: 'VALIDATION_ERROR' })
  expect(await service.saveTemplate({ name: '  Monthly   news ', from })).toMatchObject({ ok: true })
  // replaceTemplate has to read the newsletter first. It finds imported content and stops, so no
  // PATCH follows.
  expect(await service.replaceTemplate('t', 1, { newsletterId: 'n' })).toMatchObject({ code: 'NEWSLETTER_INCOMPLETE' })
  // Four calls led to two requests: neither refused name was sent, and the good one went out
  // cleaned.
  expect(seen.map(({ path, body }) => [path, body])).toEqual([
    ['POST /newsletters/templates', { name: 'Monthly news', spec: SPEC }],
    ['GET /newsletters/n', undefined],
  ])
})

test('notes come in our order and wording, and one that doesn’t apply is never due', async () => {
  const due = { applies: true, due: true }
  // The rows come in the opposite of our order and marketing_v1 comes twice. Its first row
  // decides, and since that one doesn't apply, its due: true is turned off.
  const { service } = newsletters({
    'GET /newsletters/notes': gives({
      notes: [
        { id: 'inducement_v1', ...due },
        { id: 'marketing_v1', applies: false, due: true },
        { id: 'marketing_v1', ...due },
      ],
    }),
  })
  expect(await service.notes()).toMatchObject({
    notes: [
      { id: 'marketing_v1', title: 'Newsletters and marketing', due: false },
      { id: 'inducement_v1', due: true },
    ],
  })
})

test('a design of 100 KB of unclosed tags has nothing usable, and a cleaned one is still read', async () => {
  // Two characters repeated 51,200 times make 102,400, which is 100 KB.
  const open = '<a'.repeat(51_200)
  expect(preCheck(open)).toEqual({ state: 'nothing_usable' })
  // Swapping the last letter for a closing bracket keeps the length the same, yet is enough for
  // preCheck to raise no objection, which it reports as null.
  expect(preCheck(`${open.slice(0, -1)}>`)).toBeNull()
  const { service } = imports({ 'POST /email/imports/check': gives({ cleaned_html: open, fields: [] }) })
  expect(await service.check('<p>')).toMatchObject({ state: 'checked', noAreas: true })
})

// Each row checks the sentence along with the state, so a state that lost its wording would fail
// too. The 500 gets its own state through its code.
test.each([
  { answer: refuses(413), state: 'too_large', text: /101 KB/ },
  { answer: refuses(422, 'LINK_NOT_SAFE'), state: 'link_refused', text: /^One of the links/ },
  { answer: refuses(500, 'CLEANING_FAILED'), state: 'cleaning_failed', text: /simpler/ },
  { answer: refuses(429), state: 'couldnt_check', text: /later/ },
  { answer: refuses(403), state: 'unavailable', text: /owners/ },
  { answer: gives({ cleaned_html: '<p>&nbsp;</p>' }), state: 'nothing_usable', text: /Paste the HTML/ },
  { answer: gives({ cleaned_html: '<img src="x">', fields: [{ name: 'A' }] }), state: 'checked', text: /as it is/ },
])('a design check ends as $state', async ({ answer, state, text }) => {
  const check = await imports({ 'POST /email/imports/check': answer }).service.check('<p>Hi</p>')
  expect([check.state, importErrorView(check)?.text]).toEqual([state, expect.stringMatching(text)])
})

test('a chosen file is measured before it is read', async () => {
  // A mock, so the test can show that no refused file was read.
  const readText = vi.fn<(path: string) => Promise<string>>(async () => '<p>')
  const pick = (files: Partial<DesignImportsDeps>) => imports({}, { readText, ...files }).service.pickFile()
  expect(await pick({ choose: async () => null })).toEqual({ ok: false, canceled: true })
  expect(await pick({ size: async () => 200_000 })).toMatchObject({ check: { state: 'too_large', bytes: 200_000 } })
  // Every comparison with NaN is false, so a check that only asked whether the size is over the
  // limit would let this file through.
  expect(await pick({ size: async () => NaN })).toMatchObject({ check: { state: 'couldnt_check' } })
  // The name contains html but the extension is txt, and the extension decides.
  expect(await pick({ choose: async () => '/html.txt' })).toMatchObject({ check: { state: 'nothing_usable' } })
  // This has to stand before the last pick, the only one that reads its file.
  expect(readText).not.toHaveBeenCalled()
  expect(await pick({})).toEqual({ ok: true, html: '<p>', bytes: 3 })
})

test('a picture is replaced by its id and a clean description only', async () => {
  const { service, seen } = imports({ 'PATCH /email/imports/d': gives({ design: { id: 'd', html: '', version: 4 } }) })
  const id = 'a'.repeat(64)
  const replace = (imageId: string, alt: string) => service.replaceImage('d', 3, 'hero', imageId, alt)
  // An image id in capitals is refused, not converted.
  expect(await replace(id.toUpperCase(), 'Door')).toMatchObject({ code: 'IMAGE_NOT_AVAILABLE' })
  expect(await replace(id, ' \n ')).toMatchObject({ code: 'ALT_REQUIRED' })
  // A tab inside the description shares its code with a missing description but gets the sentence
  // about hidden characters. The line break in the next call is turned into a space instead.
  expect(await replace(id, 'A\tdoor')).toMatchObject({ code: 'ALT_REQUIRED', error: expect.stringContaining('hidden') })
  expect(await replace(id, 'Our\nfront door')).toMatchObject({ design: { version: 4 } })
  // One request for four calls: the three refused ones were never sent.
  expect(seen.map(({ body }) => body)).toEqual([
    { version: 3, image: { field: 'hero', image_id: id, alt: 'Our front door' } },
  ])
})
