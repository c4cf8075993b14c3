// The types of a form and its look. They follow from the schemas, which importing this file does not load.
import type { z } from 'zod'

import type { conditionSchema, elementSchema, visibilitySchema } from './elementSchema.ts'
import type { formSpecSchema } from './formSpecSchema.ts'
import type { themeSpecSchema } from './themeSpecSchema.ts'

export type FormSpec = z.input<typeof formSpecSchema>
export type FormKind = FormSpec['kind']
export type FormLayout = FormSpec['layout']
export type FormStates = FormSpec['states']
export type Disclaimer = FormStates['default']['disclaimers'][number]
export type SuccessAction = FormStates['success']['actions'][number]

export type FormElement = z.input<typeof elementSchema>
export type ElementType = FormElement['type']
export type ElementOf<Type extends ElementType> = Extract<FormElement, { type: Type }>
export type SectionElement = ElementOf<'section'>
export type ChoiceElement = ElementOf<'select' | 'radio' | 'segmented' | 'checkbox_group'>
export type ChoiceOption = ChoiceElement['options'][number]
/** The elements that may carry `required`, `placeholder`, `format` and `validation`. */
export type InputElement = Exclude<FormElement, ElementOf<ContentType | 'pdf_document' | 'subscribe'>>
type ContentType = 'heading' | 'paragraph' | 'section' | 'divider' | 'spacer' | 'callout' | 'html_sanitized' | 'captcha'

export type Condition = z.input<typeof conditionSchema>
export type Visibility = z.input<typeof visibilitySchema>

/** The look panel writes more keys for callouts than the schema lists. They pass, and a checked copy loses them. */
export type CalloutLook = Pick<
  ElementOf<'callout'>,
  'radius' | 'background_color' | 'border_color' | 'border_width' | 'border_sides' | 'font_size'
>

type CheckedTheme = z.input<typeof themeSpecSchema>
export type ThemeSpec = Omit<CheckedTheme, 'components'> & {
  components?:
    | (Omit<NonNullable<CheckedTheme['components']>, 'callout'> & { callout?: CalloutLook | undefined })
    | undefined
}
