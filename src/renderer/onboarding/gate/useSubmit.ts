import { useState } from 'react'

import { recordOf, textOrNull } from '#shared/values/read.ts'

/** Sends a step's entry, one at a time: a second Enter must not create a second practice. */
export function useSubmit(send: () => Promise<unknown>) {
  const [error, setError] = useState<string | null>(null)
  const [submitting, setSubmitting] = useState(false)

  async function submit() {
    setError(null)
    setSubmitting(true)
    await send().catch((failure: unknown) =>
      setError(textOrNull(recordOf(failure).userMessage) ?? 'Something went wrong. Please try again.'),
    )
    setSubmitting(false)
  }

  return { error, setError, submitting, submit: () => void (submitting || submit()) }
}
