/*
 * Mounts the read hook on a played bridge and checks when data is read, what is kept and what the
 * screen then says. Reads are counted through the `load` functions, and events enter through
 * `kivo.push` or a window event, travel through the live refresh to the shared query cache, and
 * come back as a new result. That cache belongs to the module, not to a component, so two hooks
 * with one key meet in it. Timers are real, so an event needs a pause or a wait before its effect
 * can be checked.
 */
import { onlineManager } from '@tanstack/react-query'
import { act, render, renderHook, screen, waitFor } from '@testing-library/react'
import { userEvent } from '@testing-library/user-event'
import { afterEach, expect, test, vi } from 'vitest'

import { createStore } from '#renderer/data/kept/createStore.ts'
import { resetPage } from '#renderer/data/kept/resets.ts'
import { draftKey, loadDraft, saveDraft } from '#renderer/data/saving/drafts.ts'
import { playKivo } from '#renderer/data/testBridge.ts'

import { Loaded } from './Loaded.tsx'
import { useLoad } from './useLoad.ts'

afterEach(() => {
  vi.unstubAllGlobals()
  // The online state is shared by the whole library, so the offline test would otherwise leave
  // later tests offline.
  onlineManager.setOnline(true)
})

function slowReads() {
  const answers: ((value: string) => void)[] = []
  // Each read hangs until the test calls its resolver, so `answers.length` counts the reads begun
  // and `answers[1]` ends the second.
  const load = () => new Promise<string>((resolve) => answers.push(resolve))
  const useTexts = () => useLoad({ key: ['messages', 'list'], load, live: { signals: ['sms'] } })
  return { answers, useTexts }
}

const pause = () => act(() => new Promise<void>((resolve) => setTimeout(resolve, 10)))

test('a burst of events costs one reload and one more, however many components listen', async () => {
  const kivo = playKivo({})
  const { answers, useTexts } = slowReads()
  const { result } = renderHook(() => [useTexts(), useTexts()])
  answers[0]?.('first')
  // This read names only `sms`, so the event must not add a second read.
  kivo.push('signal', 'onEnvelope', { type: 'calls' })
  await pause()
  expect(answers).toHaveLength(1)

  // Both hooks hear all 51 events, which makes 102 requests to reload. They share one running read
  // and one queued behind it, so with the first read the total is 3.
  for (let count = 0; count < 51; count++) kivo.push('signal', 'onEnvelope', { type: 'sms' })
  await pause()
  expect(answers).toHaveLength(2)
  answers[1]?.('second')
  await pause()
  answers[2]?.('third')
  await pause()
  expect([answers.length, ...result.current.map(({ data }) => data)]).toEqual([3, 'third', 'third'])
})

test('a read starts while the page is still being drawn, and counts as its first', async () => {
  playKivo({})
  const load = vi.fn<() => Promise<string>>(async () => 'Maya')
  const readsWhileDrawing: number[] = []
  // Drawn after the hook has run in its parent, so it sees 1 only if the read began during
  // drawing; a read begun in an effect would give 0.
  const Rest = () => void readsWhileDrawing.push(load.mock.calls.length)
  function Page() {
    const { data } = useLoad({ key: ['contacts', 'first'], load })
    return (
      <>
        {data}
        <Rest />
      </>
    )
  }
  render(<Page />)
  await screen.findByText('Maya')
  expect(readsWhileDrawing[0]).toBe(1)
  expect(load).toHaveBeenCalledTimes(1)
})

test('live data is read again when the connection is back, also if no signal names it', async () => {
  const kivo = playKivo({})
  const load = vi.fn<() => Promise<string>>(async () => 'paid')
  // With focus and polling off, only the signal can cause the second read.
  renderHook(() => useLoad({ key: ['payments', 'list'], load, live: { focus: false, pollMs: false } }))
  await pause()
  kivo.push('signal', 'onEnvelope', { type: 'opened' })
  await pause()
  expect(load).toHaveBeenCalledTimes(2)
})

test('a new message leaves the others as they were, also where it takes the place of the oldest', async () => {
  const kivo = playKivo({})
  let first = 1
  // Builds new objects at each read, so an old identity can only come from matching by id.
  const load = async () => [first, first + 1, first + 2].map((id) => ({ id: `m${id}`, files: [{ name: `${id}.pdf` }] }))
  const { result } = renderHook(() => useLoad({ key: ['messages', 'newest'], load, live: { signals: ['sms'] } }))
  await pause()
  const before = result.current.data
  first = 2
  kivo.push('signal', 'onEnvelope', { type: 'sms' })
  await pause()
  const after = result.current.data
  expect(after?.map(({ id }) => id)).toEqual(['m2', 'm3', 'm4'])
  // Compares with `===`, since equal copies would pass a deep comparison. By position, m2 would be
  // held against m1 and lose its identity.
  expect([after?.[0], after?.[1]]).toSatisfy(([two, three]) => two === before?.[1] && three === before?.[2])
})

