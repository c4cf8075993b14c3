import { z } from 'zod'

import { isRecordObject, listOf, numberOrNull, oneOf, textOf, textOrNull, textsIn } from '#shared/values/read.ts'

// All that both processes know of each type of step. Its words and fields stand in the screens' table of the same name.

/** The statuses that a "Set status" step can give the submission. */
const STATUSES = ['new', 'open', 'contacted', 'closed', 'spam'] as const

const MAX_ADDRESSES = 20
const NAME_IN_SUBJECT = /\{\s*first_name\s*\}/i
const WEB_ADDRESS = /^https:\/\/[^\s/]+\.\S+$/i

/** Also the schema's rule, so that an address that the screens accept can always be saved. */
export const validEmail = (text: string): boolean => /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(text.trim())

/** Depends on the type of the step. Unknown fields stay as they are. */
export type StepData = Record<string, unknown>

/** The fields of a step's card that can show a problem. */
export type StepField = 'to' | 'subject' | 'body' | 'reply_to' | 'tag' | 'url' | 'from'
type Problem = string | null | false

interface StepRules {
  /** What the format accepts. */
  schema: z.ZodRawShape
  /** Gives each field the right kind, whatever is stored. */
  normal: (data: StepData) => StepData
  /** Texts that are stored trimmed, and those of them that are left out when empty. */
  trimmed?: readonly string[]
  optional?: readonly string[]
  /** What is missing or wrong, by field. */
  problems?: (data: StepData) => { [Field in StepField]?: Problem }
}

const filled = z.string().min(1)
const emailAddress = z.string().refine((text) => validEmail(text))
const contactField = z.enum(['name', 'first_name', 'last_name', 'display_name', 'email', 'phone'])

const isBlank = (value: unknown) => textOf(value).trim() === ''
const blankProblem = (value: unknown, problem: string) => isBlank(value) && problem

const withTexts =
  (...fields: string[]) =>
  (data: StepData): StepData => ({
    ...data,
    ...Object.fromEntries(fields.map((field) => [field, textOf(data[field])])),
  })

function addressesProblem(addresses: string[]): Problem {
  if (addresses.length === 0) return 'Add at least one email.'
  if (!addresses.every(validEmail)) return 'One of these isn’t an email address.'
  return addresses.length > MAX_ADDRESSES && 'Twenty emails at most.'
}

function replySubjectProblem(subject: unknown): Problem {
  if (isBlank(subject)) return 'Add a subject.'
  return (
    NAME_IN_SUBJECT.test(textOf(subject)) && 'Use {first_name} in the message only. The subject can use {practice}.'
  )
}

function webAddressProblem(url: string): Problem {
  if (url === '') return 'Add a web address.'
  return !(WEB_ADDRESS.test(url) && URL.canParse(url)) && 'Use a full address that starts with https://'
}

/** No screen shows it, so whoever edits a step that was stored without one couldn't add it. */
export const TEAM_EMAIL_BODY = 'You have a new secure inquiry in Kivo. Open Kivo to view.'

const RULES = {
  'action.email_notify': {
    schema: {
      to: z.array(emailAddress),
      subject: filled,
      mode: z.enum(['no_phi', 'include_fields']),
      body_template: filled,
      requested_fields: z.array(contactField).optional(),
    },
    normal: (data) => ({
      ...withTexts('subject')(data),
      body_template: textOrNull(data.body_template) ?? TEAM_EMAIL_BODY,
      to: Array.isArray(data.to) ? textsIn(data.to) : [textOrNull(data.to)].filter(Boolean),
      mode: data.mode === 'include_fields' ? 'include_fields' : 'no_phi',
    }),
    trimmed: ['subject'],
    problems: ({ to, subject }) => ({
      to: addressesProblem(textsIn(to)),
      subject: blankProblem(subject, 'Add a subject.'),
    }),
  },
  'action.email_autoreply': {
    schema: {
      from_name: z.string().optional(),
      subject: filled,
      body_template: filled,
      reply_to: emailAddress.optional(),
    },
    normal: withTexts('subject', 'body_template'),
    trimmed: ['subject', 'body_template', 'from_name', 'reply_to'],
    optional: ['from_name', 'reply_to'],
    problems: ({ subject, body_template, reply_to }) => ({
      subject: replySubjectProblem(subject),
      body: blankProblem(body_template, 'Add a message.'),
      reply_to: !!reply_to && !validEmail(textOf(reply_to)) && 'Enter an email address.',
    }),
  },
  'action.update_status': {
    schema: { status: z.enum(STATUSES) },
    normal: (data) => ({ ...data, status: oneOf(STATUSES, data.status) ?? 'closed' }),
  },
  'action.tag': {
    schema: { tag: filled },
    normal: withTexts('tag'),
    trimmed: ['tag'],
    problems: ({ tag }) => ({ tag: blankProblem(tag, 'Add a tag.') }),
  },
  'action.webhook_notify': {
    schema: { url: z.string().refine((url) => URL.canParse(url)) },
    normal: withTexts('url'),
    trimmed: ['url'],
    problems: ({ url }) => ({ url: webAddressProblem(textOf(url).trim()) }),
  },
  'action.sms': {
    schema: { to_field_id: z.string().optional(), body_template: filled },
    normal: withTexts('body_template'),
    problems: ({ body_template }) => ({ body: blankProblem(body_template, 'Add a message.') }),
  },
  'action.delay': {
    // 30 days at most.
    schema: { delay_minutes: z.number().min(1).max(43_200) },
    normal: (data) => ({ ...data, delay_minutes: Math.max(0, numberOrNull(data.delay_minutes) ?? 0) }),
  },
  'action.route': {
    schema: {
      rules: z.array(z.object({ field_id: filled, op: filled, value: z.string().optional() })).optional(),
    },
    normal: (data) => ({ ...data, rules: listOf(data.rules).filter(isRecordObject) }),
  },
  'action.create_prospect': {
    schema: {
      source: z.literal('form_submission'),
      mapping: z
        .object({ name_field_id: z.string(), email_field_id: z.string(), phone_field_id: z.string() })
        .partial()
        .optional(),
      default_status: z.enum(['new', 'open', 'contacted', 'closed']).optional(),
    },
    normal: (data) => ({ ...data, source: 'form_submission' }),
  },
} satisfies Record<string, StepRules>

export type StepType = keyof typeof RULES
export const STEP_RULES: Readonly<Record<StepType, StepRules>> = RULES

/** A newer service may store other types: those are shown, and can't be saved here. */
export const isStepType = (type: string): type is StepType => Object.hasOwn(RULES, type)
