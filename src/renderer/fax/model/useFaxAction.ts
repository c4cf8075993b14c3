/*
 * Wraps fax calls so that a refusal carries readable wording before the shared action handling
 * sees it. The two concrete actions, marking a fax done and downloading its confirmation, are
 * built on this wrapper.
 */
import { useAction, type Action, type CheckedOptions } from '#renderer/data/saving/useAction.ts'
import type { FaxAnswer, FaxRecord } from '#shared/practice/fax.ts'
import { useToast } from '#ui/useToast.ts'

import { refusalText } from './refusalText.ts'
import { saveDone } from './useFaxes.ts'

/** `useAction` with the fax wording for refusals. `failure` is shown when the call itself fails. */
export function useFaxAction<Args extends unknown[], Answer extends FaxAnswer>(
  work: (...args: Args) => Promise<Answer>,
  options: NoInfer<CheckedOptions<Args, Answer>>,
): Action<Args> {
  // Only an answer whose ok is false is reworded; a rejected call passes through untouched.
  async function worded(...args: Args): Promise<Answer> {
    const answer = await work(...args)
    return answer.ok ? answer : { ...answer, message: refusalText(answer.code, answer.message) }
  }
  // The options come last, so a caller's own check replaces the default.
  return useAction<Args, Answer>(worded, { check: ['fax'], ...options })
}

export const useSaveDone = (): Action<[fax: Pick<FaxRecord, 'id'>, done: boolean]> =>
  useFaxAction(saveDone, { failure: 'Couldn’t mark it done. Try again.', keyOf: ({ id }) => id })

export function useDownloadConfirmation(): Action<[faxId: string]> {
  const toast = useToast()
  return useFaxAction((faxId: string) => window.kivo.fax.downloadConfirmation(faxId), {
    failure: 'Couldn’t download the confirmation. Try again.',
    // No toast appears when nothing was saved.
    onDone: ({ saved }) => saved && toast.success('Confirmation downloaded'),
  })
}
