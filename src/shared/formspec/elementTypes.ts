/*
 * Keeps one table of form element types and derives from it what callers ask about a type: its
 * role, its names and its default values. The table is keyed by ElementType, so the compiler
 * refuses a type without a row and defaults that don't fit their type. The role sets, KIND_LABEL
 * and the catalogue are computed once on import, so the table has to stand above them.
 * buildElement takes its defaults from the catalogue and copies them, because rows share nested
 * values.
 */
import type { ChoiceElement, ElementOf, ElementType, FormElement, SectionElement } from './formSpec.ts'

/** The value of the "Other" choice. Its words are the part "other". */
export const OTHER_VALUE = '__other__'

const REQUIRED_MESSAGE = 'This field is required.'

/**
 * `as const` keeps 'email' a literal type; widened to string it would no longer fit the union of
 * formats. Spread after OPTIONAL, as the email row does, the result leaves `required` and
 * `helper_text` as they were.
 */
export const withEmailDefaults = () => ({
  input_mode: 'email',
  format: { kind: 'email' as const },
  transform: { trim: true, lowercase: true, collapse_whitespace: true },
  validation: {
    kind: 'email' as const,
    messages: { required: REQUIRED_MESSAGE, invalid: 'Enter a valid email address.' },
  },
})

/**
 * The mask is added for US and CA only. With 'GB' the `&&` gives false, and spreading false adds
 * no key, so `format` holds just kind and country.
 */
export const withPhoneDefaults = (country: string) => ({
  input_mode: 'tel',
  format: { kind: 'phone' as const, country, ...(['US', 'CA'].includes(country) && { mask: '(###) ###-####' }) },
  transform: { strip_non_digits: true, normalize_phone_e164: true },
  validation: {
    kind: 'phone' as const,
    messages: { required: REQUIRED_MESSAGE, invalid: 'Enter a valid phone number.' },
  },
})

/**
 * One row of the table. `Type` ties the defaults to the element of that type; `id` and `type` are
 * left out because buildElement supplies them.
 */
interface TypeRow<Type extends ElementType> {
  /** The builder's name for the type. */
  kindLabel: string
  /** `content` is no question. A `step` is a question that no condition may test. */
  role: 'content' | 'step' | 'field' | 'choice' | 'yesNo'
  /** The catalogue's name for the type. */
  label: string
  category: 'structural' | 'input' | 'composite' | 'advanced'
  /**
   * Without it the catalogue uses the type itself as the icon, so 'heading' gets 'heading'. Only
   * html_sanitized sets its own.
   */
  icon?: string
  defaults: Omit<ElementOf<Type>, 'id' | 'type'>
}

const OPTIONAL = { required: false, helper_text: '' }
const NUMERIC = { ...OPTIONAL, input_mode: 'numeric' }
/**
 * The rows for select, radio, segmented and checkbox_group all point at this one array, with
 * option_1 and option_2. Changing it in place would change the defaults of all four.
 */
const options = [1, 2].map((number) => ({ value: `option_${number}`, label: `Option ${number}` }))

