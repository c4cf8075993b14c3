import { useState } from 'react'

import { reloadQueries, setQuery } from '#renderer/data/queryClient.ts'
import { useAction } from '#renderer/data/useAction.ts'
import { useLoad } from '#renderer/data/useLoad.ts'
import { replaceBuiltin, SAVE_TEXT } from '#renderer/practice/reminders/builtinWords.ts'
import type { BuiltinChange, BuiltinsAnswer } from '#shared/emailAutomations.ts'

const KEY = ['automations', 'builtins'] as const

/** Offline, the last copy is shown until the computer is back online. */
export const useBuiltins = (enabled = true) =>
  useLoad({ key: KEY, enabled, load: () => window.kivo.emailAutomations.list(), live: { pollMs: false } })

/** Saves one change at a time, and shows what the service made of it. */
export function useChangeBuiltin() {
  const [refusal, setRefusal] = useState<string | null>(null)
  const [savedOnce, setSavedOnce] = useState(false)
  const { attempt, busy, isBusy, error } = useAction(
    async (change: BuiltinChange) => {
      setRefusal(null)
      const result = await window.kivo.emailAutomations.save(change)
      if (!result.ok) setRefusal(result.message)
      if (!result.ok && result.problem === 'unknown') void reloadQueries(KEY)
      return result
    },
    {
      failure: SAVE_TEXT.failed,
      codes: { UNKNOWN: SAVE_TEXT.failed },
      inline: true,
      keyOf: ({ key }) => key,
      onDone: ({ builtin }) => {
        setSavedOnce(true)
        setQuery<BuiltinsAnswer>(KEY, (answer) =>
          answer.state === 'ok' ? { ...answer, builtins: replaceBuiltin(answer.builtins, builtin) } : answer,
        )
      },
    },
  )
  return { change: attempt, busy, isBusy, error: refusal ?? error, savedOnce }
}
