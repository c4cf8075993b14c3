import { useRef, useState } from 'react'

import { finishBeforeLeaving } from '#ui/beforeLeaving.ts'
import { useToast } from '#ui/useToast.ts'

import { settle, type FailureWords } from './failure.ts'
import { sameSession } from './resets.ts'
import type { Load } from './useLoad.ts'

/**
 * A loaded record with its changes shown at once. Changes are sent one after another, and a refusal takes back only its
 * own. `send` resolves the service's new copy, or nothing if the patch was stored as it is. With `inline` the caller
 * shows `error`, which would otherwise be a toast.
 */
export function usePatched<Data extends object>(
  load: Pick<Load<Data>, 'data' | 'set' | 'reload'>,
  send: (patch: Partial<Data>) => Promise<Data | { ok: false } | void>,
  { inline = false, ...words }: FailureWords & { inline?: boolean } = {},
) {
  const toast = useToast()
  const [error, setError] = useState<string | null>(null)
  const [pending, setPending] = useState<readonly { changes: Partial<Data> }[]>([])
  const queue = useRef<Promise<unknown>>(Promise.resolve())

  /** Resolves whether the change was saved. */
  function patch(changes: Partial<Data>): Promise<boolean> {
    const entry = { changes }
    const isCurrent = sameSession()
    setPending((all) => [...all, entry])
    setError(null)
    const saved = queue.current.then(async () => {
      if (!isCurrent()) return false
      const settled = await settle(() => send(changes), words)
      if (!isCurrent()) return false
      if (settled.failure) {
        if (inline) setError(settled.failure.text)
        else toast.error(settled.failure.text)
        if (settled.failure.kind === 'unknown') await load.reload()
      } else load.set((current) => ({ ...current, ...(settled.result ?? changes) }))
      setPending((all) => all.filter((other) => other !== entry))
      return !settled.failure
    })
    queue.current = saved
    finishBeforeLeaving(saved)
    return saved
  }

  const value: Data | undefined =
    load.data && pending.length > 0
      ? Object.assign({ ...load.data }, ...pending.map(({ changes }) => changes))
      : load.data
  return { value, patch, saving: pending.length > 0, error }
}