// oxfmt-ignore
const ELEMENT_TYPES: { [Type in ElementType]: TypeRow<Type> } = {
  heading: { kindLabel: 'Heading', role: 'content', label: 'Heading', category: 'structural',
    defaults: { text: 'Section heading', level: 2, align: 'left' } },
  paragraph: { kindLabel: 'Text', role: 'content', label: 'Paragraph', category: 'structural',
    defaults: { text: 'Paragraph text' } },
  section: { kindLabel: 'Section', role: 'content', label: 'Section', category: 'structural',
    defaults: { title: 'Section', children: [], layout_mode: 'section', collapsible: false, collapsed: false } },
  divider: { kindLabel: 'Divider', role: 'content', label: 'Divider', category: 'structural',
    defaults: { variant: 'line' } },
  spacer: { kindLabel: 'Space', role: 'content', label: 'Spacer', category: 'structural',
    defaults: { size: 16 } },
  callout: { kindLabel: 'Note', role: 'content', label: 'Callout', category: 'structural',
    defaults: { variant: 'info', text: 'Helpful information.' } },
  html_sanitized: { kindLabel: 'HTML', role: 'content', label: 'HTML', category: 'advanced', icon: 'code',
    defaults: { html: '<p>Safe HTML</p>' } },
  text: { kindLabel: 'Short answer', role: 'field', label: 'Text', category: 'input',
    defaults: { label: 'Text field', ...OPTIONAL, input_mode: 'text' } },
  textarea: { kindLabel: 'Long answer', role: 'field', label: 'Textarea', category: 'input',
    defaults: { label: 'Long response', rows: 4, ...OPTIONAL } },
  email: { kindLabel: 'Email', role: 'field', label: 'Email', category: 'input',
    defaults: { label: 'Email', ...OPTIONAL, ...withEmailDefaults() } },
  phone: { kindLabel: 'Phone', role: 'field', label: 'Phone', category: 'input',
    defaults: { label: 'Phone', ...OPTIONAL, ...withPhoneDefaults('US') } },
  number: { kindLabel: 'Number', role: 'field', label: 'Number', category: 'input',
    defaults: { label: 'Number', ...NUMERIC, format: { kind: 'number' },
      validation: { kind: 'range', messages: { invalid: 'Enter a valid number.' } } } },
  date: { kindLabel: 'Date', role: 'field', label: 'Date', category: 'input',
    defaults: { label: 'Date', ...NUMERIC, format: { kind: 'date' } } },
  time: { kindLabel: 'Time', role: 'field', label: 'Time', category: 'input',
    defaults: { label: 'Time', ...NUMERIC, format: { kind: 'time' } } },
  select: { kindLabel: 'Dropdown', role: 'choice', label: 'Select', category: 'input',
    defaults: { label: 'Select', options } },
  radio: { kindLabel: 'One choice', role: 'choice', label: 'Radio', category: 'input',
    defaults: { label: 'Radio', options } },
  segmented: { kindLabel: 'One choice', role: 'choice', label: 'Segmented', category: 'input',
    defaults: { label: 'Segmented', options } },
  checkbox: { kindLabel: 'Checkbox', role: 'yesNo', label: 'Checkbox', category: 'input',
    defaults: { label: 'Checkbox', ...OPTIONAL } },
  checkbox_group: { kindLabel: 'Several choices', role: 'choice', label: 'Checkbox group', category: 'input',
    defaults: { label: 'Select options', selection: 'multi', allow_other: false, other_label: 'Other',
      other_placeholder: 'Please specify', options } },
  toggle: { kindLabel: 'Yes or no', role: 'yesNo', label: 'Toggle', category: 'input',
    defaults: { label: 'Toggle', ...OPTIONAL } },
  consent: { kindLabel: 'Consent', role: 'yesNo', label: 'Consent', category: 'input',
    defaults: { label: 'I agree', links: [] } },
  signature: { kindLabel: 'Signature', role: 'field', label: 'Signature', category: 'composite',
    defaults: { label: 'Signature', required: true,
      signature_config: { name_label: 'Typed name', date_label: 'Date', default_date: 'today', allow_date_edit: true } } },
  name: { kindLabel: 'Name', role: 'field', label: 'Name', category: 'composite',
    defaults: { label: 'Full name', parts: ['first', 'last'] } },
  address: { kindLabel: 'Address', role: 'field', label: 'Address', category: 'composite',
    defaults: { label: 'Address', parts: ['line1', 'line2', 'city', 'state', 'postal'] } },
  file: { kindLabel: 'File or photo', role: 'field', label: 'File', category: 'advanced',
    defaults: { label: 'Attachment', feature_flag: 'attachments', max_files: 1, max_size_mb: 10 } },
  captcha: { kindLabel: 'Check', role: 'content', label: 'Captcha', category: 'advanced',
    defaults: { feature_flag: 'captcha', provider: 'recaptcha' } },
  scheduling: { kindLabel: 'Booking calendar', role: 'step', label: 'Scheduling', category: 'advanced',
    defaults: { label: 'Select a time', feature_flag: 'scheduling', scheduling_config: {
      slot_duration_minutes: 45, buffer_minutes: 15, advance_days_min: 1, advance_days_max: 30,
      weekly_hours: [1, 2, 3, 4, 5].map((day) => ({ day, start_time: '09:00', end_time: '17:00' })),
      // Whoever adds the step to a form puts the practice's zone here.
      timezone: 'America/Chicago' } } },
  pdf_document: { kindLabel: 'Read and accept a PDF', role: 'step', label: 'PDF Document', category: 'advanced',
    defaults: { label: 'PDF Document', file_name: 'document.pdf', require_acknowledgment: false } },
  subscribe: { kindLabel: 'Subscribe', role: 'step', label: 'Subscribe', category: 'input',
    defaults: { input: 'email', label: 'By subscribing you agree to get emails from {practice}. Unsubscribe anytime.',
      placeholder: 'Your email', required: true, list_id: '' } },
}

