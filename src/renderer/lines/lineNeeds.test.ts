import { afterEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'

import { lineNeeds } from './lineNeeds.ts'

afterEach(() => vi.unstubAllGlobals())

test('whoever removes a colleague reads where calls may go to that person’s phone, what only they can open, and which texts name them', async () => {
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
  const holders: Record<string, string[]> = { Desk: ['sam', 'dana'], Sam: ['sam'], Intake: [] }
  const lines = [
    line('Desk', '+15035550110', ['sam', 'dana'], '+15035550170'),
    line('Sam', '+15035550111', ['sam'], '+15035550110'),
    line('Intake', '+15035550112', ['sam']),
  ]
  playKivo({
    lineControls: { all: async () => lines as never },
    deviceLinks: { list: async (id = '') => holders[id]?.map((sub) => ({ sub, status: 'active' })) as never },
    lines: {
      getAutoReply: async () => null,
      getMissedCallText: async (id) => ({
        enabled: id !== 'Desk',
        message: id === 'Sam' ? 'Sam will call you.' : 'Same',
      }),
    },
  })
  const needs = await lineNeeds({ kind: 'colleague', id: 'sam', name: 'Sam Okafor', email: null })
  expect(needs.map(({ text }) => text)).toEqual([
    'Desk forwards calls to (503) 555-0170. Check that this isn’t Sam’s phone.',
    expect.stringMatching(/^Only Sam can open the texts and voicemails that came in on “Sam”/),
    'Clients of Sam still get the text “Sam will call you.”',
  ])
})

test('whoever changes the open hours reads which automatic texts and greetings go by others or name them', async () => {
  const custom_rules = [
    'We’re open Mon–Fri.',
    'Open 9-5.',
    'Until 6 pm',
    // These say nothing of the hours.
    'We answer when we open. In a crisis, call 988.',
    'We see children of 6-12, at 12 Sunny Street.',
  ].map((message) => ({ enabled: true, message }))
  const off = { enabled: false, message: 'Open on Mondays.' }
  const after_hours = { enabled: true, message: 'We’re closed.', schedule: [{ days: ['mon'] }] }
  const updateAutoReply = vi.fn<typeof window.kivo.lines.updateAutoReply>()
  playKivo({
    lineControls: {
      all: async () => [{ id: 'desk', display_name: 'Desk', voicemail_greeting: 'We’re here on Tuesdays.' }] as never,
    },
    lines: {
      getAutoReply: async () => ({ enabled: true, acknowledgment: off, after_hours, custom_rules }),
      updateAutoReply,
      getMissedCallText: async () => off,
    },
  })
  const [reply, ...needs] = await lineNeeds({ kind: 'practiceHours', id: '', hours: {} as never })
  await reply?.fix?.run()
  expect(updateAutoReply).toHaveBeenCalledWith('desk', {
    enabled: true,
    acknowledgment: off,
    after_hours: { ...after_hours, schedule: [] },
    custom_rules,
  })
  expect(needs.map(({ text }) => /“(.*)”/.exec(text)?.[1])).toEqual([
    'We’re open Mon–Fri.',
    'Open 9-5.',
    'Until 6 pm',
    'We’re here on Tuesdays.',
  ])
})
