/*
 * Builds what the builder adds for a palette item: a single element, an empty row, or a ready-made
 * block of questions. `newElements` chooses by variant and key, and each element gets its own id
 * as it is made. Fields are made before their row, because the row refers to them by id. The
 * result lists every new element in `add` but only the outermost ones in `roots`, so a row's
 * fields aren't placed a second time beside it.
 */
import { buildElement, newElementId } from '#shared/formspec/elementTypes.ts'
import type { ElementOf, ElementType, FormElement } from '#shared/formspec/formSpec.ts'
import { recordOf, textOr } from '#shared/values/read.ts'

import type { NewElements } from './refusal.ts'
import { spanFor, withSpan, type Width } from './widths.ts'

export interface PaletteItem {
  key: string
  type: ElementType
  variant?: string
}

export const newId = (prefix = 'q'): string => newElementId(prefix)

/**
 * Three types share this object, which is one reason why `make` clones its fields.
 */
const CHOICE_QUESTION = {
  label: 'Question',
  options: [
    { value: 'choice_1', label: 'Choice 1' },
    { value: 'choice_2', label: 'Choice 2' },
  ],
}

/** Laid over the catalogue's defaults. */
const STARTING_VALUES: { [Type in ElementType]?: Partial<ElementOf<Type>> } = {
  text: { label: 'Question', placeholder: '' },
  textarea: { label: 'Question', placeholder: '' },
  radio: CHOICE_QUESTION,
  checkbox_group: CHOICE_QUESTION,
  select: CHOICE_QUESTION,
  date: { label: 'Date' },
  time: { label: 'Time' },
  checkbox: { label: 'Checkbox' },
  toggle: { label: 'Yes or no question' },
  consent: { label: 'I agree to the terms', required: true },
  number: { label: 'Number' },
  name: { label: 'Name', required: true },
  phone: { label: 'Phone' },
  email: { label: 'Email' },
  address: { label: 'Address' },
  signature: { label: 'Signature', required: true },
  pdf_document: { label: 'Please read and accept', file_name: '', require_acknowledgment: true },
  file: { label: 'File or photo' },
  scheduling: { label: 'Pick a time', required: true },
  subscribe: {
    list_id: '',
    input: 'email',
    label: 'By subscribing you agree to get emails from {practice}. Unsubscribe anytime.',
    placeholder: 'Your email',
    required: true,
  },
  heading: { text: 'Heading', level: 2 },
  paragraph: { text: 'Text' },
  callout: { variant: 'info', text: 'A note for clients' },
  divider: { variant: 'line' },
  spacer: { size: 24 },
  html_sanitized: { html: '<p>Text</p>' },
  section: { title: 'Section', children: [], layout_mode: 'section', collapsible: false, collapsed: false },
}

/** The words of a new element, which the practice replaces. */
export function startingText({ type }: FormElement): string | undefined {
  // Reads the table and not the element, so the answer is the starting wording even after the
  // element was edited. A type with none of the three members, such as a divider, gives undefined.
  const { label, text, title } = recordOf(STARTING_VALUES[type])
  return textOr(label ?? text ?? title, undefined)
}

/**
 * Without the clone, new elements would share the nested options of the table, and a change to one
 * could reach the others. The id comes after the spread, so the fields can't override it.
 */
const make = <Type extends ElementType>(type: Type, fields: Partial<ElementOf<Type>> | undefined): FormElement =>
  buildElement(type, { ...structuredClone(fields), id: newId() } as Partial<ElementOf<Type>>)

const question = <Type extends ElementType>(type: Type, fields: Partial<ElementOf<Type>>, width: Width) =>
  withSpan(make(type, fields), width)

/**
 * Children are listed by id only, so the caller has to add the fields themselves as well. The
 * empty title replaces the table's `Section`.
 */
const rowOf = (fields: FormElement[]): FormElement =>
  buildElement('section', {
    ...STARTING_VALUES.section,
    id: newId('row'),
    title: '',
    children: fields.map(({ id }) => id),
    layout_mode: 'row',
    layout: { span: spanFor('full') },
  })

const newElementBare = ({ type, variant }: PaletteItem): FormElement =>
  type === 'section' && variant === 'row' ? rowOf([]) : make(type, STARTING_VALUES[type])

function newElement(item: PaletteItem): FormElement {
  const element = newElementBare(item)
  // A row brings its own layout, which must stay. Elements without one start at full width.
  return element.layout ? element : withSpan(element, 'full')
}

/** `select` is the id that the builder selects afterwards. */
type Added = NewElements & { select: string }

function block(first: FormElement, second: FormElement, ...below: FormElement[]): Added {
  const row = rowOf([first, second])
  // The two fields are left out of `roots` because they belong to the row. The first field is
  // selected, not the row around it.
  return { add: [row, first, second, ...below], roots: [row, ...below].map(({ id }) => id), select: first.id }
}

const VISIT_REASONS = [
  { value: 'consultation', label: 'Consultation' },
  { value: 'follow_up', label: 'Follow-up' },
  { value: 'other', label: 'Other' },
]

export function newElements(item: PaletteItem): Added {
  // Blocks are recognised by their variant alone, before the item's type is looked at.
  if (item.variant === 'block_contact') {
    return block(question('email', { label: 'Email' }, 'half'), question('phone', { label: 'Phone' }, 'half'))
  }
  if (item.variant === 'block_appointment') {
    return block(
      question('date', { label: 'Preferred date' }, 'half'),
      question('time', { label: 'Preferred time' }, 'half'),
      question('select', { label: 'Reason for the visit', options: VISIT_REASONS }, 'full'),
    )
  }
  const element = newElement(item)
  // This goes by the item's key, not its type, so a heading picked under another key comes without
  // the paragraph. Both elements are roots, and the heading is the one selected.
  const add = item.key === 'heading' ? [element, question('paragraph', { text: 'Text' }, 'full')] : [element]
  return { add, roots: add.map(({ id }) => id), select: element.id }
}
