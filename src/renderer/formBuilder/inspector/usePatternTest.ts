import { useEffect, useState } from 'react'

const LIMIT_MS = 200

export type PatternVerdict = 'matches' | 'fails' | 'tooSlow'

/**
 * Whether the whole text matches; null while that isn't known. A pattern such as (\w+\s?)+ can take hours, so a worker
 * tries it: this page also carries the calls.
 */
export function usePatternTest(pattern: string, text: string): PatternVerdict | null {
  const asked = JSON.stringify([pattern, text])
  const [result, setResult] = useState<{ asked: string; verdict: PatternVerdict } | null>(null)
  useEffect(() => {
    if (!pattern || !text) return
    const worker = new Worker(new URL('./patternWorker.ts', import.meta.url), { type: 'module' })
    let timer = 0
    function finish(verdict: PatternVerdict) {
      stop()
      setResult({ asked, verdict })
    }
    function stop() {
      window.clearTimeout(timer)
      worker.terminate()
    }
    worker.addEventListener('message', ({ data }: MessageEvent<'ready' | boolean>) => {
      if (data !== 'ready') return finish(data ? 'matches' : 'fails')
      worker.postMessage({ pattern, text })
      timer = window.setTimeout(() => finish('tooSlow'), LIMIT_MS)
    })
    return stop
  }, [asked, pattern, text])
  return result?.asked === asked ? result.verdict : null
}
