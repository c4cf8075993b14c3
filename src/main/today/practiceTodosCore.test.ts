/*
 * Tests the to-do list and the removal of a member's device against canned answers, without a
 * network. Each to-do case builds its own instance, so a remembered backup check can't leak into
 * the next. The clock stands still at 0, so that check doesn't age and has to be forgotten
 * explicitly.
 */
import { expect, test, vi } from 'vitest'

import type { ServiceAnswer } from '#main/core/signedInRequest.ts'
import { createTeam } from '#main/practice/team/teamCore.ts'

import { createPracticeTodos } from './practiceTodosCore.ts'

const done = (data: unknown): ServiceAnswer => ({ status: 200, data, outcome: 'done' })
/**
 * Stands for a response that never arrived, so whether the request took effect is open.
 */
const lost: ServiceAnswer = { status: 0, data: null, outcome: 'unknown' }

/**
 * Gives the same answer to every request, whatever its path. With the default state, no backup
 * to-do is added.
 */
function todosWith(answer: ServiceAnswer, state = 'on') {
  const backupStatus = vi.fn<() => Promise<{ state: string }>>(async () => ({ state }))
  return {
    backupStatus,
    ...createPracticeTodos({ request: async () => answer, backupStatus, now: () => 0, warn() {} }),
  }
}

test('only 911 problems stay urgent, duplicates and untitled items are dropped, and bad counts are counted', async () => {
  // Of four rows two remain: the second b repeats an id and c has no title. A isn't about 911, so
  // urgent becomes attention, and b's action has no label, so it reads as null.
  const items = [
    { id: 'a', kind: 'texting_paused', severity: 'urgent', title: 'A' },
    { id: 'b', kind: 'e911_missing', severity: 'urgent', title: 'B', action: { kind: 'fix_e911' } },
    { id: 'b', title: 'Again' },
    { id: 'c' },
  ]
  // The total of -1 is replaced by the 2 items left, while 7 is believed although fewer are
  // listed. The two counts not given come from the items.
  expect(await todosWith(done({ items, counts: { total: -1, practice: 7 } })).list()).toMatchObject({
    items: [
      { severity: 'attention', compact: { title: 'A' } },
      { severity: 'urgent', action: null },
    ],
    counts: { practice: 7, personal: 0, total: 2, urgent: 1 },
  })
})

test('a computer that asks again while it waits shows once, with its newest request', async () => {
  const asked = (id: string, hour: number, device = 'Front desk') => ({
    id,
    kind: 'link_request',
    title: 'Sam is waiting on a new computer',
    detail: `${device} asked to use Kivo.`,
    created_at: `2026-03-04T0${hour}:00:00Z`,
    data: { requester_sub: 'sam' },
  })
  // The first two share requester, title and detail, so 07:00 gives way to 09:00. The laptop's
  // detail differs, which keeps its request.
  const items = [asked('newest', 9), asked('first', 7), asked('other', 8, 'Laptop')]
  expect(await todosWith(done({ items })).list()).toMatchObject({ items: [{ id: 'newest' }, { id: 'other' }] })
})

test('a 404 means no to-dos, but a failed read is an error', async () => {
  expect(await todosWith({ status: 404, data: null, outcome: 'refused' }).list()).toEqual({ available: false })
  await expect(todosWith(lost).list()).rejects.toThrow('Couldn’t load')
})

test('a recovery code changed elsewhere adds a to-do; the backup is read again only when told', async () => {
  const { list, backupStatus, forgetBackupCheck } = todosWith(done({ items: [] }), 'changed')
  expect(await list()).toMatchObject({ items: [{ id: 'key_backup_changed' }], counts: { personal: 1, total: 1 } })
  // The backup is in order from here on, but the remembered answer still says changed, so the
  // total stays at 1 until the check is forgotten.
  backupStatus.mockResolvedValue({ state: 'on' })
  expect(await list()).toMatchObject({ counts: { total: 1 } })
  forgetBackupCheck()
  expect(await list()).toMatchObject({ items: [] })
})

// A removal answered with false is settled by the device list: still listed is an error, gone
// counts as removed. With neither answer the outcome stays unknown.
test.each([
  {
    why: 'not removed, and still listed',
    removal: done({ removed: false }),
    list: done({ devices: [{ device_id: 'd' }] }),
    gives: 'Couldn’t remove this device',
  },
  {
    why: 'not removed, but gone already',
    removal: done({ removed: false }),
    list: done({ devices: [] }),
    gives: 'removed',
  },
  { why: 'both responses are lost', removal: lost, list: lost, gives: 'UNKNOWN' },
])('removing a member’s device: $why', async ({ removal, list, gives }) => {
  const team = createTeam({
    request: async (path) => (path.endsWith('/remove') ? removal : list),
    mySub: async () => null,
    replaceKeys: async () => {},
    warn() {},
  })
  // Success and failure both become a text, so one matcher serves all three cases.
  expect(
    await team.removeMemberDevice('u', 'd').then(
      () => 'removed',
      (error: Error) => error.message,
    ),
  ).toMatch(gives)
})
