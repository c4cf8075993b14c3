/*
 * Two timing tests, run on fake timers against a played bridge. The first checks which line ids
 * reach startForLines, and in what order, as the stored, published and refreshed lists arrive at
 * different moments. The second checks that a call which stops ringing early never gets as far as
 * opening audio.
 */
import { act, cleanup, render } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'

import { CallControls } from '#renderer/calls/client/CallControls.tsx'
import { telnyxBridge } from '#renderer/calls/client/telnyxBridge.ts'
import { playKivo } from '#renderer/data/testBridge.ts'
import { DEFAULT_PREFS } from '#shared/account/computerPrefs.ts'
import type { LineRecord } from '#shared/lines/lines.ts'
import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'

import { ringLines } from './ringLines.ts'
import { RingService } from './RingService.tsx'

afterEach(() => {
  cleanup()
  vi.useRealTimers()
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

const after = <Value,>(ms: number, value: Value) => new Promise<Value>((done) => setTimeout(done, ms, value))
const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms))

test('stored lines ring while the service is slow, the shell’s lines win, and an unlock logs them in again', async () => {
  vi.useFakeTimers()
  const start = vi.spyOn(telnyxBridge, 'startForLines').mockResolvedValue()
  const linesWith = (id: string) =>
    [
      { id, mine: true },
      { id: 'colleague’s', mine: false },
    ] as LineRecord[]
  const kivo = playKivo({
    lines: { list: async () => linesWith('stored'), refresh: () => after(9000, linesWith('late')) },
  })
  render(<RingService />)
  await pass(2000)
  ringLines.publish(['shell'])
  await pass(9000)
  kivo.push('session', 'onUnlocked')
  ringLines.publish(null)
  await pass(9000)
  // The stored list rings at 2 s, and the published one replaces it at once. The first refresh
  // ends at 9 s, but a newer run has begun, so its lines are dropped. The unlock rings the
  // published line again. Publishing null starts a fresh run: stored after 2 s, late after 9 s.
  // The colleague's line never appears.
  expect(start.mock.calls.flat(2)).toEqual(['stored', 'shell', 'shell', 'stored', 'late'])
})

test('a ring that ends while the ringtone is still being prepared stays silent', async () => {
  vi.useFakeTimers()
  const get = vi.fn<() => Promise<typeof DEFAULT_PREFS>>(() => after(100, DEFAULT_PREFS))
  const kivo = playKivo({ computerPrefs: { get } })
  const AudioContext = vi.fn<() => void>()
  vi.stubGlobal('AudioContext', AudioContext)
  render(<CallControls />, { wrapper: KivoThemeProvider })
  for (const call of ['outbound ringing', 'inbound ringing', 'inbound ringing', 'inbound connecting']) {
    const [direction, status] = call.split(' ')
    act(() => kivo.push('callManager', 'onStateChange', {}, { direction, status }))
  }
  // The preferences take 100 ms to arrive, and by then the call is already connecting. Three
  // ringing pushes lead to a single read of them.
  await pass(1000)
  expect(get).toHaveBeenCalledOnce()
  expect(AudioContext).not.toHaveBeenCalled()
})
