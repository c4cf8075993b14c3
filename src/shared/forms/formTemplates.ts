import type { FormElement, FormKind, FormSpec, ThemeSpec } from '#shared/formspec/formSpec.ts'

/** `source` is the category's name in the catalogue's own files. */
export const TEMPLATE_CATEGORIES = [
  { key: 'website', label: 'Website and scheduling', source: 'Website & Scheduling' },
  { key: 'intake', label: 'Intake and onboarding', source: 'Intake & Onboarding' },
  { key: 'screening', label: 'Clinical screening', source: 'Clinical Screening (Structure)' },
  { key: 'admin', label: 'Admin and billing', source: 'Administrative & Billing' },
  { key: 'ongoing', label: 'Ongoing treatment', source: 'Ongoing Treatment' },
  { key: 'discharge', label: 'Discharge', source: 'Discharge & Transitions' },
  { key: 'specialty', label: 'Specialty', source: 'Specialty Workflows' },
] as const

type Category = (typeof TEMPLATE_CATEGORIES)[number]
export type TemplateCategory = Category['key']
export type CategorySource = Category['source']

export interface TemplateSummary {
  id: string
  name: string
  description: string | null
  category: TemplateCategory
  kind: FormKind
  version: number
}

export interface FormTemplate extends TemplateSummary {
  form_spec: FormSpec
  theme_spec: ThemeSpec
}

/** Stands for the empty form, which the catalogue doesn't hold. */
export const BLANK_TEMPLATE_ID = 'blank'

const BLANK = /\[(?:amount|number|means of payment|name and credentials of the supervisor)\]/

/** The first thing that a template leaves to the practice, such as "[amount]", and nobody has filled in yet. */
export const blankIn = (element: FormElement): string | undefined => BLANK.exec(JSON.stringify(element))?.[0]

export const isTemplateId = (value: unknown): value is string =>
  typeof value === 'string' && /^[a-z0-9][a-z0-9-]{0,79}$/.test(value)

export const categoryFromSource = (source?: unknown): TemplateCategory =>
  TEMPLATE_CATEGORIES.find((one) => one.source === source || one.key === source)?.key ?? 'website'
