import { useState } from 'react'

import { mergeChange } from '#shared/mergeChange.ts'

/** What a card edits of a record. `inNewest` repeats the edits on the record as it is stored by now. */
export function useCardForm<Data, Form extends object>(data: Data, formOf: (data: Data) => Form) {
  const [first] = useState(() => formOf(data))
  const [form, setForm] = useState(first)
  return {
    form,
    change: (fields: Partial<Form>) => setForm((now) => ({ ...now, ...fields })),
    inNewest: (newest: Data): Form => mergeChange(first, form, formOf(newest)),
  }
}
