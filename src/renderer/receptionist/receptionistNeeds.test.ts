/*
 * Plays a practice with two lines and checks what `receptionistNeeds` says before a line and then
 * a colleague is removed, and what handing over a colleague's callbacks stores.
 */
import { afterEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
import type { AiAssistantConfig } from '#shared/practice/receptionist.ts'

import { receptionistNeeds } from './receptionistNeeds.ts'

afterEach(() => vi.unstubAllGlobals())

test('whoever removes a line or a colleague reads which callers would still be sent there', async () => {
  const lines = [
    { id: 'desk', display_name: 'Desk', telnyx_number: '+15035550110' },
    { id: 'duty', display_name: 'On duty', telnyx_number: '+15035550111' },
  ]
  // Each contact is a case of its own: the number of one of the lines, an outside number under an
  // unknown name, a name that the team list knows, and a member with a `user_id`. Only the second
  // leaves it unclear whose phone it is.
  const oncall = [
    { name: 'On duty', number: '+15035550111' },
    { name: 'Dr. Rivera', number: '+15035550177' },
    { name: 'Lee Park', number: '+15035550178' },
    { name: 'Theo Marsh', number: '', user_id: 'theo' },
  ]
  let saved: AiAssistantConfig | null = null
  playKivo({
    lineControls: { all: async () => lines as never },
    users: { list: async () => [{ user_id: 'lee', name: 'Lee Park' }] as never },
    lines: {
      getCrisis: async (id) => ({
        config: { mode: 'oncall_then_988', oncall: id === 'desk' ? oncall : [], ring_secs: 25 },
        lifeline_stand_in: false,
      }),
    },
    aiPanel: {
      config: async (id) =>
        id === 'desk'
          ? {
              team_contacts: [
                { department: 'Billing', description: '', emails: ['Ana@example.com', 'desk@example.com'] },
              ],
            }
          : null,
      // The number is written as people write it, and still has to match `+15035550111`.
      knowledge: async () => ({ data: { custom_info: 'Urgent? (503) 555-0111\nParking is free.' } }) as never,
      save: async (_id, config) => (saved = config as AiAssistantConfig),
    },
  })
  const ofLine = await receptionistNeeds.line?.({ kind: 'line', id: 'duty' })
  expect(ofLine?.map(({ text }) => text)).toEqual([
    'Callers in crisis on Desk are put through to it.',
    'An answer in What Kivo knows holds this number.',
  ])

  const colleague = { kind: 'colleague', id: 'ana', name: 'Ana Rivera', email: 'ana@example.com' } as const
  const needs = await receptionistNeeds.colleague?.(colleague)
  expect(needs?.map(({ text }) => text)).toEqual([
    'Callers in crisis on Desk are put through to Dr. Rivera at (503) 555-0177. Check that this isn’t Ana’s phone.',
    'Requests for a call back on Desk are emailed to Ana.',
  ])
  // The callback need comes second. The one before it only asks for a check and has no `handOver`.
  await needs?.[1]?.handOver?.({ user_id: 'theo', name: 'Theo Marsh', email: 'theo@example.com' })
  // Ana's address is gone, the desk's stays, and the successor's is added at the end.
  expect(saved).toMatchObject({ team_contacts: [{ emails: ['desk@example.com', 'theo@example.com'] }] })
})
