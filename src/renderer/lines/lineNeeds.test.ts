/*
 * Checks what lineNeeds.colleague reports before Sam is removed, against a played window.kivo. The
 * three lines differ in where they forward and in who has an active device for them.
 */
import { afterEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'

import { lineNeeds } from './lineNeeds.ts'

afterEach(() => vi.unstubAllGlobals())

test('whoever removes a colleague reads where calls may go to that person’s phone, and what only they can open', async () => {
  const line = (id: string, telnyx_number: string, members: string[], closed_forward_to?: string) => ({
    id,
    display_name: id,
    telnyx_number,
    members: members.map((user_id) => ({ user_id })),
    forwarding_rule: {
      hours: 'practice',
      open_mode: 'ring',
      closed_mode: closed_forward_to ? 'forward' : 'voicemail',
      closed_forward_to,
    },
  })
  // Active devices by line. Without Sam, Desk still has Dana's, the line “Sam” has none left, and
  // Intake had none to lose.
  const holders: Record<string, string[]> = { Desk: ['sam', 'dana'], Sam: ['sam'], Intake: [] }
  const lines = [
    line('Desk', '+15035550110', ['sam', 'dana'], '+15035550170'),
    line('Sam', '+15035550111', ['sam'], '+15035550110'),
    line('Intake', '+15035550112', ['sam']),
  ]
  playKivo({
    lineControls: { all: async () => lines as never },
    deviceLinks: { list: async (id = '') => holders[id]?.map((sub) => ({ sub, status: 'active' })) as never },
    porting: { list: async () => [] },
  })
  const needs = await lineNeeds.colleague?.({ kind: 'colleague', id: 'sam', name: 'Sam Okafor', email: null })
  // The list is exact, so it also proves what is left out: “Sam” forwards to Desk's number, which
  // is the practice's own, and neither Desk nor Intake counts as lost. Forwards come first, as
  // colleague puts them there.
  expect(needs?.map(({ text }) => text)).toEqual([
    'Desk forwards calls to (503) 555-0170. Check that this isn’t Sam’s phone.',
    expect.stringMatching(/^Only Sam can open the texts and voicemails that came in on “Sam”/),
  ])
})
