/*
 * Checks the elements of a form spec, one schema for each element type. `element` and `input`
 * assemble a type's schema from shared keys and its own, and `elementSchema` picks among them by
 * `type`. The parsed result can differ from what went in: keys that a schema doesn't name are
 * dropped, and signature defaults are filled in. Code that goes on with the result therefore sees
 * only what is declared here.
 */
import { z } from 'zod'

import { ADVANCE_MAX, ADVANCE_MIN, BUFFERS, SLOT_LENGTHS, type SchedulingConfig } from '#shared/schedule/booking.ts'
import { FORM_VIDEO_LINK, VIDEO_LINK_MAX } from '#shared/schedule/videoLink.ts'

import {
  absoluteUrl,
  alignment,
  columnSpan,
  hexColor,
  nonEmpty,
  noteVariant,
  optionalFlag,
  optionalString,
  whole,
} from './schemaParts.ts'

const scalar = z.union([z.string(), z.number(), z.boolean()])

/**
 * `value` is optional because `exists` and `empty` compare with nothing. Operator and value are
 * checked separately, so `in` passes with a single scalar as well as with a list.
 */
export const conditionSchema = z.object({
  field: nonEmpty,
  op: z.enum(['equals', 'not_equals', 'in', 'not_in', 'gt', 'gte', 'lt', 'lte', 'contains', 'exists', 'empty']),
  value: z.union([scalar, z.array(scalar)]).optional(),
})

/**
 * The first match wins: an object with both `when` and `rules` is read as the single condition and
 * loses its `rules`. Groups hold conditions only, so they can't nest.
 */
export const visibilitySchema = z.union([
  z.object({ when: conditionSchema }),
  z.object({ logic: z.enum(['AND', 'OR']), rules: z.array(conditionSchema).min(1) }),
])

/**
 * The type parameter keeps `type` a literal such as "email" rather than any string, which lets the
 * union narrow to one element.
 */
const baseKeys = <Type extends string>(type: Type) => ({
  id: nonEmpty,
  type: z.literal(type),
  label: optionalString,
  hide_label: optionalFlag,
  helper_text: optionalString,
  layout: z
    .object({ span: z.object({ sm: columnSpan, md: columnSpan, lg: columnSpan }).partial().optional() })
    .optional(),
  visibility: visibilitySchema.optional(),
  analytics_key: optionalString,
})

/**
 * `default_value` may be left out but not null; `false`, 0 and an empty string pass.
 */
const inputKeys = {
  required: optionalFlag,
  default_value: z
    .unknown()
    .refine((value) => value !== null)
    .optional(),
  placeholder: optionalString,
  input_mode: optionalString,
  format: z
    .object({
      kind: z.enum(['none', 'email', 'phone', 'date', 'time', 'number']).optional(),
      country: optionalString,
      mask: optionalString,
      allow_incomplete: optionalFlag,
    })
    .optional(),
  transform: z
    .object({
      trim: optionalFlag,
      lowercase: optionalFlag,
      uppercase: optionalFlag,
      collapse_whitespace: optionalFlag,
      strip_chars: z.array(z.string()).optional(),
      strip_non_digits: optionalFlag,
      normalize_phone_e164: optionalFlag,
    })
    .optional(),
  validation: z
    .object({
      kind: z.enum(['email', 'phone', 'regex', 'len', 'range']),
      required: optionalFlag,
      min_len: whole(0).optional(),
      max_len: whole(0).optional(),
      min: z.number().optional(),
      max: z.number().optional(),
      pattern: optionalString,
      messages: z
        .object({
          required: optionalString,
          min_len: optionalString,
          max_len: optionalString,
          pattern: optionalString,
          min: optionalString,
          max: optionalString,
          invalid: optionalString,
        })
        .optional(),
    })
    .optional(),
}

/**
 * Keys in `own` replace shared ones of the same name, which is how `pdf_document` makes the
 * otherwise optional `label` mandatory.
 */
const element = <Type extends string, Own extends z.ZodRawShape>(type: Type, own: Own) =>
  z.object(baseKeys(type)).extend(own)
/**
 * `own` comes last here too, so the signature's `required`, true by default, replaces the optional
 * flag.
 */
const input = <Type extends string, Own extends z.ZodRawShape>(type: Type, own: Own) =>
  element(type, inputKeys).extend(own)

/**
 * Only the number of options is checked, not whether their values differ.
 */
const options = (atLeast: number) => z.array(z.object({ value: z.string(), label: optionalString })).min(atLeast)
const optionsLayout = z.enum(['vertical', 'horizontal']).optional()

/**
 * The defaults apply only inside a config that is present: `{}` gets "Typed name", "Date", "today"
 * and editable dates, while an element without `signature_config` stays without one.
 */
const signatureConfig = z.object({
  name_label: nonEmpty.default('Typed name'),
  date_label: nonEmpty.default('Date'),
  statement_text: optionalString,
  default_date: z.enum(['today', 'none']).default('today'),
  allow_date_edit: z.boolean().default(true),
  mode: z.enum(['type', 'draw', 'both']).optional(),
  draw_placeholder: optionalString,
  stroke_color: optionalString,
  stroke_width: z.number().optional(),
})

/** Only the shape: the booking settings check that the hours make sense. */
const clockTime = z.string().regex(/^\d\d:\d\d$/)

/**
 * The annotation makes the compiler compare this schema with `SchedulingConfig`, so a change to
 * either that doesn't fit the other fails the type check. Input and output are the same type,
 * hence no defaults here. With `exactOptional` a key may be missing, but not present as
 * `undefined`; only `video_link` may also be null.
 */
