/*
 * Describes a whole form as a schema: layout, elements, submission and the texts for each state.
 * The parts are built first and joined in formSpecSchema, which also gives the static types of a
 * form. validateFormSpec returns a result with either data or an error and doesn't throw on bad
 * input, so callers have to look at which one they got.
 */
import { z } from 'zod'

import { elementSchema } from './elementSchema.ts'
import { absoluteUrl, columnSpan, nonEmpty, noteVariant, optionalFlag, optionalString, whole } from './schemaParts.ts'

const layout = z.object({
  grid: z.object({
    columns: whole(1),
    gap: whole(0),
    gaps: z.object({ row: whole(0), column: whole(0) }).optional(),
    breakpoints: z.object({ sm: whole(0), md: whole(0), lg: whole(0) }),
  }),
  defaults: z.object({ span: z.object({ sm: columnSpan, md: columnSpan, lg: columnSpan }) }),
})

const submission = z.object({
  submit_label: nonEmpty,
  submitting_label: optionalString,
  disable_on_submit: z.boolean(),
  prevent_double_submit_ms: whole(0).optional(),
  inline_submit: optionalFlag,
})

const disclaimer = z.object({
  id: nonEmpty,
  variant: noteVariant,
  text: nonEmpty,
  show_when: z.enum(['always', 'contact_only', 'secure_intake_only']),
})

/**
 * `type` picks the one shape to check against, so a link without an href is reported as a missing
 * href and not as a failure of all three shapes.
 */
const successAction = z.discriminatedUnion('type', [
  z.object({ type: z.literal('reset_form'), label: nonEmpty }),
  z.object({ type: z.literal('link'), label: nonEmpty, href: absoluteUrl }),
  z.object({ type: z.literal('close'), label: nonEmpty }),
])

/**
 * The header title may be blank, as it is in a new form, but the success and error states need a
 * title and a message. An empty list of disclaimers or actions passes.
 */
const states = z.object({
  default: z.object({
    header: z.object({ title: z.string(), description: optionalString }),
    disclaimers: z.array(disclaimer),
  }),
  validation: z.object({
    show_error_summary: z.boolean(),
    error_summary_title: optionalString,
    error_summary_position: z.enum(['top', 'bottom']),
    field_error_behavior: z.enum(['inline', 'tooltip']),
  }),
  submitting: z.object({ disable_inputs: z.boolean(), show_spinner: z.boolean(), message: optionalString }),
  success: z.object({
    mode: z.enum(['replace_form', 'inline', 'modal']),
    title: nonEmpty,
    message: nonEmpty,
    actions: z.array(successAction),
  }),
  submit_error: z.object({
    mode: z.enum(['inline_banner', 'modal', 'replace_form']),
    title: nonEmpty,
    message: nonEmpty,
    retry_label: optionalString,
    show_support_hint: z.boolean(),
    support_hint: optionalString,
  }),
})

/** Ids are not resolved here: readers cope with duplicates and with references to nothing. */
export const formSpecSchema = z.object({
  schema_version: z.literal(1),
  id: nonEmpty,
  name: nonEmpty,
  kind: z.enum(['contact', 'secure_intake']),
  layout,
  elements: z.array(elementSchema),
  submission,
  states,
})

/** The checked copy has lost unknown keys. To keep them, go on with the original. */
export const validateFormSpec = (payload: unknown) => formSpecSchema.safeParse(payload)
