import { act, renderHook, waitFor } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'

import { resetPage } from '#renderer/data/kept/resets.ts'
import { playKivo } from '#renderer/data/testBridge.ts'
import { crisisSummary, type CrisisConfig } from '#shared/calls/crisis.ts'
import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'

import { useCrisis } from './useCrisis.ts'
import { useCrisisDraft } from './useCrisisDraft.ts'

afterEach(() => {
  resetPage()
  vi.unstubAllGlobals()
})

const ANA = { name: 'Ana', number: '', user_id: 'ana' }
const BEN = { name: 'Ben', number: '+4512345678' }
const NONE: CrisisConfig = { mode: '988_only', oncall: [], ring_secs: 25 }
const ONE: CrisisConfig = { mode: 'oncall_then_988', oncall: [ANA], ring_secs: 25 }

/** The service, and what was sent to it. `answer` decides about each save. */
function serviceWith(stored: CrisisConfig, answer = async () => {}) {
  // One object shared with the handlers below, so a test that sets `stored` or `isDown` changes
  // the next answer.
  const service = { stored, sent: [] as CrisisConfig[], isDown: false }
  playKivo({
    lines: {
      async getCrisis() {
        if (service.isDown) throw new Error('UNKNOWN')
        return { config: service.stored, lifeline_stand_in: false }
      },
      async updateCrisis(_line, config) {
        // Noted before `answer` runs, so refused saves count too and `answer` can tell from `sent`
        // which save it is deciding. If it throws, the record below stays as it was.
        service.sent.push(config)
        await answer()
        return (service.stored = config)
      },
    },
  })
  return service
}

/**
 * Waits for the record because `change` does nothing before it is known. The `result` holder is
 * returned, not its `current`, which is replaced on each render.
 */
async function opened<Crisis extends { stored: CrisisConfig | null }>(use: () => Crisis) {
  const { result } = renderHook(use, { wrapper: KivoThemeProvider })
  await waitFor(() => expect(result.current.stored).not.toBeNull())
  return result
}

test('on-call people first, with nobody listed, stays on the page until somebody is added', async () => {
  const service = serviceWith(NONE)
  const crisis = await opened(() => useCrisis('front'))
  const choose = () => act(() => crisis.current.change({ mode: 'oncall_then_988' }))
  choose()
  act(() => crisis.current.change({ ring_secs: 45 }))
  expect(crisis.current.shown).toMatchObject({ mode: 'oncall_then_988', ring_secs: 45 })
  // Drops the whole open choice, with the 45 seconds chosen alongside it. That is why the save
  // further down is `ONE`, with 25.
  act(() => crisis.current.leave())
  expect(crisis.current.shown).toEqual(NONE)
  expect(service.sent).toEqual([])

  choose()
  await act(async () => crisis.current.change({ oncall: [ANA] }))
  await waitFor(() => expect(service.sent).toEqual([ONE]))

  // Whoever was taken off must not go on being called, and the choice waits for the next one.
  await act(async () => crisis.current.change({ oncall: [] }))
  await waitFor(() => expect(crisis.current.stored).toEqual(NONE))
  expect(crisis.current.shown?.mode).toBe('oncall_then_988')
  // A colleague lists Ben meanwhile. The open choice applies only while the stored list is empty,
  // so after the reload the record shows and no third save goes out.
  service.stored = { ...ONE, oncall: [BEN] }
  await act(() => crisis.current.load.reload())
  expect(crisis.current.shown).toEqual(service.stored)
  expect(service.sent).toEqual([ONE, NONE])
})

test('what callers get is said from what is stored, and is unknown after a lost answer and a failed read', async () => {
  let answer = (): void => {}
  const service = serviceWith(
    ONE,
    () => new Promise((_resolve, reject) => (answer = () => reject(new Error('UNKNOWN')))),
  )
  const crisis = await opened(() => useCrisis('front'))
  const told = () => crisisSummary(crisis.current.stored)
  act(() => crisis.current.change({ oncall: [] }))
  await waitFor(() => expect(service.sent).toHaveLength(1))
  expect(told()).toBe('Call Ana first, then 988')
  // Only now, since `saveCrisis` reads the record before it sends: had the service been down
  // earlier, nothing would have been sent.
  service.isDown = true
  await act(async () => answer())
  await waitFor(() => expect(told()).toBe('—'))
  expect([crisis.current.shown, crisis.current.error]).toEqual([undefined, 'That may have been saved.'])
})

