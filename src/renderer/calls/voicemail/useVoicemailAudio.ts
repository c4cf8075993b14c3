import { useEffect, useRef, useState, type ComponentProps } from 'react'

const NOT_AVAILABLE = 'Audio not available'

/** Plays one voicemail through an audio element. The audio is fetched at the first press and kept in memory only. */
export function useVoicemailAudio(
  voicemailId: string,
  durationHint: number | null | undefined,
  onPlayStart?: () => void,
) {
  const element = useRef<HTMLAudioElement>(null)
  const started = useRef(false)
  const [status, setStatus] = useState<'idle' | 'loading' | 'ready'>('idle')
  const [error, setError] = useState<string | null>(null)
  const [playing, setPlaying] = useState(false)
  const [position, setPosition] = useState(0)
  const [duration, setDuration] = useState(durationHint ?? 0)

  useEffect(() => {
    const audio = element.current
    return () => {
      if (!audio?.src) return
      audio.pause()
      URL.revokeObjectURL(audio.src)
      audio.removeAttribute('src')
    }
  }, [])

  // A refusal to start leaves the player ready for the next press.
  const play = () => void element.current?.play().catch(() => {})

  async function loadAndPlay() {
    setStatus('loading')
    try {
      const opened = await window.kivo.voicemails.getDecryptedAudio(voicemailId)
      if (!element.current) return
      if (!opened?.audio_b64) return setError(NOT_AVAILABLE)
      element.current.src = URL.createObjectURL(new Blob([bytesOf(opened.audio_b64)], { type: opened.mime }))
      if (opened.duration_s) setDuration(opened.duration_s)
      setStatus('ready')
      play()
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
    onPlaying() {
      if (!started.current) onPlayStart?.()
      started.current = true
    },
    onPause: () => setPlaying(false),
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
