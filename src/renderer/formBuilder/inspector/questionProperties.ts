// The properties of signatures, files, names, addresses and choices.
import { changeElement, patched, type ElementPatch } from '#renderer/formspec/edit/elements.ts'
import type { ElementOf, FormElement, FormSpec } from '#shared/formspec/formSpec.ts'
import { dots, plural } from '#shared/values/words.ts'

type SignatureConfig = NonNullable<ElementOf<'signature'>['signature_config']>

const SIGNATURE_DEFAULTS = {
  name_label: 'Typed name',
  date_label: 'Date',
  default_date: 'today',
  allow_date_edit: true,
  mode: 'draw',
} satisfies SignatureConfig

export const signatureSettings = ({ signature_config }: ElementOf<'signature'>) => ({
  ...SIGNATURE_DEFAULTS,
  ...signature_config,
})

/** A text without words is removed, so that its default shows again. */
export const setSignature = (spec: FormSpec, id: string, patch: SignatureConfig): FormSpec =>
  changeElement(spec, id, (element) => {
    if (element.type !== 'signature') return element
    const settings = Object.entries({ ...element.signature_config, ...patch })
    const kept = settings.filter(([, value]) => value !== undefined && String(value).trim() !== '')
    return patched(element, { signature_config: Object.fromEntries(kept) })
  })

export function signingSummary(element: ElementOf<'signature'>): string {
  const { mode, default_date, statement_text } = signatureSettings(element)
  return dots(
    { draw: 'Draw', type: 'Type their name', both: 'Draw or type' }[mode ?? SIGNATURE_DEFAULTS.mode],
    default_date === 'none' ? 'date left empty' : 'dated today',
    statement_text && 'with a statement',
  )
}

export const FILE_COUNTS = [1, 2, 3, 5, 10]
export const MAX_FILE_MB = 10

export const FILE_TYPES = [
  { value: 'pdf', label: 'PDF', accept: ['.pdf'] },
  { value: 'images', label: 'Photos and images', accept: ['image/*'] },
  { value: 'word', label: 'Word documents', accept: ['.doc', '.docx'] },
] as const

type FileType = (typeof FILE_TYPES)[number]['value']

/** The ticked types, and the entries that belong to none. */
export function fileTypesOf(accept: readonly string[] = []) {
  const known = FILE_TYPES.flatMap((type): readonly string[] => type.accept)
  return {
    on: FILE_TYPES.filter((type) => type.accept.every((entry) => accept.includes(entry))).map(({ value }) => value),
    other: accept.filter((entry) => !known.includes(entry)),
  }
}

export const setFileType = (spec: FormSpec, id: string, type: FileType, on: boolean): FormSpec =>
  changeElement(spec, id, (element) => {
    const entries: readonly string[] = FILE_TYPES.find(({ value }) => value === type)?.accept ?? []
    if (element.type !== 'file') return element
    const { accept = [] } = element
    const next = on ? [...new Set([...accept, ...entries])] : accept.filter((entry) => !entries.includes(entry))
    return patched(element, { accept: next.length > 0 ? next : undefined })
  })

export function filesSummary({ accept, max_files = 1, max_size_mb = MAX_FILE_MB }: ElementOf<'file'>): string {
  const { on, other } = fileTypesOf(accept)
  const names = FILE_TYPES.filter(({ value }) => on.includes(value)).map(({ label }) => label)
  return dots(
    `Up to ${plural(max_files, 'file')}`,
    `${max_size_mb} MB each`,
    [...names, ...other].join(', ') || 'any type',
  )
}

const PARTS = {
  name: {
    standard: ['first', 'last'],
    options: [
      { value: 'prefix', label: 'Title (Dr., Ms.)' },
      { value: 'first', label: 'First' },
      { value: 'middle', label: 'Middle' },
      { value: 'last', label: 'Last' },
      { value: 'suffix', label: 'Suffix (Jr.)' },
    ],
  },
  address: {
    standard: ['line1', 'city', 'state', 'postal'],
    options: [
      { value: 'line1', label: 'Street' },
      { value: 'line2', label: 'Apartment, suite' },
      { value: 'city', label: 'City' },
      { value: 'state', label: 'State' },
      { value: 'postal', label: 'ZIP code' },
      { value: 'country', label: 'Country' },
    ],
  },
}

export const hasParts = (element: FormElement): element is ElementOf<'name' | 'address'> =>
  element.type === 'name' || element.type === 'address'

export const partsOf = ({ type, parts }: ElementOf<'name' | 'address'>) => ({
  options: PARTS[type].options,
  ticked: parts ?? PARTS[type].standard,
})

/** In the order in which clients fill them in; never none. */
export const setPart = (spec: FormSpec, id: string, part: string, on: boolean): FormSpec =>
  changeElement(spec, id, (element) => {
    if (!hasParts(element)) return element
    const { options, ticked } = partsOf(element)
    const parts = options.map(({ value }) => value).filter((one) => (one === part ? on : ticked.includes(one as never)))
    return parts.length > 0 ? patched(element, { parts } as ElementPatch) : element
  })

export const otherOff = { allow_other: undefined, other_label: undefined, other_placeholder: undefined }
