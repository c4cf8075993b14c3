/*
 * Loads the practice's knowledge and saves changes to it, keeping one error text for the page. A
 * change runs from `save` through `saveQuiet` to `patch`, which calls the service. If that throws,
 * the failure is kept in `refusal`, `onFailed` words it, and `saveQuiet` hands both to its caller.
 */
import { useRef, useState } from 'react'

import { useSaved } from '#renderer/account/settings/useSaved.ts'
import { usePatched } from '#renderer/data/saving/usePatched.ts'
import { savePracticeKnowledge } from '#renderer/receptionist/saveLists.ts'
import type { PracticeKnowledge } from '#shared/practice/receptionist.ts'

import { fieldsErrorText } from './knowledgeErrors.ts'
import { suggestDropped } from './practiceAnswers.ts'
import { usePracticeKnowledge } from './usePracticeKnowledge.ts'

const FAILED = 'Couldn’t save. Try again.'
const SUGGEST_NOT_SAVED = 'Your answers are saved, but suggestions aren’t available yet. Try again later.'

export type SaveOutcome = { ok: true } | { ok: false; error: unknown; message: string }

/** What the practice tells its AI receptionist and its website chat. */
export function useKnowledge() {
  const saved = useSaved()
  const load = usePracticeKnowledge()
  const [error, setError] = useState<string | null>(null)
  // A ref rather than state, because `saveQuiet` reads it in the same call, before a render could
  // deliver new state.
  const refusal = useRef({ error: null as unknown, message: FAILED })

  const { value: record, patch } = usePatched<PracticeKnowledge>(
    {
      data: load.data?.data,
      reload: load.reload,
      set: (next) => load.set((answer) => ({ ...answer, data: typeof next === 'function' ? next(answer.data) : next })),
    },
    async (changes, before) => {
      try {
        const stored = await savePracticeKnowledge(changes, before)
        // The save itself succeeded, so the outcome stays `ok`; this text replaces the usual
        // confirmation.
        if (suggestDropped(changes.faqs, stored.faqs)) setError(SUGGEST_NOT_SAVED)
        else saved()
        return stored
      } catch (failure) {
        refusal.current.error = failure
        throw failure
      }
    },
    {
      failure: FAILED,
      onFailed: (text) => {
        // Needs the failure stored by the `catch` above. Refused fields get their own sentence,
        // other failures the general text.
        refusal.current.message = fieldsErrorText(refusal.current.error) ?? text
      },
    },
  )

  /** Leaves it to the caller to show why a change wasn't saved. */
  async function saveQuiet(changes: PracticeKnowledge): Promise<SaveOutcome> {
    setError(null)
    return (await patch(changes)) ? { ok: true } : { ok: false, ...refusal.current }
  }

  async function save(changes: PracticeKnowledge): Promise<boolean> {
    const outcome = await saveQuiet(changes)
    if (!outcome.ok) setError(outcome.message)
    return outcome.ok
  }

  return { load, record, error, setError, save, saveQuiet }
}
