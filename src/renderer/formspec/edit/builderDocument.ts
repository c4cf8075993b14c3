/*
 * Holds the document that the form builder edits, and counts how far a draft is from its published
 * version. The setters copy just the objects on the path to the changed member, so untouched parts
 * keep their identity and `sameValue` can settle them with `===`. For the count, elements are
 * matched by id, and the rest is compared as the fixed list that `partsOf` gives.
 */
import { buildEmptyForm } from '#shared/formspec/formDefaults.ts'
import type { FormSpec, FormStates, ThemeSpec } from '#shared/formspec/formSpec.ts'

import { sameValue } from './elements.ts'
import { newId } from './newElements.ts'

export const NEW_FORM_MODE = 'secure_intake'

export interface BuilderDocument {
  spec: FormSpec
  theme: ThemeSpec
  /** In the practice's list of forms. */
  name: string
  /** What clients see as the form's header, with `intro` below it. */
  title: string
  intro: string
}

export const setSubmitLabel = (spec: FormSpec, submit_label: string): FormSpec => ({
  ...spec,
  submission: { ...spec.submission, submit_label },
})

export const setSuccess = (spec: FormSpec, patch: Partial<FormStates['success']>): FormSpec => ({
  ...spec,
  states: { ...spec.states, success: { ...spec.states.success, ...patch } },
})

export const withHeader = (spec: FormSpec, title: string, description: string): FormSpec => ({
  ...spec,
  states: { ...spec.states, default: { ...spec.states.default, header: { title, description } } },
})

export function starterSpec(name: string): { spec: FormSpec; theme: ThemeSpec } {
  const { spec, theme } = buildEmptyForm(NEW_FORM_MODE)
  return { spec: withHeader({ ...spec, id: newId('form'), name }, name, ''), theme }
}

/**
 * Two of these lists are compared index by index, so their order and length must not depend on the
 * document. Title and intro share an entry and count as one change.
 */
const partsOf = ({ spec, theme, name, title, intro }: BuilderDocument) => [
  name,
  [title, intro],
  spec.submission,
  spec.states.success,
  spec.states.submit_error,
  theme,
]

/** One for each element that differs, or one for a mere reordering, and one for each other part of the document. */
export function countChanges(published: BuilderDocument | null, draft: BuilderDocument): number {
  if (!published) return 0
  const byId = ({ spec }: BuilderDocument) => new Map(spec.elements.map((element) => [element.id, element]))
  const [before, after] = [byId(published), byId(draft)]
  const ids = [...new Set([...before.keys(), ...after.keys()])]
  // An id on just one side gives undefined for the other, so an added or removed element counts as
  // one.
  const elements = ids.filter((id) => !sameValue(before.get(id), after.get(id))).length
  const reordered = !sameValue([...before.keys()], [...after.keys()])
  const draftParts = partsOf(draft)
  // The order counts only when no element differs: two edited elements in a new order give 2, a
  // pure reordering gives 1.
  return (
    (elements || Number(reordered)) +
    partsOf(published).filter((part, index) => !sameValue(part, draftParts[index])).length
  )
}
