import { useLayoutEffect, useRef, useState } from 'react'

import { sameSession } from '#renderer/data/kept/resets.ts'
import {
  FAILURE_COPY,
  settle,
  type Failure,
  type FailureWords,
  type Succeeded,
} from '#renderer/data/reading/failure.ts'
import { reloadQueries } from '#renderer/data/reading/queryClient.ts'
import { useToast } from '#ui/useToast.ts'

/**
 * Where it shows whether a request went through: the start of the keys of the queries to reload, or a function that reloads
 * in another way.
 */
export type Check = readonly [feature: string, ...rest: unknown[]] | (() => unknown)

/** The options for a wrapper that knows itself what to reload. */
export interface CheckedOptions<Args extends unknown[], Result> extends FailureWords {
  /** Runs after a success, unless the person signed out or switched practice meanwhile. */
  onDone?: (result: Succeeded<Result>, ...args: Args) => unknown
  /** Reloaded by itself when the outcome is unknown. */
  check?: Check | null
  /** Opens the page that shows whether the request went through. Offered as a button when the outcome is unknown. */
  look?: () => unknown
  /** Shows the failure beside what it concerns, such as a row, in place of a toast. */
  onFailed?: (failure: Failure, ...args: Args) => unknown
  /** The caller shows `error` itself. A failure that arrives after it has unmounted is still toasted. */
  inline?: boolean
  /** For an action on the rows of a list: each key is busy on its own. */
  keyOf?: (...args: Args) => string
}

/**
 * A dialog that shows its own errors must say what to reload, or the page behind it goes on showing what may no longer be
 * true. Null if nothing that is shown depends on the request.
 */
export type ActionOptions<Args extends unknown[], Result> = CheckedOptions<Args, Result> &
  ({ inline?: false } | { inline: true; check: Check | null })

export interface Action<Args extends unknown[]> {
  /** Ignored while the same action is running. */
  run: (...args: Args) => void
  /** Like `run`, and resolves whether it succeeded. */
  attempt: (...args: Args) => Promise<boolean>
  busy: boolean
  isBusy: (key: string) => boolean
  failure: Failure | null
  /** The failure's sentence. */
  error: string | null
  clear: () => void
}

/** What a button does: one request at a time, a busy state, and a failure in words. The functions keep their identity. */
export function useAction<Args extends unknown[], Result>(
  work: (...args: Args) => Result | Promise<Result>,
  options: NoInfer<ActionOptions<Args, Result>> = {},
): Action<Args> {
  const toast = useToast()
  const [busyKeys, setBusyKeys] = useState<readonly string[]>([])
  const [failure, setFailure] = useState<Failure | null>(null)
  const latest = useRef({ work, options, toast, mounted: true })
  useLayoutEffect(() => {
    latest.current = { work, options, toast, mounted: true }
    return () => void (latest.current.mounted = false)
  })

  const [controls] = useState(() => {
    const running = new Set<string>()

    function report(failed: Failure, args: Args) {
      const { options: now, toast: show, mounted } = latest.current
      setFailure(failed)
      const { check } = now
      const reload = check ? () => (typeof check === 'function' ? check() : reloadQueries(check)) : undefined
      if (failed.kind === 'unknown') reload?.()
      if (mounted && now.onFailed) return void now.onFailed(failed, ...args)
      if (now.inline && mounted) return
      if (failed.kind !== 'unknown') return show.error(failed.text)
      const look = now.look ?? reload
      show.warning(failed.text, look && { action: { label: FAILURE_COPY.check, onClick: look } })
    }

    async function attempt(...args: Args): Promise<boolean> {
      const pressed = latest.current
      const key = pressed.options.keyOf?.(...args) ?? ''
      if (running.has(key)) return false
      const isCurrent = sameSession()
      setBusyKeys([...running.add(key)])
      setFailure(null)
      const settled = await settle(() => pressed.work(...args), pressed.options)
      running.delete(key)
      setBusyKeys([...running])
      if (!isCurrent()) return false
      if (settled.failure) report(settled.failure, args)
      else pressed.options.onDone?.(settled.result, ...args)
      return !settled.failure
    }

    return { attempt, run: (...args: Args) => void attempt(...args), clear: () => setFailure(null) }
  })

  return {
    ...controls,
    busy: busyKeys.length > 0,
    isBusy: (key) => busyKeys.includes(key),
    failure,
    error: failure?.text ?? null,
  }
}
