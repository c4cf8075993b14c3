/*
 * Exercises the 911 address copy in two layers: the pure functions that build, parse and look up a
 * cache, and the shared store that refreshes it through a played bridge. The store tests count
 * bridge reads or compare addresses after failures, resets and late answers.
 */
import { afterEach, expect, test, vi } from 'vitest'

import { resetPage } from '#renderer/data/kept/resets.ts'
import { playKivo } from '#renderer/data/testBridge.ts'
import type { EmergencyAddresses, ServerLine } from '#shared/lines/lines.ts'

import { e911Addresses } from './e911Addresses.ts'
import { addressFor, buildE911Cache, parseE911Cache } from './e911Cache.ts'

afterEach(() => void vi.unstubAllGlobals())

/**
 * The texts are padded, so that the bare ids expected below also prove the trimming.
 */
const listWith = (default_id: string): EmergencyAddresses => ({
  addresses: ['office', 'annex', 'home'].map((id) => ({ id, text: ` ${id} ` })),
  default_id,
  suggested: null,
  acknowledged: true,
})

function play() {
  const emergencyAddresses = vi.fn<() => Promise<EmergencyAddresses | null>>(async () => listWith('office'))
  playKivo({ lineControls: { emergencyAddresses, all: async () => [{ id: 'a' } as ServerLine] } })
  return emergencyAddresses
}

test('a line carries the address that is in force, and a toll-free line that of its local line', () => {
  const lines = [
    { id: 'plain' },
    { id: 'moving', emergency_address_id: 'home', emergency_address_applied: 'annex' },
    { id: 'tollFree', emergency_address_id: 'home', emergency_via: { line_id: 'moving' } },
    { id: 'orphan', emergency_address_id: 'home', emergency_via: { line_id: 'gone' } },
  ]
  // `moving` gives annex, because the applied address wins over `emergency_address_id`. `tollFree`
  // ignores its own home and takes annex from `moving`. `orphan` names a local line that isn't in
  // the list, so it gets no entry and falls back to the office.
  const cache = buildE911Cache(listWith('office'), lines)
  expect(lines.map(({ id }) => addressFor(cache, id))).toEqual(['office', 'annex', 'annex', 'office'])
})

// At 301 characters `a` is one over the limit and is dropped, while `b` stays. A practice that
// isn't text becomes null, and a missing time becomes 0.
test.each([
  ['{', null],
  ['[]', null],
  [
    JSON.stringify({ practice: 1, lines: { a: 'x'.repeat(301), b: 'kept' } }),
    { practice: null, lines: { b: 'kept' }, at: 0 },
  ],
])('a damaged stored copy is read safely (%#)', (stored, cache) => expect(parseE911Cache(stored)).toEqual(cache))

test('the copy is stored, outlives a failed read, and follows a new default address', async () => {
  const read = play()
  // The second call joins the read under way, and the later one finds a fresh copy, so the bridge
  // is asked once.
  await Promise.all([e911Addresses.refresh(), e911Addresses.refresh()])
  await e911Addresses.refresh()
  expect(read).toHaveBeenCalledOnce()

  read.mockRejectedValueOnce(new Error('offline'))
  // The forced read fails and leaves the addresses, but it has already set their time back to 0.
  // That is why the unforced refresh below reads again, the third read in all.
  await e911Addresses.refresh({ force: true })
  expect(parseE911Cache(localStorage.getItem('kivo.e911Addresses'))?.lines).toEqual({ a: 'office' })
  await e911Addresses.refresh()
  expect(read).toHaveBeenCalledTimes(3)

  read.mockResolvedValue(listWith('annex'))
  // Line `a` keeps the office until the forced refresh that `noteList` starts is answered, hence
  // the poll.
  e911Addresses.noteList(listWith('annex'))
  await expect.poll(() => e911Addresses.forLine('a')).toBe('annex')
})

test('whoever loses their keys still sees the address, although the service can’t be reached', async () => {
  const read = play()
  await e911Addresses.refresh()
  read.mockRejectedValue(new Error('offline'))
  resetPage({ samePractice: true })
  await e911Addresses.refresh({ force: true })
  expect(e911Addresses.forLine('a')).toBe('office')
})

test('no address of the previous practice is left after a switch, even from a read that was under way', async () => {
  play()
  await e911Addresses.refresh()
  // Still pending when the reset comes; `clear` takes away its right to write, so its answer is
  // dropped.
  const late = e911Addresses.refresh({ force: true })
  resetPage()
  await late
  expect([e911Addresses.forLine('a'), localStorage.getItem('kivo.e911Addresses')]).toEqual([null, null])
})
