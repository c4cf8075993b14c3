/*
 * Exercises `useSaver` and `usePatched` through rendered hooks and small components, against fake
 * services that answer late, refuse, or store a value and lose the answer. The tests follow edits
 * through overlapping requests, version conflicts, unmounting, sign-out and a practice switch. An
 * unsent edit outlives its component under its `key` until it is saved or `resetPage` drops it, so
 * tests that share a key also share that state.
 */
import { act, render, renderHook, screen, waitFor } from '@testing-library/react'
import { App } from 'antd'
import { expect, test, vi } from 'vitest'

import { replaceSession, resetPage } from '#renderer/data/kept/resets.ts'
import { beforeSending } from '#renderer/data/reading/failure.ts'
import { useLoad, type Load } from '#renderer/data/reading/useLoad.ts'
import { beforeLeaving } from '#ui/beforeLeaving.ts'
import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'

import { usePatched } from './usePatched.ts'
import { countUnsaved, useSaver } from './useSaver.ts'

/**
 * Each call of `send` stays open until `answer` is called with its index, counted from 0 in the
 * order of the calls. The async `act` lets the state updates that follow an answer finish before
 * the test goes on.
 */
function slowService<Result>() {
  const answers: ((result: Result) => void)[] = []
  const send = vi.fn<(...args: unknown[]) => Promise<Result>>(() => new Promise((resolve) => answers.push(resolve)))
  return { send, answer: (index: number, result: Result) => act(async () => answers[index]?.(result)) }
}

test('saves go one at a time with the newest edit and version, and signing out waits for the last', async () => {
  const { send, answer } = slowService<object>()
  const { result } = renderHook(() => useSaver({ name: null, key: 'name', saved: 'A', version: 1, save: send }))
  // An edit equal to what the service holds has the same hash as `known`, so it counts as saved
  // without a request.
  act(() => result.current.change('A'))
  await act(result.current.flush)
  expect(send).not.toHaveBeenCalled()

  act(() => result.current.change('B'))
  act(() => void result.current.flush())
  // Both edits arrive while B is in flight and only replace `unsent`, so C is overwritten by D and
  // never sent.
  act(() => result.current.change('C'))
  act(() => result.current.change('D'))
  const left = vi.fn<() => void>()
  void beforeLeaving().then(left)
  await answer(0, { version: 2 })
  expect([result.current.value, result.current.status, left.mock.calls]).toEqual(['D', 'saving', []])
  await answer(1, { version: 3 })
  expect(result.current.status).toBe('saved')
  await waitFor(() => expect(left).toHaveBeenCalledOnce())
  // D goes out with version 2, taken from the first answer, and with B as its `before`. The
  // `saved` option is still 'A' here, but `change` goes back to it only when nothing is unsent.
  expect(send.mock.calls).toEqual([
    ['B', 1, 'A'],
    ['D', 2, 'B'],
  ])
})

test('after a lost answer the own version is taken over, and a colleague’s is not', async () => {
  const stored = { value: 'A', version: 1 }
  let loseAnswer = false
  const save = async (value: string, version: number | undefined) => {
    // The version is compared before anything is stored, so a repeat of a save that did get
    // through is refused as a conflict.
    if (version !== stored.version) return { ok: false, code: 'CHANGED' }
    Object.assign(stored, { value, version: version + 1 })
    return loseAnswer ? { ok: false, code: 'UNKNOWN' } : { version: stored.version }
  }
  const conflict = { code: 'CHANGED', read: async () => ({ ...stored }) }
  const { result } = renderHook(() => useSaver({ name: null, key: 'words', saved: 'A', version: 1, save, conflict }))
  const type = async (value: string) => {
    act(() => result.current.change(value))
    await act(result.current.flush)
    return [result.current.status, result.current.failure?.code, stored.value]
  }
  loseAnswer = true
  // B is stored as version 2 and its answer lost. The repeat with version 1 conflicts, the read
  // finds B among the unanswered values, and a third try with version 2 stores version 3, whose
  // answer is lost too.
  expect(await type('B')).toEqual(['failed', 'UNKNOWN', 'B'])
  loseAnswer = false
  // The saver still has version 2 while the service is at 3. The stored value is its own B, so it
  // takes over version 3 and sends C again.
  expect(await type('C')).toEqual(['saved', undefined, 'C'])
  Object.assign(stored, { value: 'hers', version: 9 })
  // The success of C emptied the unanswered values, so this conflict can't be taken for the
  // saver's own and her value stays.
  expect(await type('D')).toEqual(['failed', 'CHANGED', 'hers'])
})

test('once saved, the words never change back while the page learns of it', async () => {
  const shown: string[] = []
  // `shown` gets the value of each render, so even a single draw with the old words would be
  // caught.
  function Words({ from, saved }: { from: Load<string>; saved: string }) {
    const { value, change, flush } = useSaver({
      name: null,
      key: 'message',
      saved,
      // Saving only sets the loaded copy, so the new `saved` reaches this component through a
      // render of the page, which may come later than the saver's own change of state.
      save: async (next: string) => from.set(next),
    })
    shown.push(value)
    // `change` has to come first, since `flush` sends only an edit that is already there.
    return <button onClick={() => void [change('B'), flush()]}>{value}</button>
  }
  function Page() {
    const from = useLoad({ key: ['message'], load: async () => 'A' })
    return from.data && <Words from={from} saved={from.data} />
  }
  render(<Page />)
  const button = await screen.findByRole('button', { name: 'A' })
  button.click()
  await waitFor(() => expect(shown).toContain('B'))
  // Without `act`, which would draw everything at once.
  await new Promise((resolve) => setTimeout(resolve, 50))
  expect(shown.slice(shown.indexOf('B'))).not.toContain('A')
})

