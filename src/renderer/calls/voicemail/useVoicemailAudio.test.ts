import { act, renderHook, waitFor } from '@testing-library/react'
import type { RefObject } from 'react'
import { expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
import type { ActiveCall } from '#shared/calls.ts'

import { useVoicemailAudio } from './useVoicemailAudio.ts'

test('a ringing phone stops a voicemail, which stays unheard until it has been played on', async () => {
  let ring = (_call: ActiveCall) => {}
  playKivo({
    callManager: {
      getState: async () => null,
      onStateChange: (listener) => {
        ring = (call) => listener({} as never, call)
        return () => {}
      },
    },
  })
  const onHeard = vi.fn<() => void>()
  const { result } = renderHook(() => useVoicemailAudio('v', 12, onHeard))
  const { ref, onPause } = result.current.audioProps
  const audio = { paused: false, src: '', pause: () => void (audio.paused = true) }
  ;(ref as RefObject<unknown>).current = audio

  const call = { id: 'c', status: 'ringing', answeredAt: null } as ActiveCall
  act(() => ring(call))
  await waitFor(() => expect(audio.paused).toBe(true))
  act(() => onPause?.({} as never))
  expect(onHeard).not.toHaveBeenCalled()

  audio.paused = false
  act(() => ring({ ...call, status: 'active', answeredAt: 1 } as ActiveCall))
  expect(audio.paused).toBe(true)
  act(() => onPause?.({} as never))
  act(() => onPause?.({} as never))
  expect(onHeard).toHaveBeenCalledTimes(1)
})
