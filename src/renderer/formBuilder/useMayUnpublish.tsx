import { NeededBy } from '#renderer/data/needs/NeededBy.tsx'
import { useConfirmNeeded } from '#renderer/data/needs/useNeeds.ts'
import type { FormRow } from '#shared/forms/forms.ts'

/** Asks only if something still leads clients to the form, since it can be published again at once. */
export function useMayUnpublish(): (form: FormRow) => Promise<boolean> {
  const confirmNeeded = useConfirmNeeded()
  return ({ form_id, name }) => {
    const form = { kind: 'form', id: form_id } as const
    return confirmNeeded(form, {
      title: `Unpublish ${name}?`,
      text: (
        <>
          Its link and website code stop working until you publish it again. Your questions stay here.
          <NeededBy thing={form} />
        </>
      ),
      confirmLabel: 'Unpublish',
      danger: true,
    })
  }
}
