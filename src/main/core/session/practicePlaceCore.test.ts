/*
 * Checks which name a call shows, and that late or failed answers leave the known names intact.
 * `placeIn` answers requests from fixed data, records their paths, and stands in for the session
 * epoch by comparing the practice at the start with the current one.
 */
import { expect, test } from 'vitest'

import type { ApiClient } from '#main/core/api/makeClient.ts'

import { createPracticePlace } from './practicePlaceCore.ts'

const LINES = [
  { id: 'main', telnyx_number: '+15552000001' },
  { id: 'own', caller_id_name_override: ' Dr. Ada ', telnyx_number: '+15552000002' },
  { id: 'free', caller_id_name_override: 'Ada', cnam_status: 'toll_free' },
]

function placeIn(lines: { status: number; data: unknown }) {
  const asked: string[] = []
  const practice = { current: 'p1' }
  const client: ApiClient = async (path) => {
    asked.push(path)
    if (path === '/lines') return lines
    return { status: 200, data: { practice: { caller_id_name: ' ', caller_id_suggestions: ['ADA CARE'] } } }
  }
  const place = createPracticePlace({
    activeSession: async () => ({ practiceId: practice.current, token: 't', tokenExpiry: null, userEmail: null }),
    client,
    epochGuard: () => {
      const taken = practice.current
      return () => taken === practice.current
    },
    warn: () => {},
  })
  return { place, asked, practice }
}

test('a call shows its line’s own name, else the practice’s; a toll-free one shows none', async () => {
  const { place, asked } = placeIn({ status: 200, data: { lines: LINES } })
  place.setPractice('p1', ' Ada Care ')
  // The second refresh joins the first while it runs, so each path is asked once.
  await Promise.all([place.refresh(), place.refresh()])
  expect(asked).toEqual(['/settings/snapshot', '/lines'])
  // 'main' has no override and falls back to the practice's caller ID. 'free' has one, but being
  // toll-free wins.
  expect(['main', 'own', 'free'].map((id) => place.showsAs(id))).toEqual(['ADA CARE', 'Dr. Ada', null])
  expect(place.showsAs('main', '+1 888 555 0100')).toBeNull()
  expect(place.practiceName()).toBe('Ada Care')
})

test('a late response from the previous practice is ignored', async () => {
  const { place, practice } = placeIn({ status: 200, data: { lines: LINES } })
  const late = place.refresh()
  // The guard taken by the running refresh now turns false, so its answers are dropped.
  practice.current = 'p2'
  place.setPractice('p2', 'Other')
  await late
  expect(place.showsAs('own')).toBeNull()
  await place.refresh()
  expect(place.showsAs('own')).toBe('Dr. Ada')
})

test('a failed read keeps what was known', async () => {
  const lines = { status: 200, data: { lines: LINES } as unknown }
  const { place } = placeIn(lines)
  await place.refresh()
  // A 503 is an answer and not a rejection, so the status check skips it and the earlier overrides
  // stay.
  lines.status = 503
  lines.data = null
  await place.refresh()
  expect(place.showsAs('own')).toBe('Dr. Ada')
})
