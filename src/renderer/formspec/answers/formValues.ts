import { FORM_COPY } from '#renderer/formspec/formCopy.ts'
import { OTHER_VALUE } from '#shared/formspec/elementTypes.ts'
import type { ElementOf, FormSpec } from '#shared/formspec/formSpec.ts'
import { textOf } from '#shared/values/read.ts'

/** Answers by element id. The parts of a name or an address, "Other" words and acknowledgements are under part keys. */
export type FormValues = Record<string, unknown>

export const ALL_PARTS = {
  name: ['prefix', 'first', 'middle', 'last', 'suffix'],
  address: ['line1', 'line2', 'city', 'state', 'postal', 'country'],
} as const

export type AddressPart = (typeof ALL_PARTS.address)[number]

export const partKey = (id: string, part: string): string => `${id}__${part}`

/** An element's id may be "constructor". */
export const answerOf = (values: FormValues, key: string): unknown =>
  Object.hasOwn(values, key) ? values[key] : undefined

export const partText = (values: FormValues, id: string, part: string): string =>
  textOf(values[partKey(id, part)]).trim()

export const namePartsOf = ({ parts }: ElementOf<'name'>) => parts ?? (['first', 'last'] as const)
export const addressPartsOf = ({ parts }: ElementOf<'address'>): AddressPart[] =>
  parts ?? ['line1', 'city', 'state', 'postal']

/** A practice may word the choice itself, as "None of these". Without that wording, what the client wrote says too little. */
export function withOtherLabels({ elements }: Pick<FormSpec, 'elements'>, values: FormValues): FormValues {
  const labelled = elements.flatMap((element) => {
    const label = element.type === 'checkbox_group' && element.other_label?.trim().replace(/:$/, '')
    if (!label || label === FORM_COPY.other || ![values[element.id]].flat().includes(OTHER_VALUE)) return []
    const words = partText(values, element.id, 'other')
    return [[partKey(element.id, 'other'), words ? `${label}: ${words}` : label]]
  })
  return { ...values, ...Object.fromEntries(labelled) }
}

/** The filled parts of a name or an address, in reading order. */
export function filledParts(values: FormValues, id: string, type: keyof typeof ALL_PARTS): Record<string, string> {
  const entries = ALL_PARTS[type].map((part) => [part, partText(values, id, part)] as const)
  return Object.fromEntries(entries.filter(([, text]) => text))
}
