// What a spec goes through before a form is created from it. A step that changes nothing returns the same spec.
import { textOf } from '#shared/values/read.ts'

export type Element = Record<string, unknown> & { type: string }

/** Unchecked beyond this: the service decides whether it is valid. */
export interface NewSpec {
  [key: string]: unknown
  elements: Element[]
}

const SECURE_DELIVERY = {
  id: 'disclaimer_secure_delivery',
  text: 'This secure form is encrypted and delivered directly to our practice.',
}
const NON_PHI = /Please avoid including sensitive health details\. This form is for general inquiries\.\s*/

/** Replaces each element by what `change` gives, or drops it for null, and keeps the sections' children in step. */
function rewritten(spec: NewSpec, change: (element: Element) => Element | null): NewSpec {
  const changed = spec.elements.map(change)
  if (changed.every((element, at) => element === spec.elements[at])) return spec
  const newIds = new Map(spec.elements.map(({ id }, at) => [id, changed[at] ? [changed[at].id] : []]))
  const elements = changed
    .filter((element) => element !== null)
    .map((element) =>
      Array.isArray(element.children)
        ? { ...element, children: element.children.flatMap((id: unknown) => newIds.get(id) ?? [id]) }
        : element,
    )
  return { ...spec, elements }
}

/** A secure form says so, where a contact form warns against health details. */
export function withSecureWording(spec: NewSpec): NewSpec {
  let saysSo = spec.elements.some(({ id }) => id === SECURE_DELIVERY.id)
  return rewritten(spec, (element) => {
    const text = textOf(element.text)
    if (element.type === 'callout' && (element.id === 'disclaimer_non_phi' || NON_PHI.test(text))) {
      if (saysSo) return null
      saysSo = true
      return { ...element, ...SECURE_DELIVERY, variant: 'info' }
    }
    if (!NON_PHI.test(text)) return element
    const rest = text.replace(NON_PHI, '').trim()
    return rest ? { ...element, text: rest } : null
  })
}

/** For a service that refuses subscribe questions: those that ask for an address become plain inputs. */
export const withoutSubscribe = (spec: NewSpec): NewSpec =>
  rewritten(spec, (element) => {
    const { id, type, input, placeholder, required, layout } = element
    if (type !== 'subscribe') return element
    if (input !== 'email' && input !== 'phone') return null
    const label = input === 'email' ? 'Email' : 'Mobile number'
    return { id, type: input, label, hide_label: true, placeholder, required: required !== false, layout }
  })

export function formSlugFor(name: string, attempt = 0): string {
  const words = name
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-/, '')
    .slice(0, 70)
    .replace(/-$/, '')
  const slug = words.length >= 3 ? words : words ? `form-${words}` : 'form'
  return attempt === 0 ? slug : `${slug}-${attempt + 1}`
}
