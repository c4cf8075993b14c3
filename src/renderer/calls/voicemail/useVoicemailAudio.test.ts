/*
 * Checks what a phone call does to a voicemail: one that is still loading mustn't start, and one
 * that the call stopped doesn't count as heard. A fake bridge lets each test push call states into
 * the hook, and a plain object serves as the audio element, so nothing has to be played.
 */
import { act, renderHook, waitFor } from '@testing-library/react'
import type { RefObject } from 'react'
import { expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
import type { ActiveCall } from '#shared/calls/calls.ts'

import { useVoicemailAudio } from './useVoicemailAudio.ts'

const call = { id: 'c', status: 'ringing', answeredAt: null } as ActiveCall

function phone(voicemails: Parameters<typeof playKivo>[0]['voicemails'] = {}) {
  let ring = (_call: ActiveCall) => {}
  playKivo({
    voicemails,
    callManager: {
      getState: async () => null,
      onStateChange: (listener) => {
        ring = (next) => listener({} as never, next)
        return () => {}
      },
    },
  })
  // Reads `ring` only when called, since the hook subscribes, and so replaces it, after this
  // function has returned.
  return (next: ActiveCall) => act(() => ring(next))
}

test('a voicemail that was still being fetched when the phone rang doesn’t start', async () => {
  let fetched = () => {}
  // Settled by the test itself, which leaves time for the phone to ring between the press and the
  // audio's arrival.
  const audioData = new Promise<{ audio_b64: string }>((done) => (fetched = () => done({ audio_b64: 'AAAA' })))
  const ring = phone({ getDecryptedAudio: () => audioData as never })
  const { result } = renderHook(() => useVoicemailAudio('v', 12))
  const play = vi.fn<() => Promise<void>>(async () => {})
  ;(result.current.audioProps.ref as RefObject<unknown>).current = { paused: true, src: '', pause() {}, play }
  act(() => result.current.toggle())
  ring(call)
  await act(async () => fetched())
  await waitFor(() => expect(result.current.ready).toBe(true))
  expect(play).not.toHaveBeenCalled()
  // A press after loading is the person's own wish, so it plays although the phone still rings.
  act(() => result.current.toggle())
  expect(play).toHaveBeenCalledOnce()
})

test('a ringing phone stops a voicemail, which stays unheard until it has been played on', async () => {
  const ring = phone()
  const onHeard = vi.fn<() => void>()
  const { result } = renderHook(() => useVoicemailAudio('v', 12, onHeard))
  const { ref, onPause } = result.current.audioProps
  const audio = { paused: false, src: '', pause: () => void (audio.paused = true) }
  ;(ref as RefObject<unknown>).current = audio

  ring(call)
  await waitFor(() => expect(audio.paused).toBe(true))
  act(() => onPause?.({} as never))
  expect(onHeard).not.toHaveBeenCalled()

  audio.paused = false
  // Answering changes the call step even though the call's id stays the same, so the voicemail is
  // stopped a second time.
  ring({ ...call, status: 'active', answeredAt: 1 } as ActiveCall)
  expect(audio.paused).toBe(true)
  act(() => onPause?.({} as never))
  // The pause before this one used up the interruption mark, so this one counts as the person's
  // own.
  act(() => onPause?.({} as never))
  expect(onHeard).toHaveBeenCalledTimes(1)
})
