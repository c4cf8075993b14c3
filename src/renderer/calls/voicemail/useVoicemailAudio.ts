import { useEffect, useRef, useState, type ComponentProps } from 'react'

import { useActiveCall } from '#renderer/calls/client/useActiveCall.ts'
import { isRunning, type ActiveCall } from '#shared/calls/calls.ts'
import { useStableCallback } from '#ui/useStableCallback.ts'

const NOT_AVAILABLE = 'Audio not available'

/** Changes when the phone rings, and again when the call is answered. */
const callStep = (call: ActiveCall | null): string =>
  call && isRunning(call) ? `${call.id} ${call.answeredAt !== null}` : ''

/** Plays one voicemail through an audio element. The audio is fetched at the first press and kept in memory only. */
export function useVoicemailAudio(voicemailId: string, durationHint: number | null | undefined, onHeard?: () => void) {
  const element = useRef<HTMLAudioElement>(null)
  const heard = useRef(false)
  const interrupted = useRef(false)
  const [status, setStatus] = useState<'idle' | 'loading' | 'ready'>('idle')
  const [error, setError] = useState<string | null>(null)
  const [playing, setPlaying] = useState(false)
  const [position, setPosition] = useState(0)
  const [duration, setDuration] = useState(durationHint ?? 0)

  const noteHeard = useStableCallback(() => {
    if (!heard.current) onHeard?.()
    heard.current = true
  })

  useEffect(() => {
    const audio = element.current
    return () => {
      if (!audio?.src) return
      if (!audio.paused) noteHeard()
      audio.pause()
      URL.revokeObjectURL(audio.src)
      audio.removeAttribute('src')
    }
  }, [noteHeard])

  // Whoever is on the phone must not hear another client's message, and its client still waits for someone to hear it.
  const call = useActiveCall(callStep)
  useEffect(() => {
    if (!call || !element.current || element.current.paused) return
    interrupted.current = true
    element.current.pause()
  }, [call])

  // A refusal to start leaves the player ready for the next press.
  const play = () => void element.current?.play().catch(() => {})
  /** The phone may have rung, or been answered, while the audio was fetched. */
  const playUnlessCalled = useStableCallback((callBefore: string) => {
    if (!call || call === callBefore) play()
  })

  async function loadAndPlay() {
    setStatus('loading')
    try {
      const opened = await window.kivo.voicemails.getDecryptedAudio(voicemailId)
      if (!element.current) return
      if (!opened?.audio_b64) return setError(NOT_AVAILABLE)
      element.current.src = URL.createObjectURL(new Blob([bytesOf(opened.audio_b64)], { type: opened.mime }))
      if (opened.duration_s) setDuration(opened.duration_s)
      setStatus('ready')
      playUnlessCalled(call)
    } catch {
      setError('Failed to decrypt audio')
    }
  }

  function toggle() {
    if (error || status === 'loading') return
    if (status === 'idle') void loadAndPlay()
    else if (playing) element.current?.pause()
    else play()
  }

  function seek(seconds: number) {
    if (element.current) element.current.currentTime = seconds
    setPosition(seconds)
  }

  const audioProps: ComponentProps<'audio'> = {
    ref: element,
    onTimeUpdate: ({ currentTarget }) => setPosition(currentTarget.currentTime),
    onDurationChange({ currentTarget }) {
      if (Number.isFinite(currentTarget.duration) && currentTarget.duration > 0) setDuration(currentTarget.duration)
    },
    onPlay: () => setPlaying(true),
    // Also at the end.
    onPause() {
      setPlaying(false)
      if (!interrupted.current) noteHeard()
      interrupted.current = false
    },
    onError: () => setError(NOT_AVAILABLE),
  }

  const loading = status === 'loading' && !error
  return {
    audioProps,
    loading,
    ready: status === 'ready',
    playing: playing && !error,
    error,
    position,
    duration,
    toggle,
    seek,
  }
}

function bytesOf(base64: string): Uint8Array<ArrayBuffer> {
  const binary = atob(base64)
  const bytes = new Uint8Array(binary.length)
  for (let index = 0; index < binary.length; index++) bytes[index] = binary.charCodeAt(index)
  return bytes
}
