// Every operation in this folder is pure. One that has nothing to do returns the very spec that it was given.
import type { FormElement, FormSpec } from '#shared/formspec/formSpec.ts'

export const elementOf = (spec: FormSpec, id: string | null | undefined): FormElement | undefined =>
  spec.elements.find((element) => element.id === id)

export function mapElements(spec: FormSpec, change: (element: FormElement) => FormElement): FormSpec {
  const elements = spec.elements.map(change)
  return elements.every((element, index) => element === spec.elements[index]) ? spec : { ...spec, elements }
}

export const changeElement = (spec: FormSpec, id: string, change: (element: FormElement) => FormElement): FormSpec =>
  mapElements(spec, (element) => (element.id === id ? change(element) : element))

/** JSON with sorted keys, since the service may return the keys in an order of its own. */
const canonical = (value: unknown) =>
  JSON.stringify(value, (_key, member: unknown) =>
    typeof member === 'object' && member !== null && !Array.isArray(member)
      ? Object.fromEntries(Object.entries(member).sort(([one], [other]) => (one < other ? -1 : 1)))
      : member,
  )

export const sameValue = (one: unknown, other: unknown): boolean => one === other || canonical(one) === canonical(other)

type Patch<Element> = Element extends unknown ? { [Key in keyof Element]?: Element[Key] | undefined } : never

/** A member that is undefined is removed from the element. */
export type ElementPatch = Patch<FormElement>

export function patched(element: FormElement, patch: ElementPatch): FormElement {
  const members = Object.entries({ ...element, ...patch }).filter(([, value]) => value !== undefined)
  const next = Object.fromEntries(members) as FormElement
  return sameValue(next, element) ? element : next
}

export const updateElement = (spec: FormSpec, id: string, patch: ElementPatch): FormSpec =>
  changeElement(spec, id, (element) => patched(element, patch))
