import { readBeforeWrite } from '#renderer/data/failure.ts'
import type { FormRow } from '#shared/forms.ts'

/** For a write that replaces a whole list, which a colleague may have changed since the form was opened. */
export async function newestForm(formId: string): Promise<FormRow> {
  const { forms } = await readBeforeWrite(window.kivo.forms.list())
  const form = forms.find(({ form_id }) => form_id === formId)
  if (!form) throw new Error('This form was deleted.')
  return form
}
