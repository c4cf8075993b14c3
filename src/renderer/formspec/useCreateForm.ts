import { useAction } from '#renderer/data/saving/useAction.ts'
import type { NewForm } from '#shared/forms/forms.ts'
import { parseApiError } from '#shared/values/apiErrorText.ts'
import { finishBeforeLeaving } from '#ui/beforeLeaving.ts'
import { errText } from '#ui/errText.ts'
import { useMounted } from '#ui/useMounted.ts'

const BY_STATUS: Partial<Record<number, string>> = {
  401: 'Sign in again, then try once more.',
  403: 'Only an owner or admin can create forms.',
}

export const createErrorText = (failure: unknown): string =>
  errText(failure, BY_STATUS[parseApiError(failure)?.status ?? 0] ?? 'The form couldn’t be created. Try again.')

/** Makes one form at a time. Whoever has gone elsewhere before it is made stays there: `onMade` isn't called. */
export function useCreateForm(onMade: (formId: string) => void) {
  const isMounted = useMounted()
  return useAction(
    (form: NewForm) => {
      const made = window.kivo.forms.create(form)
      // Made by halves, it would lie among the forms without its questions.
      finishBeforeLeaving(made.catch(() => {}))
      return made.catch((error: unknown) => {
        throw new Error(createErrorText(error), { cause: error })
      })
    },
    { check: ['formBuilder', 'forms'], inline: true, onDone: ({ form_id }) => void (isMounted() && onMade(form_id)) },
  )
}
