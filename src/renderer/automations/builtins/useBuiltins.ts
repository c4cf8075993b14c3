/*
 * Loads the built-in automations and saves changes to them, with both hooks working on the one
 * cached list under KEY. A change of times or channels is first merged with a fresh copy from the
 * service, then saved, and the automation that comes back replaces the old one in the cache.
 * Messages from a refused save, a broken link and a failed action all leave through the single
 * `error` value.
 */
import { useState } from 'react'

import { useBrokenLinks } from '#renderer/automations/useBuiltinSending.ts'
import { beforeSending } from '#renderer/data/reading/failure.ts'
import { reloadQueries, setQuery } from '#renderer/data/reading/queryClient.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { replaceBuiltin, SAVE_TEXT, toggleInput } from '#renderer/practice/reminders/builtinWords.ts'
import type { BuiltinAutomation, BuiltinChange, BuiltinsAnswer } from '#shared/email/emailAutomations.ts'

import { mergeBuiltinChange } from './builtinParts.ts'

const KEY = ['automations', 'builtins'] as const

/** Offline, the last copy is shown until the computer is back online. */
export const useBuiltins = (enabled = true) =>
  useLoad({ key: KEY, enabled, load: () => window.kivo.emailAutomations.list(), live: { pollMs: false } })

/**
 * Only times and channels are saved whole, so other changes skip the extra request. If the awaited
 * read rejects, the save that waits for it isn't sent.
 */
async function withNewest(change: BuiltinChange, shown: BuiltinAutomation | undefined): Promise<BuiltinChange> {
  if (!shown || !('hours_before' in change || 'channels' in change)) return change
  const answer = await beforeSending(window.kivo.emailAutomations.list())
  // Becomes false or undefined when the answer isn't 'ok' or lacks this key; the change then goes
  // out as the person made it.
  const newest = answer.state === 'ok' && answer.builtins.find(({ key }) => key === change.key)
  return newest ? mergeBuiltinChange(change, shown, newest) : change
}

/**
 * Saves one change at a time, and shows what the service made of it. `shown` is what the person saw when they changed
 * one of its times or channels.
 */
export function useChangeBuiltin() {
  const [refusal, setRefusal] = useState<string | null>(null)
  const [savedOnce, setSavedOnce] = useState(false)
  const brokenLink = useBrokenLinks()
  const { attempt, busy, isBusy, error } = useAction(
    async (change: BuiltinChange, shown?: BuiltinAutomation) => {
      // A refusal takes precedence over `error` below, so an old one left here would hide the
      // outcome of this attempt.
      setRefusal(null)
      const result = await window.kivo.emailAutomations.save(await withNewest(change, shown))
      if (!result.ok) setRefusal(result.message)
      if (!result.ok && result.problem === 'unknown') void reloadQueries(KEY)
      return result
    },
    {
      failure: SAVE_TEXT.failed,
      codes: { UNKNOWN: 'That may not have been saved. Try again.' },
      check: KEY,
      inline: true,
      keyOf: ({ key }) => key,
      // An answer in another state than 'ok' is left as it is, since there is no list in it to
      // update.
      onDone: ({ builtin }) => {
        setSavedOnce(true)
        setQuery<BuiltinsAnswer>(KEY, (answer) =>
          answer.state === 'ok' ? { ...answer, builtins: replaceBuiltin(answer.builtins, builtin) } : answer,
        )
      },
    },
  )

  /** A message whose link leads nowhere isn't turned on. */
  function switchTo(builtin: BuiltinAutomation, on: boolean) {
    // Links are checked only on the way to on, so an automation with a broken link can still be
    // turned off.
    const broken = on ? brokenLink(builtin) : null
    if (broken?.first) setRefusal(broken.first)
    else void attempt(toggleInput(builtin, on))
  }

  return { change: attempt, switchTo, busy, isBusy, error: refusal ?? error, savedOnce }
}
