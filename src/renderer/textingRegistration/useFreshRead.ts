import { useId, useState } from 'react'

import { useLoad } from '#renderer/data/reading/useLoad.ts'

/** Reads for this mount alone. Each `again` forgets the answer before it, and drops it if it is still under way. */
export function useFreshRead<Data>(load: () => Promise<Data>) {
  const mount = useId()
  const [attempt, setAttempt] = useState(0)
  const read = useLoad({ key: ['textingRegistration', mount, attempt], load })
  return { ...read, again: () => setAttempt((count) => count + 1) }
}