test('what no key opens is neither empty nor a failed connection', async () => {
  playKivo({})
  const load = () => Promise.reject(new Error('VAULT_LOCKED'))
  const Texts = () => (
    <Loaded from={useLoad({ key: ['messages', 'shut'], load })} what="texts">
      {() => 'No texts yet'}
    </Loaded>
  )
  render(<Texts />)
  // `textContent` joins neighbouring elements without a space, hence "yetThis".
  expect((await screen.findByRole('alert')).textContent).toContain(
    'Kivo can’t open texts here yetThis computer has no open keys.',
  )
})

test('a read that started before a write does not undo it', async () => {
  playKivo({})
  const { answers, useTexts } = slowReads()
  const { result } = renderHook(useTexts)
  // The first read is still running here, so the write cancels it and starts a second. That one is
  // never answered, which leaves "written" in place.
  act(() => result.current.set('written'))
  answers[0]?.('before the write')
  await pause()
  expect([result.current.data, answers.length]).toEqual(['written', 2])
})

test('the next person gets no cached answer, late write, store value or draft of the last one', async () => {
  playKivo({})
  const { answers, useTexts } = slowReads()
  const store = createStore('nobody')
  const first = renderHook(useTexts)
  answers[0]?.('Ana’s texts')
  // The answer must be in the cache before the reset, or its absence afterwards would prove
  // nothing.
  await waitFor(() => expect(first.result.current.data).toBeDefined())
  store.set('Ana')
  saveDraft(draftKey('sms', '1'), 'Hello')
  first.unmount()

  resetPage()
  // This setter was made before the reset, so its session check fails and the value is dropped.
  first.result.current.set('a late result')
  const next = renderHook(useTexts)
  expect([next.result.current.data, store.get(), loadDraft(draftKey('sms', '1'))]).toEqual([undefined, 'nobody', ''])
})

test('offline, a failed read offers a retry, and a later failure keeps the last good data', async () => {
  playKivo({})
  onlineManager.setOnline(false)
  // Rejects by default; the single success queued below is used up by the retry, so the reload on
  // focus fails again.
  const load = vi.fn<() => Promise<string>>().mockRejectedValue(new Error('down'))
  function Calls() {
    const calls = useLoad({ key: ['calls', 'list'], load, live: {} })
    return (
      <Loaded from={calls} what="calls">
        {(text) => <p>{text}</p>}
      </Loaded>
    )
  }
  render(<Calls />)
  await screen.findByText('Couldn’t load calls')
  load.mockResolvedValueOnce('Two calls')
  await userEvent.click(screen.getByRole('button', { name: 'Try again' }))
  await screen.findByText('Two calls')

  window.dispatchEvent(new Event('focus'))
  await screen.findByText(/may be out of date/)
  expect(screen.queryByText('Two calls')).not.toBeNull()
})

test('every list of calls or texts says by itself what the lines’ feeds haven’t brought', async () => {
  const state = { isBehind: false, isCutOff: false, readsHistory: true }
  const kivo = playKivo({ lineSync: { state: async () => ({ ...state }), syncAll: async () => true } })
  function Calls() {
    // Naming `calls` among the signals is what ties this read to the feeds by default.
    const calls = useLoad({ key: ['calls', 'few'], load: async () => ['Maya'], live: { signals: ['calls'] } })
    return (
      <Loaded from={calls} what="calls">
        {(names) => names}
      </Loaded>
    )
  }
  render(<Calls />)
  await screen.findByText(/still bringing older calls/)
  Object.assign(state, { isBehind: true })
  // `feeds` isn't a signal of this read, so the notice changes without the list being read again.
  kivo.push('signal', 'onEnvelope', { type: 'feeds' })
  await screen.findByText(/Couldn’t refresh calls/)
  Object.assign(state, { isBehind: false, readsHistory: false })
  kivo.push('signal', 'onEnvelope', { type: 'feeds' })
  // The data is just "Maya", so no match for "calls" means that both notices are gone.
  await waitFor(() => expect(screen.queryByText(/calls/)).toBeNull())
  expect(screen.getByText('Maya')).toBeDefined()
})
