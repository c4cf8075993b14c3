import { useCallback, useEffect, useState } from 'react'

/** True for a while after each start, such as "Copied" after a press. */
export function useBriefly(ms: number): [isOn: boolean, start: () => void, stop: () => void] {
  const [run, setRun] = useState(0)
  useEffect(() => {
    if (run === 0) return
    const timer = setTimeout(() => setRun(0), ms)
    return () => clearTimeout(timer)
  }, [run, ms])
  return [run > 0, useCallback(() => setRun((runs) => runs + 1), []), useCallback(() => setRun(0), [])]
}
