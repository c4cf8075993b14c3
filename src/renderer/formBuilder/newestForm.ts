import { changeNewest } from '#renderer/data/saving/changeNewest.ts'
import type { FormRow } from '#shared/forms/forms.ts'
import type { Newest } from '#shared/values/newest.ts'

/** For a write that replaces a whole list, which a colleague may have changed since the form was opened. */
export const newestForm = (formId: string): Promise<Newest<FormRow>> =>
  changeNewest(window.kivo.forms.list, ({ forms }) => {
    const form = forms.find(({ form_id }) => form_id === formId)
    if (!form) throw new Error('This form was deleted.')
    return form
  })
