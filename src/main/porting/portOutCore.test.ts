/*
 * Runs `createPortOut` against played routes instead of the network and checks what a caller gets
 * when answers are odd, lost, refused or not a PDF. `newPortOut` builds a fresh object for each
 * case, and `seen` records the requests that were sent. The cases cover reading, answering,
 * setting the PIN and saving the statement.
 */
import { expect, test, vi } from 'vitest'

import { AnswerLostError, NotSentError } from '#main/core/api/httpRequest.ts'
import { createTestRequest, gives, refuses } from '#main/core/api/testRequest.ts'
import type { SaveFile } from '#main/core/desktop/startSaving.ts'

import { createPortOut, type PortOutDeps } from './portOutCore.ts'

const LINE = { lineId: 'l1' }
/**
 * `more` is spread last, so a test can replace the default stage as well as add fields.
 */
const request = (more = {}) => ({ port_out: { id: 'r1', stage: 'needs_answer', numbers: [], ...more } })

/**
 * The defaults are the unhappy ones: the download fails with 500 and the save dialog is cancelled.
 * `deps` comes last and overrides them, so a test names only what it needs.
 */
function newPortOut(routes: Parameters<typeof createTestRequest>[0], deps: Partial<PortOutDeps> = {}) {
  const played = createTestRequest(routes)
  const portOut = createPortOut({
    request: played.request,
    download: async () => ({ status: 500, headers: {}, bytes: Buffer.from('down'), data: null }),
    startSaving: () => async () => ({ canceled: true }),
    helpUrl: 'https://help.example/leaving',
    warn: () => {},
    ...deps,
  })
  return { ...played, portOut }
}

test('unknown words of a newer service fall back on what nobody can overlook', async () => {
  const { portOut } = newPortOut({
    'GET /port-outs/r1': gives(
      request({ stage: 'later', answer: { value: 'maybe' }, numbers: [{ number: '+1', kind: 'x' }] }),
    ),
    'GET /port-outs/moved-away': gives({
      lines: [{ id: 'A', moved_away_at: '2026-03-02' }],
      fax_numbers: [{ id: 'B', moved_away_at: '2026-04-01' }, { id: 'C' }],
    }),
    'GET /port-out/details?fax_number_id=f1': gives({ details: { number: '+15035550109', help_url: '' } }),
    'GET /port-out/details?line_id=l1': gives({ details: {} }),
  })
  // The stage `later` becomes `needs_answer`, the absent status `pending`, the answer `maybe` null
  // and the kind `x` voice.
  expect(await portOut.get('r1')).toMatchObject({
    value: { stage: 'needs_answer', status: 'pending', answer: null, numbers: [{ kind: 'voice' }] },
  })
  // B left on 2026-04-01 and A on 2026-03-02, so the fax number comes first although lines are
  // read first. C has no date and is dropped.
  expect(await portOut.movedAway()).toMatchObject({ value: [{ id: 'B', kind: 'fax' }, { id: 'A' }] })
  expect(await portOut.details({ faxNumberId: 'f1' })).toMatchObject({
    value: { helpUrl: 'https://help.example/leaving', pin: { enabled: false } },
  })
  // Details without a number can't be read, so a successful reply still ends as a 502.
  expect(await portOut.details(LINE)).toMatchObject({ ok: false, status: 502, code: 'BAD_RESPONSE' })
})

test('an answer whose response is lost is looked up, and never taken for given', async () => {
  // The POST loses its response both times, while the look-up shows `not_mine` on record.
  const routes = {
    'POST /port-outs/r1/answer': new AnswerLostError('reset'),
    'GET /port-outs/r1': gives(request({ stage: 'stopping', answer: { value: 'not_mine' } })),
  }
  const { portOut } = newPortOut(routes)
  // The recorded answer equals the one given, so the look-up counts as success.
  expect(await portOut.answer('r1', 'not_mine')).toMatchObject({ ok: true, value: { stage: 'stopping' } })
  // The record says `not_mine` and the caller said `mine`, so the outcome stays unknown even
  // though the look-up worked.
  expect(await portOut.answer('r1', 'mine')).toMatchObject({ ok: false, code: 'UNKNOWN' })
})

test.each([
  { why: 'any 2xx means the PIN is saved', route: { status: 204, data: null }, gives: { ok: true } },
  { why: 'a refusal keeps its code', route: refuses(403, 'FRESH_SIGN_IN_REQUIRED'), gives: { status: 403 } },
  { why: 'nothing was sent', route: new NotSentError('offline'), gives: { status: 0, code: 'OFFLINE' } },
])('setPin: $why', async ({ route, gives: result }) => {
  const { portOut, seen } = newPortOut({ 'PUT /port-out/pin': route })
  expect(await portOut.setPin(LINE, '402817')).toMatchObject(result)
  // Exactly one request is expected in each case: `setPin` neither repeats itself nor looks
  // anything up.
  expect(seen).toEqual([{ path: 'PUT /port-out/pin', body: { line_id: 'l1', pin: '402817' } }])
})

test('only a PDF is saved as the statement, and a failed save is told', async () => {
  const saveFile = vi.fn<SaveFile>(async () => ({ error: 'EACCES' }))
  const pdf = { status: 200, headers: { 'content-type': 'Application/PDF' }, bytes: Buffer.from('%PDF'), data: null }
  // `saveFile` is the saver unless the case brings its own.
  const save = async (deps: Partial<PortOutDeps>) =>
    newPortOut({}, { startSaving: () => saveFile, ...deps }).portOut.saveStatement(LINE)
  // The default download answers 500 without a readable error, so the general message is used.
  expect(await save({})).toMatchObject({ status: 500, message: 'Something went wrong. Try again.' })
  const page = { ...pdf, headers: { 'content-type': 'application/json' } }
  expect(await save({ download: async () => page })).toMatchObject({ status: 502 })
  // The body is JSON and the status 401, and the session code decides the message before either is
  // looked at.
  const signedOut = { ...page, status: 401, data: { error: { code: 'NO_SESSION' } } }
  expect(await save({ download: async () => signedOut })).toMatchObject({ status: 401, message: 'Sign in again.' })
  // Has to stand before the next case, which is the first to reach the saver.
  expect(saveFile).not.toHaveBeenCalled()
  // The content type is written `Application/PDF` here, so this case also shows that its letter
  // case doesn't matter.
  expect(await save({ download: async () => pdf })).toMatchObject({ ok: false, code: 'NOT_SAVED' })
  expect(await save({ download: async () => pdf, startSaving: () => async () => ({ path: '/p' }) })).toEqual({
    ok: true,
    value: { saved: true },
  })
})
