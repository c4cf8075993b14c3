import { useId, useState } from 'react'

import { firstError, type SendErrors } from '#shared/forms/formsSending.ts'
import type { SendField, SentActionResult } from '#shared/forms/formsSent.ts'

export type FieldErrors = ReturnType<typeof useFieldErrors>

/** Decides which errors show: a field's own once it was left or the form was submitted, the service's until it is edited. */
export function useFieldErrors(errors: SendErrors) {
  const prefix = useId()
  const [left, setLeft] = useState<readonly SendField[]>([])
  const [submitted, setSubmitted] = useState(false)
  const [refused, setRefused] = useState<{ field: SendField; error: string; edited: boolean } | null>(null)

  function focus(field: SendField) {
    const control = document.querySelector<HTMLElement>(`[data-field="${prefix}${field}"]`)
    const input = control?.querySelector('input') ?? control
    input?.focus()
  }

  return {
    submitted,
    /** The last failure belongs to a field, so it isn't repeated below the form. */
    atField: refused !== null,
    errorOf(field: SendField): string | false {
      if (refused?.field === field && !refused.edited) return refused.error
      return (submitted || left.includes(field)) && (errors[field] ?? false)
    },
    /** Spread on the field's input, or on an element around it. */
    control: (field: SendField) => ({
      'data-field': prefix + field,
      onBlur: () => setLeft((fields) => [...fields, field]),
    }),
    edited: (field: SendField) => setRefused((last) => (last?.field === field ? { ...last, edited: true } : last)),
    /** Shows every error and focuses the first. True when there is none. */
    check(): boolean {
      setSubmitted(true)
      const first = firstError(errors)
      if (first) focus(first.field)
      return !first
    },
    /** Runs the request, and shows a refusal at the field that it names. */
    async submit<Done>(request: Promise<SentActionResult<Done>>): Promise<SentActionResult<Done>> {
      setRefused(null)
      const result = await request
      if (!result.ok && result.field) {
        setRefused({ field: result.field, error: result.error, edited: false })
        focus(result.field)
      }
      return result
    },
  }
}
