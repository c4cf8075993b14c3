/*
 * Plays removals through the rendered dialog against a fake bridge, from naming a successor to the
 * final call. The helper open keeps one mutable address that the tests change from outside, as the
 * service would, and the dialog notices at its next reload. It also records for each removal call
 * whether it went ahead without a handover. The tests cover waiting and being refused, removing
 * without a reader while offline, and handing over tasks before anyone is removed.
 */
import { render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, expect, test, vi } from 'vitest'

import { NeedSourcesContext, type Need, type Successor } from '#renderer/data/needs/removable.ts'
import { playKivo } from '#renderer/data/testBridge.ts'
import type { ServerLine } from '#shared/lines/lines.ts'
import type { MemberRemoval, PersonalAddress, TeamMember } from '#shared/team/team.ts'
import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'

import { REMOVE_TIMING } from './handover.ts'
import { RemoveModal } from './RemoveModal.tsx'

/**
 * A copy of the normal timing. The tests write into the shared object itself, so each one must be
 * followed by putting these values back, or the next would poll at its pace.
 */
const timing = { ...REMOVE_TIMING }
afterEach(() => {
  vi.unstubAllGlobals()
  Object.assign(REMOVE_TIMING, timing)
})

const member = (name: string, role: string, me = false): TeamMember => ({
  user_id: name.toLowerCase(),
  name,
  role,
  email: null,
  avatar_url: null,
  me,
})
const SAM = member('Sam Okafor', 'clinician')
const DANA = member('Dana Reyes', 'owner', true)
const SAMS_ALONE = {
  id: 'front',
  display_name: 'Front desk',
  telnyx_number: '+15125550100',
  members: [{ user_id: SAM.user_id }],
} as unknown as ServerLine
const press = async (name: string) => userEvent.click(await screen.findByRole('button', { name }))

/** Sam leaves, with one address that Dana is to take over; with `needs`, she has done so. */
function open(removal: (withoutHandover: boolean) => MemberRemoval, needs?: () => Promise<Need[]>) {
  const address: PersonalAddress = {
    sender_id: 's1',
    local_part: 'sam',
    domain: 'willow.example',
    successor_sub: needs ? DANA.user_id : null,
    handover_complete: !!needs,
    no_reader: false,
  }
  const removed: boolean[] = []
  playKivo({
    team: {
      // A copy each time, so changing address afterwards doesn't alter what the dialog has already
      // loaded.
      personalAddresses: async () => ({ state: 'ok', addresses: [{ ...address }] }),
      nameSuccessors: async (_userId, assignments) => {
        address.successor_sub = assignments[0]?.successor_sub ?? null
        return [{ ...address }]
      },
      // The flag is recorded before removal is asked, so a callback that reads removed.length
      // already counts the current call.
      removeMember: async (_userId, options) => {
        removed.push(options?.completeWithoutHandover === true)
        return removal(removed.at(-1) === true)
      },
    },
    lineControls: { all: async () => [SAMS_ALONE] },
  })
  const onDone = vi.fn<() => void>()
  render(
    <KivoThemeProvider>
      <NeedSourcesContext value={needs ? [async () => ({ colleague: needs })] : []}>
        <RemoveModal member={SAM} members={[SAM, DANA]} lines={[]} onClose={() => {}} onDone={onDone} />
      </NeedSourcesContext>
    </KivoThemeProvider>,
  )
  return { address, removed, onDone }
}

async function nameDana() {
  await userEvent.click(await screen.findByRole('combobox', { name: 'Who gets sam@willow.example' }))
  await userEvent.click(await screen.findByTitle('Dana Reyes'))
  await press('Continue')
}

test('the removal waits for the successor’s computer, and a refusal leads back to the waiting', async () => {
  Object.assign(REMOVE_TIMING, { pollMs: 20 })
  // The first removal call finds 1 and is refused, leaving 0; the second finds 0 and succeeds.
  let refusals = 1
  const { address, onDone } = open(() => (refusals-- > 0 ? { ok: false, code: 'HANDOVER_PENDING' } : { ok: true }))
  await nameDana()
  await screen.findByText('Handing over sam@ to Dana.')
  address.handover_complete = true
  await screen.findByText('sam@willow.example goes to Dana Reyes, with its past emails.')

  // The confirmation stays on screen, since polling has stopped there and the loaded copy still
  // says complete. Only the refusal makes the dialog reload, see false and go back to waiting.
  address.handover_complete = false
  await press('Remove Sam')
  await screen.findByText('Handing over sam@ to Dana.')
  expect(onDone).not.toHaveBeenCalled()
  address.handover_complete = true
  await screen.findByText(/^Nobody else answers Front desk/)
  await press('Remove Sam')
  await expect.poll(() => onDone).toHaveBeenCalledOnce()
})

test('without a computer to take over, the removal is offered anyway; offline it says so and stays open', async () => {
  // The address never completes here, so a poll after 60 ms moves the dialog on to the step that
  // offers removal without a handover.
  Object.assign(REMOVE_TIMING, { pollMs: 20, waitMs: 60 })
  // The callback runs only after open has returned, so removed is set by then. At the first call
  // its length is 1, which gives 'offline'; at the second it is 2, which succeeds.
  const { removed, onDone } = open(() => (removed.length < 2 ? { ok: false, code: 'offline' } : { ok: true }))
  await nameDana()
  await press('Remove now')
  expect((await screen.findByRole('alert')).textContent).toBe('Connect to the internet to remove someone')
  await press('Remove now')
  await expect.poll(() => onDone).toHaveBeenCalledOnce()
  expect(removed).toEqual([true, true])
})

test('nobody is removed before somebody else has taken over what only they did', async () => {
  // With needs given, the address already has a successor and is complete, so this test starts at
  // the confirmation. Dana is marked as me and is therefore the default heir.
  const handOver = vi
    .fn<(successor: Successor) => Promise<void>>()
    .mockRejectedValueOnce(new Error('Dana can’t get forms yet. Choose someone else.'))
  const canTake = vi.fn<() => Promise<void>>(async () => {}).mockRejectedValueOnce(new Error('Dana has no mobile.'))
  const crisis = { text: 'Callers in crisis are put through to Sam.', canTake, handOver: async () => {} }
  // A colleague deletes it while the dialog is open.
  const deleted = [{ text: '“Old” goes only to Sam.', handOver: () => Promise.reject(new Error('It was deleted.')) }]
  // The splice empties deleted, so “Old” is in the first answer only. The reload after a failed
  // handover then drops it, and its rejecting handOver can't stop the last attempt.
  const { removed, onDone } = open(
    () => ({ ok: true }),
    async () => [{ text: '“Contact us” goes only to Sam.', handOver }, crisis, ...deleted.splice(0)],
  )
  await screen.findByText('“Contact us” goes only to Sam.')
  await press('Remove Sam')
  await screen.findByText('Dana has no mobile.')
  // Every canTake is asked before the first handOver runs, so a refusal by the second task leaves
  // the first untouched.
  expect(handOver).not.toHaveBeenCalled()
  await press('Remove Sam')
  await screen.findByText('Dana can’t get forms yet. Choose someone else.')
  expect(removed).toEqual([])
  await expect.poll(() => screen.queryByText('“Old” goes only to Sam.')).toBeNull()
  await press('Remove Sam')
  await expect.poll(() => onDone).toHaveBeenCalledOnce()
  expect(handOver).toHaveBeenLastCalledWith({ user_id: DANA.user_id, name: 'Dana Reyes', email: null })
})