const schedulingConfig: z.ZodType<SchedulingConfig, SchedulingConfig> = z.object({
  clinician_sub: z.string().exactOptional(),
  slot_duration_minutes: z.literal(SLOT_LENGTHS),
  buffer_minutes: z.literal(BUFFERS),
  advance_days_min: z.literal(ADVANCE_MIN),
  advance_days_max: z.literal(ADVANCE_MAX),
  weekly_hours: z.array(z.object({ day: whole(0, 6), start_time: clockTime, end_time: clockTime })).min(1),
  blocked_dates: z.array(z.string()).exactOptional(),
  timezone: nonEmpty,
  display_timezone: z.enum(['practice', 'client']).exactOptional(),
  modality_options: z.array(z.enum(['in_person', 'virtual', 'phone'])).exactOptional(),
  clinician_subs: z.array(z.string()).exactOptional(),
  max_per_slot: whole(1, 20).exactOptional(),
  waitlist_enabled: z.boolean().exactOptional(),
  reminder_hours_before: z.array(z.number()).exactOptional(),
  accent_color: z.string().exactOptional(),
  calendar_line_id: nonEmpty.max(128).exactOptional(),
  hours_source: z.enum(['practice', 'own']).exactOptional(),
  video_link: z.string().max(VIDEO_LINK_MAX).regex(FORM_VIDEO_LINK).nullable().exactOptional(),
})

/**
 * An unknown `type` is refused, and a known one is checked against its own schema alone.
 * `subscribe` is built with `element`, so it has its own `required` and `placeholder` but no
 * `format`, `transform` or `validation`. A section's `children` are strings rather than nested
 * elements, which keeps the schema free of recursion; whether they match an existing element isn't
 * checked here. A new element type needs an entry in this list before a form that holds it can
 * pass.
 */
export const elementSchema = z.discriminatedUnion('type', [
  input('text', {}),
  input('textarea', { rows: whole(2).optional() }),
  input('email', {}),
  input('phone', {}),
  input('number', { step: z.number().optional() }),
  input('date', {}),
  input('time', {}),
  input('select', { options: options(1) }),
  input('radio', { options: options(1), options_layout: optionsLayout }),
  input('segmented', { options: options(2), options_layout: optionsLayout }),
  input('checkbox', {}),
  input('checkbox_group', {
    options: options(1),
    selection: z.enum(['multi', 'single']).optional(),
    allow_other: optionalFlag,
    other_label: nonEmpty.max(80).optional(),
    other_placeholder: z.string().max(120).optional(),
    options_layout: optionsLayout,
  }),
  input('toggle', {}),
  input('consent', { links: z.array(z.object({ label: nonEmpty, href: absoluteUrl })).optional() }),
  input('signature', { required: z.boolean().default(true), signature_config: signatureConfig.optional() }),
  input('name', { parts: z.array(z.enum(['first', 'middle', 'last', 'prefix', 'suffix'])).optional() }),
  input('address', { parts: z.array(z.enum(['line1', 'line2', 'city', 'state', 'postal', 'country'])).optional() }),
  input('file', {
    feature_flag: z.literal('attachments').optional(),
    accept: z.array(z.string()).optional(),
    max_files: whole(1).optional(),
    max_size_mb: whole(1).optional(),
  }),
  input('scheduling', { feature_flag: z.literal('scheduling').optional(), scheduling_config: schedulingConfig }),
  element('subscribe', {
    list_id: z.string().max(128),
    label: z.string().max(500),
    input: z.enum(['email', 'checkbox', 'phone']).optional(),
    placeholder: z.string().max(200).optional(),
    required: optionalFlag,
    email_field_id: nonEmpty.optional(),
    list_name: z.string().max(120).optional(),
    show_consent: optionalFlag,
    mode: z.enum(['checkbox', 'submit']).optional(),
  }),
  element('heading', { text: nonEmpty, level: whole(1, 4).optional(), align: alignment.optional() }),
  element('paragraph', { text: nonEmpty, align: alignment.optional() }),
  element('section', {
    title: optionalString,
    children: z.array(z.string()),
    layout_mode: z.enum(['section', 'row']).optional(),
    collapsible: optionalFlag,
    collapsed: optionalFlag,
  }),
  element('divider', { variant: z.enum(['line', 'space']).optional() }),
  element('spacer', { size: whole(0).optional() }),
  element('callout', {
    variant: noteVariant,
    text: nonEmpty,
    background_color: hexColor.optional(),
    border_color: hexColor.optional(),
    border_width: whole(0).optional(),
    border_sides: z.array(z.enum(['top', 'right', 'bottom', 'left'])).optional(),
    radius: whole(0, 64).optional(),
    font_size: whole(8, 64).optional(),
    font_weight: whole(100, 900).optional(),
    underline: optionalFlag,
    italic: optionalFlag,
  }),
  element('html_sanitized', { html: nonEmpty }),
  element('pdf_document', {
    label: nonEmpty,
    file_name: nonEmpty,
    blob_id: optionalString,
    url: optionalString,
    size_bytes: whole(0).optional(),
    require_acknowledgment: optionalFlag,
    local_path: optionalString,
  }),
  element('captcha', {
    feature_flag: z.literal('captcha').optional(),
    provider: z.enum(['recaptcha', 'hcaptcha']).optional(),
    site_key: optionalString,
  }),
])
