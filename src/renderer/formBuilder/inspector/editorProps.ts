import { updateElement, type ElementPatch } from '#renderer/formspec/edit/elements.ts'
import type { FormElement, FormSpec } from '#shared/formspec/formSpec.ts'

/** What each editor of a selected element gets. */
export interface ElementEditorProps<Element extends FormElement = FormElement> {
  spec: FormSpec
  el: Element
  onSpec: (spec: FormSpec) => void
}

/** Changes the element's own members. */
export const patcherOf =
  ({ spec, el, onSpec }: ElementEditorProps) =>
  (patch: ElementPatch): void =>
    onSpec(updateElement(spec, el.id, patch))
