/*
 * Checks the appState rules against a table with one row for each state. ROWS is a Record over
 * AppState, so a new state fails the type check until someone decides its row.
 */
import { expect, test } from 'vitest'

import { canCall911, legalGateShows, ringsAt, showsLaunchDone, type AppState } from './appState.ts'

type Row = [rings: boolean, ringsAlone: boolean, calls911: boolean, terms: boolean, done: boolean]

const ROWS: Record<AppState, Row> = {
  loading: [false, false, false, true, false],
  auth_required: [false, true, false, false, false],
  renew_required: [false, true, false, false, false],
  device_key_error: [false, false, true, true, false],
  session_error: [false, false, true, true, false],
  practice_selection: [false, false, false, true, false],
  link_approval: [true, true, true, true, false],
  unlock_required: [true, true, true, true, false],
  keys_recovery: [true, true, true, true, false],
  onboarding: [true, true, false, true, false],
  ready: [true, true, true, true, true],
}

// The second ringsAt call passes ringOnly as true, which changes the result only for the two
// signed-out states.
test.each(Object.entries(ROWS) as [AppState, Row][])('what works at "%s"', (state, row) => {
  expect([
    ringsAt(state, false),
    ringsAt(state, true),
    canCall911(state, true, false),
    legalGateShows(state),
    showsLaunchDone('unlock_required', state),
  ]).toEqual(row)
  // A first line without a session is never enough, whatever the state.
  expect(canCall911(state, false, true)).toBe(false)
})

test('911 can be called from the setup once it has brought a line', () => {
  expect(canCall911('onboarding', true, true)).toBe(true)
})