test('an edit with a problem stays, unsent, until the problem is gone', async () => {
  const save = vi.fn<(value: string) => Promise<object>>(async () => ({}))
  const problem = (value: string) => (value === '' ? 'Write something.' : null)
  const { result } = renderHook(() => useSaver({ name: null, key: 'title', saved: 'A', save, problem }))
  const type = async (value: string) => {
    act(() => result.current.change(value))
    return act(result.current.flush)
  }
  // A blocked flush resolves false and leaves the empty text as the shown value, in place of going
  // back to 'A'.
  expect([await type(''), result.current.status, result.current.value]).toEqual([false, 'blocked', ''])
  expect([await type('B'), save.mock.calls.length]).toEqual([true, 1])
})

test('an edit that failed on leaving comes back for the same person only', async () => {
  const save = vi.fn<() => Promise<unknown>>().mockResolvedValue({ ok: false, code: 'NOT_SENT' })
  const open = () => renderHook(() => useSaver({ name: null, key: 'name', saved: 'A', save }))
  const first = open()
  // Nothing here calls `flush`, so the save expected below has to come from leaving.
  await act(async () => first.result.current.change('B'))
  first.unmount()
  await beforeLeaving()
  expect(save).toHaveBeenCalled()

  const second = open()
  // The new hook is given `saved: 'A'` as before, yet shows B, because the failed edit was kept
  // under the key 'name'.
  await waitFor(() => expect(second.result.current).toMatchObject({ value: 'B', status: 'failed' }))
  second.unmount()
  // The edit is counted although no component that uses it is mounted any more.
  expect(countUnsaved()).toBe(1)
  resetPage()
  expect(countUnsaved()).toBe(0)
  expect(open().result.current.value).toBe('A')
})

test('a save that fails after its page was left is told by name', async () => {
  const save = async () => ({ ok: false, code: 'FULL' })
  let change = (_hours: string) => {}
  function Hours() {
    change = useSaver({ name: 'Open hours', key: 'left', saved: '', save, failure: 'Couldn’t save.' }).change
    return null
  }
  // The provider stays mounted when `Hours` goes, so there is still a place where the failure can
  // be shown.
  const page = (isOpen: boolean) => <KivoThemeProvider>{isOpen && <Hours />}</KivoThemeProvider>
  const { rerender } = render(page(true))
  act(() => change('9 to 5'))
  rerender(page(false))
  expect(await screen.findByText('Open hours: Couldn’t save.')).toBeTruthy()
})

test('patches show at once, go out in order, and a refusal takes back only its own', async () => {
  const { send, answer } = slowService<{ ok: false } | undefined>()
  const load = async () => ({ chat: false, voice: false })
  const { result } = renderHook(() => usePatched(useLoad({ key: ['settings'], load }), send), { wrapper: App })
  await waitFor(() => expect(result.current.value).toBeDefined())
  // Both patches are called from the same render. The second waits in the queue for the first to
  // be answered, so `send` has run once although both changes show.
  await act(async () => void [result.current.patch({ chat: true }), result.current.patch({ voice: true })])
  expect([result.current.value, send.mock.calls.length]).toEqual([{ chat: true, voice: true }, 1])
  await answer(0, { ok: false })
  // Dropping the first entry rebuilds the value from the loaded record and the patches still
  // pending, which leaves `voice` on.
  expect(result.current.value).toEqual({ chat: false, voice: true })
  await answer(1, undefined)
  expect(result.current).toMatchObject({ value: { chat: false, voice: true }, saving: false })
})

test('a save that still waits for its read when the practice is switched writes nothing into the next one', async () => {
  const reads = slowService<string>()
  const write = vi.fn<(value: string) => Promise<object>>(async () => ({}))
  // The write comes after a read, and the session can change between the two; `beforeSending` is
  // what stops the write then.
  const save = async (value: string) => write((await beforeSending(reads.send())) + value)
  const { result } = renderHook(() => useSaver({ name: null, key: 'hours', saved: '', save }))
  const type = (value: string) => {
    act(() => result.current.change(value))
    act(() => void result.current.flush())
  }
  const switching = slowService<void>()
  const switched = () => replaceSession(switching.send).then(() => resetPage())

  type('a')
  // A switch that is refused leaves the session as it was, so the read that was under way may
  // still be followed by its write.
  const refused = replaceSession(() => Promise.reject(new Error('refused')))
  await expect(refused).rejects.toThrow('refused')
  await reads.answer(0, 'still here: ')
  expect(write.mock.calls).toEqual([['still here: a']])

  type('b')
  void switched()
  // This edit is made while the switch is still open, and it must not even start a read.
  type('c')
  await reads.answer(1, 'too late: ')
  await switching.answer(0)
  // The one write is that of 'a', and the two reads are those of 'a' and 'b'.
  expect([write.mock.calls.length, reads.send.mock.calls.length]).toEqual([1, 2])
})
