import { useAction } from '#renderer/data/saving/useAction.ts'
import type { FormPatch, FormRow } from '#shared/forms/forms.ts'
import { useToast } from '#ui/useToast.ts'

/** Saves settings that lie outside the form's content, and so take effect at once. */
export function useFormRecord({ form_id }: FormRow, onServerChange: () => Promise<void>) {
  const toast = useToast()
  return useAction(
    async (patch: FormPatch, _said: string) => {
      await window.kivo.forms.update(form_id, patch)
      await onServerChange()
    },
    {
      failure: 'That couldn’t be saved. Try again.',
      check: onServerChange,
      onDone: (_result, _patch, said) => toast.success(said),
    },
  )
}
