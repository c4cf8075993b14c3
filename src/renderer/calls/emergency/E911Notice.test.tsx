/*
 * Checks the wording of the 911 notice for a known line and for no line, with a played bridge
 * whose list holds one address.
 */
import { act, render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'

import { E911Notice } from './E911Notice.tsx'

afterEach(() => vi.unstubAllGlobals())

test.each([
  { why: 'with a line', lineId: 'l1', says: /^Calls to 911 send 12 Elm St\./ },
  { why: 'without one', lineId: null, says: /^This computer can’t call 911/ },
])('$why to call from, the notice says what 911 gets', async ({ lineId, says }) => {
  const addresses = [{ id: 'a', text: '12 Elm St' }]
  const list = { addresses, default_id: 'a', suggested: null, acknowledged: true }
  playKivo({ lineControls: { emergencyAddresses: async () => list, all: async () => [] } })
  // The async `act` lets the refresh that starts on mount settle, so the address is there before
  // the text is read.
  await act(async () => render(<E911Notice code="911" lineId={lineId} />))
  expect(screen.getByRole('note').textContent).toMatch(says)
})
