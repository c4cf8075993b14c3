import { useRef, useState } from 'react'

import { sameSession } from '#renderer/data/kept/resets.ts'
import { settle, type Failure, type FailureWords } from '#renderer/data/reading/failure.ts'
import type { Load } from '#renderer/data/reading/useLoad.ts'
import { finishBeforeLeaving } from '#ui/beforeLeaving.ts'
import { useMounted } from '#ui/useMounted.ts'
import { useToast } from '#ui/useToast.ts'

import { MAYBE_SAVED } from './maybeSaved.ts'

interface PatchedOptions<Data> extends FailureWords {
  /** The caller shows `error`. */
  inline?: boolean
  /** The caller shows the failure itself, beside what was changed. */
  onFailed?: (text: string, changes: Partial<Data>, kind: Failure['kind']) => void
}

/**
 * A loaded record with its changes shown at once. Changes are sent one after another, and a refusal takes back only its
 * own. `send` gets the patch and what was shown before it, and resolves the service's new copy, or nothing if the patch
 * was stored as it is. A failure is toasted, also
 * one that the caller would show itself but that arrives after it has unmounted.
 */
export function usePatched<Data extends object>(
  load: Pick<Load<Data>, 'data' | 'set' | 'reload'>,
  send: (patch: Partial<Data>, before: Partial<Data>) => Promise<Data | { ok: false } | void>,
  { inline = false, onFailed, ...words }: PatchedOptions<Data> = {},
) {
  const toast = useToast()
  const [error, setError] = useState<string | null>(null)
  const [pending, setPending] = useState<readonly { changes: Partial<Data> }[]>([])
  const queue = useRef<Promise<unknown>>(Promise.resolve())
  const isMounted = useMounted()
  // A record is patched for the person and practice for whom it was loaded, however late.
  const [isCurrent] = useState(sameSession)

  /** Resolves whether the change was saved. */
  function patch(changes: Partial<Data>): Promise<boolean> {
    const entry = { changes }
    const before = value ?? {}
    setPending((all) => [...all, entry])
    setError(null)
    const saved = queue.current.then(async () => {
      if (!isCurrent()) return false
      const settled = await settle(() => send(changes, before), { ...words, codes: { ...MAYBE_SAVED, ...words.codes } })
      if (!isCurrent()) return false
      if (settled.failure) {
        const { text, kind } = settled.failure
        if (onFailed && isMounted()) onFailed(text, changes, kind)
        else if (inline && isMounted()) setError(text)
        else toast.error(text)
        if (kind === 'unknown') await load.reload()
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
