/*
 * Takes an expired code through a failed reload and a later recovery, under fake timers that move
 * Date.now as well as the polling. The bridge stub changes its answer between steps, and each step
 * runs inside act so that promises and renders settle before the next one.
 */
import { act, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
import type { PendingLinkRequest } from '#shared/account/deviceLinks.ts'
import type { KivoBridge } from '#shared/ipcChannels/index.ts'
import type { PracticeTodo } from '#shared/practice/practiceTodos.ts'
import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'

import { ApproveInline } from './ApproveInline.tsx'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('a new code is asked for until it comes', async () => {
  const request = (code: string, lastsMs: number) =>
    ({
      request_id: 'r',
      verification_code: code,
      code_expires_at: new Date(Date.now() + lastsMs).toISOString(),
    }) as PendingLinkRequest
  const listPending = vi.fn<KivoBridge['deviceLinks']['listPending']>(async () => [request('111111', 2000)])
  playKivo({ deviceLinks: { listPending } })
  const todo = { id: 't', kind: 'link_request', title: 'New computer', detail: '', data: { request_id: 'r' } }
  render(
    <KivoThemeProvider>
      <ApproveInline todo={todo as unknown as PracticeTodo} onCancel={() => {}} onAnswered={() => {}} />
    </KivoThemeProvider>,
  )
  const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms))
  // Moves no time, but lets the first load resolve, so that the 2000 ms code is in place before
  // the bridge starts to fail.
  await pass(0)
  listPending.mockRejectedValue(new Error('offline'))
  await pass(3000)
  // getByText throws when nothing matches, so this line is itself a check.
  screen.getByText('Getting a new code…')
  listPending.mockImplementation(async () => [request('222222', 60_000)])
  // The reload at expiry has already failed and isn't repeated while the code stays expired. Only
  // the 3000 ms poll can fetch 222222 within these 5000 ms.
  await pass(5000)
  expect(screen.getByRole<HTMLButtonElement>('button', { name: 'Approve' }).disabled).toBe(false)
})
