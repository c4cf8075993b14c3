/*
 * Checks first how `failureOf` sorts errors of many shapes into refused, notSent and unknown, and
 * which sentence each gets, then how `useAction` acts on those outcomes. The hook tests hold back
 * or fake the answers of the work, so that they can look at the state while a request is still
 * running. What matters throughout is that an unknown outcome is treated differently from a
 * refusal.
 */
import { act, renderHook, screen } from '@testing-library/react'
import { App } from 'antd'
import { expect, test, vi } from 'vitest'

import { resetPage } from '#renderer/data/kept/resets.ts'
import { FAILURE_COPY, failureOf } from '#renderer/data/reading/failure.ts'
import { apiErrorText } from '#shared/values/apiErrorText.ts'

import { useAction } from './useAction.ts'

/**
 * Electron puts this prefix before the message of an error thrown in a main process handler, so
 * the code or text has to be found behind it.
 */
const bridged = (text: string) => new Error(`Error invoking remote method 'x:y': Error: ${text}`)
const thrown = (status: number, error = {}) => bridged(apiErrorText('x', status, { error }))

// The code `constructor` is here because a plain lookup in `codes` would find the member that each
// object inherits, and not a sentence.
test.each([
  { error: thrown(409, { message: 'That name is taken.' }), kind: 'refused', text: 'That name is taken.' },
  { error: thrown(400), kind: 'refused', text: 'Couldn’t save.' },
  { error: { ok: false, code: 'GONE', message: 'No such row.' }, kind: 'refused', text: 'It was deleted.' },
  { error: { ok: false, code: 'constructor' }, kind: 'refused', text: 'Couldn’t save.' },
  { error: thrown(0, { code: 'NOT_SENT' }), kind: 'notSent', text: FAILURE_COPY.notSent },
  { error: { ok: false, code: 'SLOW', status: 429 }, kind: 'notSent', text: FAILURE_COPY.rateLimited },
  { error: bridged('VAULT_LOCKED'), kind: 'notSent', text: FAILURE_COPY.locked },
  { error: thrown(502, { message: 'Bad gateway.' }), kind: 'unknown', text: FAILURE_COPY.unknown },
  { error: thrown(200), kind: 'unknown', text: FAILURE_COPY.unknown },
  { error: { ok: false, code: 'UNKNOWN', message: null }, kind: 'unknown', text: FAILURE_COPY.unknown },
  { error: { error: { code: 'OFFLINE' } }, kind: 'notSent', text: 'Couldn’t save.' },
  { error: { ok: false, unknown: true }, kind: 'unknown', text: FAILURE_COPY.unknown },
  { error: { ok: false, problem: 'unknown', message: 'It may be saved.' }, kind: 'unknown', text: 'It may be saved.' },
])('failureOf: $kind, "$text"', ({ error, kind, text }) => {
  expect(failureOf(error, { failure: 'Couldn’t save.', codes: { GONE: 'It was deleted.' } })).toMatchObject({
    kind,
    text,
  })
})

/**
 * `answers[i]` resolves the i-th call of `work` that really began; a press that is ignored adds no
 * entry.
 */
function slowAction() {
  const answers: ((result: { ok: boolean; code?: string }) => void)[] = []
  const onDone = vi.fn<() => void>()
  const work = (_id: string) => new Promise<{ ok: boolean }>((resolve) => answers.push(resolve))
  const hook = renderHook(() => useAction(work, { onDone, keyOf: (id) => id }), { wrapper: App })
  return { ...hook, answers, onDone }
}

test('a second press is ignored per row, and a lost answer is not called a failure', async () => {
  const { result, answers, onDone } = slowAction()
  // The second 'a' finds its key in `running` and returns false before `work` is called, so
  // `answers[0]` belongs to 'a' and `answers[1]` to 'b'.
  act(() => ['a', 'a', 'b'].forEach((id) => result.current.run(id)))
  expect(answers).toHaveLength(2)
  await act(async () => answers[0]?.({ ok: true }))
  expect([result.current.isBusy('a'), result.current.isBusy('b')]).toEqual([false, true])
  await act(async () => answers[1]?.({ ok: false, code: 'UNKNOWN' }))
  await screen.findByText(FAILURE_COPY.unknown)
  // `onDone` has run once, for 'a'; the lost answer for 'b' frees its key but goes to the warning
  // toast.
  expect([onDone.mock.calls, result.current.busy]).toEqual([[[{ ok: true }, 'a']], false])
})

test('after a lost answer the page reads again, also where a dialog shows the error itself', async () => {
  const check = vi.fn<() => void>()
  const lose = async () => ({ ok: false, code: 'UNKNOWN' })
  // With `inline`, `report` still calls `check` for an unknown outcome, and returns only then,
  // before the toast.
  const { result } = renderHook(() => useAction(lose, { inline: true, check }), { wrapper: App })
  await act(() => result.current.attempt())
  expect([result.current.failure?.kind, check.mock.calls.length]).toEqual(['unknown', 1])
})

test('an answer that arrives after sign-out is dropped', async () => {
  const { result, answers, onDone } = slowAction()
  act(() => result.current.run('a'))
  // `attempt` took its `sameSession` check when it was pressed, so a reset before the answer makes
  // it return without calling `onDone`.
  resetPage()
  await act(async () => answers[0]?.({ ok: true }))
  expect(onDone).not.toHaveBeenCalled()
})
