import { useEffect, useRef, useState } from 'react'

/** Resolves when the sound has ended or `signal` stopped it, and rejects when it can't be played. */
function playUrl(url: string, signal: AbortSignal, onStart?: () => void): Promise<void> {
  return new Promise((resolve, reject) => {
    if (signal.aborted) return resolve()
    const audio = new Audio(url)
    signal.addEventListener('abort', () => resolve(audio.pause()))
    audio.addEventListener('ended', () => resolve())
    audio.addEventListener('error', () => reject(new Error('sound_unplayable')))
    audio.play().then(onStart, reject)
  })
}

/** Plays one sample at a time, and falls silent when the component goes. */
export function usePreview(onStart?: () => void) {
  const [state, setState] = useState<{ playing: string | null; failed: boolean }>({ playing: null, failed: false })
  const current = useRef<AbortController | null>(null)
  useEffect(() => () => current.current?.abort(), [])

  function stop() {
    current.current?.abort()
    setState({ playing: null, failed: false })
  }

  async function play(id: string, findUrl: () => Promise<string>) {
    current.current?.abort()
    const { signal } = (current.current = new AbortController())
    setState({ playing: id, failed: false })
    const failed = await findUrl()
      .then((url) => playUrl(url, signal, onStart))
      .then(
        () => false,
        () => true,
      )
    if (!signal.aborted) setState({ playing: null, failed })
  }

  return { ...state, stop, play: (id: string, findUrl: () => Promise<string>) => void play(id, findUrl) }
}
