/*
 * Explains why a submission that a link points to isn’t in this inbox, and who else could have it.
 * The text is put together from two independent lookups: whether it was deleted on this computer,
 * and who receives its form. The second may fail or be skipped, and the text then keeps to what is
 * known here.
 */
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import type { FormRow, InboxPerson } from '#shared/forms/forms.ts'
import { andList } from '#shared/values/words.ts'
import { InboxIcon } from '#ui/icons/icons.ts'
import { NothingChosen } from '#ui/page/DetailPane.tsx'

/** A submission that a link named, and that isn't in this inbox. */
export interface Missing {
  submissionId: string
  formId: string | undefined
  /** It may still arrive, or be one that can't be opened yet. */
  mayArrive: boolean
}

/** Who else gets the form. Whoever isn't admin may not be told. */
async function readOthers(formId: string): Promise<{ form: string; others: string[] } | null> {
  const [{ forms }, people] = await Promise.all([window.kivo.forms.list(), window.kivo.forms.people()])
  const form = forms.find(({ form_id }) => form_id === formId)
  // The form may be gone from the list, and `null` then means that nothing can be said about
  // others.
  return form ? { form: form.name, others: othersOf(form, people) } : null
}

function othersOf({ recipient_mode, recipients }: FormRow, people: readonly InboxPerson[]): string[] {
  // In `all` mode the form’s own `recipients` are ignored. Otherwise only people whose id is among
  // them count.
  const getting = recipient_mode === 'all' ? people : people.filter(({ id }) => recipients.some((one) => one.id === id))
  // The reader is left out, as the text is about whom else to ask. Somebody with neither name nor
  // email gives an empty array, which `flatMap` drops.
  return getting.filter(({ is_me }) => !is_me).flatMap(({ name, email }) => name ?? email ?? [])
}

async function readMissing({ submissionId, formId, mayArrive }: Missing): Promise<string> {
  // Only the lookup of the form has a `catch`, so being refused the list of people doesn’t cost
  // the user the rest of the explanation.
  const [wasDeleted, known] = await Promise.all([
    window.kivo.formsInbox.wasDeleted(submissionId),
    formId ? readOthers(formId).catch(() => null) : null,
  ])
  const notHere = mayArrive ? 'It hasn’t arrived here, or can’t be opened yet.' : 'It didn’t go to you.'
  // A known deletion outranks both guesses, whatever `mayArrive` says.
  const here = wasDeleted ? 'You deleted it from this computer.' : notHere
  if (!known) return here
  const { form, others } = known
  if (others.length === 0) return wasDeleted ? `${here} Nobody else gets “${form}”.` : here
  return `${here} “${form}” goes to ${andList(others)}: ask there${wasDeleted ? ' for a copy' : ''}.`
}

export function MissingSubmission({ missing }: { missing: Missing }) {
  const { data: text, loading } = useLoad({
    key: ['forms', 'missing', missing.submissionId],
    load: () => readMissing(missing),
  })
  if (loading) return null
  return <NothingChosen icon={<InboxIcon size={22} />} title="This form isn’t in your inbox" text={text ?? ''} />
}
