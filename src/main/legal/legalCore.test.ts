/*
 * Runs the legal service against scripted answers, with spies in place of the hold and the warning
 * log. The tests check three things together: what the caller gets, what reaches the hold, and
 * which requests went out. Routes are keyed by method and path, and a route can answer, refuse or
 * lose its answer.
 */
import { expect, test, vi } from 'vitest'

import { AnswerLostError } from '#main/core/api/httpRequest.ts'
import { createTestRequest, gives, refuses } from '#main/core/api/testRequest.ts'

import { createLegal } from './legalCore.ts'
import { legalDocumentsIn } from './legalRecords.ts'

const CURRENT = { terms: { version: '3', url: 'https://kivo.example/terms', effective_at: null } }
const OPEN = { required: [], due: [], current: CURRENT }
/**
 * A kind that isn't among the known documents stands beside a real one, to show that parsing drops
 * it.
 */
const DUE = { required: ['terms', 'cookies'], current: CURRENT }

function play(routes: Parameters<typeof createTestRequest>[0], signedIn = true) {
  const { request, seen } = createTestRequest(routes)
  const [follow, warn] = [vi.fn<(status: unknown) => void>(), vi.fn<(event: string) => void>()]
  const legal = createLegal({ request, signedIn: async () => signedIn, follow, info: () => {}, warn })
  return { ...legal, follow, warn, seen }
}

test('the status is read only for someone signed in, and a failed read is no status', async () => {
  const known = play({ 'GET /legal/status': gives(DUE) })
  // `cookies` is gone, and so is the null `effective_at`, which is left out rather than passed on
  // as null.
  expect(await known.status()).toEqual({
    required: ['terms'],
    current: { terms: { version: '3', url: 'https://kivo.example/terms' } },
  })
  // The hold gets the service's body as it came, with `cookies` still in it, not the parsed
  // status.
  expect(known.follow).toHaveBeenCalledWith(DUE)

  const down = play({ 'GET /legal/status': refuses(503) })
  expect(await down.status()).toBeNull()
  expect(down.warn).toHaveBeenCalledWith('legal_status_failed', { status: 503 })
  expect(down.follow).not.toHaveBeenCalled()

  // With no routes and nobody signed in, the empty `seen` proves that the null came without a
  // request.
  const out = play({}, false)
  expect([await out.status(), out.seen]).toEqual([null, []])
})

test('an acceptance names its documents and this application, and releases what was held', async () => {
  const { accept, follow, seen } = play({ 'POST /legal/accept': gives(OPEN) })
  expect((await accept(['terms'])).required).toEqual([])
  expect(seen).toEqual([{ path: 'POST /legal/accept', body: { documents: ['terms'], client: 'kivo_line_desktop' } }])
  expect(follow).toHaveBeenCalledWith(OPEN)
})

test.each([
  { why: 'the service says why', answer: refuses(409, 'OLD_VERSION', 'Read the new version first.'), status: DUE },
  { why: 'the answer is lost and nothing was recorded', answer: new AnswerLostError('reset'), status: DUE },
])('an acceptance fails when $why', async ({ answer, status }) => {
  // The refusal has a code of its own, so its message is thrown without reading the status. The
  // lost answer leads to a status read, which still lists `terms`, so the general message is
  // thrown.
  const { accept } = play({ 'POST /legal/accept': answer, 'GET /legal/status': gives(status) })
  await expect(accept(['terms'])).rejects.toThrow(/Read the new version first|Couldn’t record acceptance/)
})

test('an acceptance whose answer was lost is found again', async () => {
  const { accept } = play({ 'POST /legal/accept': new AnswerLostError('reset'), 'GET /legal/status': gives(OPEN) })
  expect((await accept(['terms'])).required).toEqual([])
})

test('only documents that exist are accepted', () =>
  expect([legalDocumentsIn('terms'), legalDocumentsIn(['baa', 'x', 3])]).toEqual([[], ['baa']]))