/**
 * Looks at the table's own keys, so an inherited name such as 'toString' is refused, which the
 * `in` operator would let through.
 */
export const isElementType = (type: unknown): type is ElementType =>
  typeof type === 'string' && Object.hasOwn(ELEMENT_TYPES, type)

/**
 * Object.keys gives plain strings, and the guard types them without a cast. The order is that of
 * the rows and carries over to the catalogue.
 */
const TYPES = Object.keys(ELEMENT_TYPES).filter(isElementType)

/**
 * The set is typed by string, so that a type read from a stored form can be looked up without
 * narrowing it first.
 */
const typesWith = (...roles: TypeRow<ElementType>['role'][]): ReadonlySet<string> =>
  new Set(TYPES.filter((type) => roles.includes(ELEMENT_TYPES[type].role)))

const STRUCTURAL = typesWith('content')
export const CONTROL_TYPES = typesWith('field', 'choice', 'yesNo')
export const CHOICE = typesWith('choice')
export const BOOLEAN = typesWith('yesNo')

/** Stored forms are not checked, so a type may be unknown. */
export const KIND_LABEL: Readonly<Partial<Record<string, string>>> = Object.fromEntries(
  TYPES.map((type) => [type, ELEMENT_TYPES[type].kindLabel]),
)

type Maybe = FormElement | null | undefined

/**
 * Tests for absence from a set, so an unknown type counts as a question although isControl says
 * false for it. Scheduling, pdf_document and subscribe also are questions but not controls.
 */
export const isQuestion = (element: FormElement): boolean => !STRUCTURAL.has(element.type)
/**
 * null and undefined give false here and in the checks below, so the result of a failed lookup can
 * be passed straight in.
 */
export const isControl = (element: Maybe): boolean => CONTROL_TYPES.has(element?.type ?? '')
export const isChoice = (element: Maybe): element is ChoiceElement => CHOICE.has(element?.type ?? '')
export const isSection = (element: Maybe): element is SectionElement => element?.type === 'section'
export const isRow = (element: Maybe): boolean => isSection(element) && element.layout_mode === 'row'
/**
 * A section with no layout_mode is plain too, since only 'row' makes a row.
 */
export const isPlainSection = (element: Maybe): boolean => isSection(element) && !isRow(element)

/**
 * The copy is shallow: `defaultProps` is a new object, but lists and objects inside it are still
 * those of the table. Treat the entries as read-only and get new elements from buildElement.
 */
export const elementCatalog = TYPES.map((type) => {
  const { label, icon = type, category, defaults } = ELEMENT_TYPES[type]
  return { type, label, icon, category, defaultProps: { ...defaults, type } }
})

const getCatalogEntry = (type: string) => elementCatalog.find((entry) => entry.type === type)

export function newElementId(prefix = 'el'): string {
  // Math.floor gives a whole number from 0 to 35, which base 36 writes as one character: 10 is
  // 'a', 35 is 'z'. Eight of them allow about 2.8 trillion ids. Uniqueness rests on chance, as the
  // ids already in a form are not consulted.
  const digits = Array.from({ length: 8 }, () => Math.floor(Math.random() * 36).toString(36))
  return `${prefix}_${digits.join('')}`
}

export function buildElement<Type extends ElementType>(
  type: Type,
  overrides: Partial<ElementOf<Type>> = {},
): ElementOf<Type> {
  const entry = getCatalogEntry(type)
  // The parameter type rules this out, but a cast value can still get here.
  if (!entry) throw new Error(`Unknown element type: ${type}`)
  // The order decides who wins. An id in `overrides` replaces the new one, and `type` comes last
  // so that overrides can't change it. The merge is shallow: a passed scheduling_config replaces
  // the whole default one, and a key passed as undefined replaces its default too. Without the
  // clone, an edit to one element's options would show up in the next element built.
  return { id: newElementId(), ...structuredClone(entry.defaultProps), ...overrides, type } as ElementOf<Type>
}