test('a refused change is told although the next one was stored', async () => {
  const both = { ...ONE, oncall: [ANA, BEN] }
  // Refuses only the first save, the removal of Ben; the one with 45 seconds goes through.
  const service = serviceWith(both, async () => {
    if (service.sent.length === 1) throw new Error('NOT_SENT')
  })
  const crisis = await opened(() => useCrisis('front'))
  act(() => crisis.current.change({ oncall: [ANA] }))
  act(() => crisis.current.change({ ring_secs: 45 }))
  // `finish` covers both saves, because a change made during a save joins its result to the
  // earlier one. One false makes the whole false.
  await act(async () => expect(await crisis.current.finish()).toBe(false))
  expect(service.stored).toEqual({ ...both, ring_secs: 45 })
  expect(crisis.current).toMatchObject({ saved: false, error: expect.stringContaining('Nothing was sent') })
})

test('a draft is sent once it has no errors, and outlives a refusal', async () => {
  let meanwhile = () => {}
  let refusal: Error | null = new Error('kivo_api_error|crisis_update_failed|403|FORBIDDEN|')
  const service = serviceWith({ ...ONE, oncall: [ANA, BEN] }, async () => {
    if (refusal) throw refusal
    meanwhile()
  })
  const crisis = await opened(() => useCrisisDraft({ id: 'front', telnyx_number: '+15035550110' }))
  const save = () => act(async () => void (await crisis.current.save()))
  // Nothing was edited, so this sends nothing, as the empty `sent` below confirms.
  await save()
  const contacts = crisis.current.draft?.oncall ?? []
  const cy = (number: string) => [...contacts, { name: 'Cy', number, row: 2 }]
  act(() => crisis.current.change({ oncall: cy('+1 503 555 014') }))
  await save()
  expect([service.sent, crisis.current.errors.contacts[2]?.number]).toEqual([[], expect.stringContaining('full phone')])

  act(() => crisis.current.change({ oncall: cy('503 555 0142') }))
  await save()
  expect(crisis.current).toMatchObject({
    unsaved: true,
    error: 'Only practice owners and admins can change crisis settings.',
  })
  // Corrected while it was being saved, the number must not be on call twice.
  refusal = null
  // Runs inside `updateCrisis`, while 0142 is on its way. That number gets stored, the draft keeps
  // 0143, and the next save has to replace one with the other.
  meanwhile = () => crisis.current.change({ oncall: cy('503 555 0143') })
  await save()
  expect(service.stored.oncall).toEqual([ANA, BEN, { name: 'Cy', number: '+15035550142' }])
  meanwhile = () => {}
  await save()
  expect(service.stored.oncall).toEqual([ANA, BEN, { name: 'Cy', number: '+15035550143' }])
  expect(crisis.current).toMatchObject({ unsaved: false, saved: true, error: null })

  // Nor after a save whose answers were lost.
  meanwhile = () => {
    // Stores what was just sent and then fails, as when only the answer is lost.
    service.stored = service.sent.at(-1) ?? ONE
    throw new Error('UNKNOWN')
  }
  act(() => crisis.current.change({ oncall: cy('503 555 0144') }))
  await save()
  await waitFor(() => expect(crisis.current.unsaved).toBe(false))
  meanwhile = () => {}
  // The draft matched the record again, so this edit starts from the one with 0144, and the save
  // replaces that number.
  act(() => crisis.current.change({ oncall: cy('503 555 0145') }))
  await save()
  expect(service.stored.oncall).toEqual([ANA, BEN, { name: 'Cy', number: '+15035550145' }])
})
