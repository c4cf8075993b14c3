import { useState } from 'react'

import { mergeChange } from '#shared/values/mergeChange.ts'
import { stableStringify } from '#shared/values/stableStringify.ts'

/**
 * What a card edits of a record. `inNewest` repeats the edits on the record as it is stored by now. Once the record shows
 * them, they are no longer edits: a colleague may change the same field after that.
 */
export function useCardForm<Data, Form extends object>(data: Data, formOf: (data: Data) => Form) {
  const stored = formOf(data)
  const [before, setBefore] = useState(stored)
  const [form, setForm] = useState(stored)
  if (stableStringify(before) !== stableStringify(stored)) {
    setBefore(stored)
    setForm(mergeChange(before, form, stored))
  }
  return {
    form,
    change: (fields: Partial<Form>) => setForm((now) => ({ ...now, ...fields })),
    inNewest: (newest: Data): Form => mergeChange(before, form, formOf(newest)),
  }
}
