// The block format of the e-mails that practices write, which the service renders, and the rules of their one-line texts.
// Both processes check against these.
import { z } from 'zod'

/** All lengths count UTF-16 code units, as the service does. */
export const BLOCK_SPEC_LIMITS = {
  maxBlocks: 60,
  maxSpecBytes: 65_536,
  headingChars: 150,
  textBlockChars: 5000,
  buttonLabelChars: 40,
  altMinChars: 1,
  altMaxChars: 150,
  fallbackChars: 40,
  urlChars: 2048,
  maxRunsPerBlock: 200,
  maxImageWidth: 600,
} as const
const LIMITS = BLOCK_SPEC_LIMITS

export const BLOCK_FIELDS = [
  'first_name',
  'practice_name',
  'practice_phone',
  'practice_address',
  'appointment_date',
  'appointment_time',
  'clinician_name',
  'your_name',
] as const
export type BlockField = (typeof BLOCK_FIELDS)[number]

export const BLOCK_FIELD_LABELS: Record<BlockField, string> = {
  first_name: 'First name',
  practice_name: 'Practice name',
  practice_phone: 'Practice phone',
  practice_address: 'Office address',
  appointment_date: 'Appointment date',
  appointment_time: 'Appointment time',
  clinician_name: 'Clinician',
  your_name: 'Your name',
}

/** What a newly inserted field says for a client without a value. */
export const DEFAULT_FALLBACK: Partial<Record<BlockField, string>> = {
  first_name: 'there',
  practice_name: 'our practice',
  clinician_name: 'your clinician',
  your_name: 'the team',
}

/** The fields that a client may lack a value for; previews can leave them empty. */
export const CLIENT_DETAIL_FIELDS = ['first_name', 'appointment_date', 'appointment_time', 'clinician_name'] as const

export type ClientDetailField = (typeof CLIENT_DETAIL_FIELDS)[number]

export const BLOCK_LINK_FIELDS = ['booking_link', 'forms_link'] as const
export type BlockLinkField = (typeof BLOCK_LINK_FIELDS)[number]

export const BLOCK_LINK_FIELD_LABELS: Record<BlockLinkField, string> = {
  booking_link: 'Booking link',
  forms_link: 'Forms link',
}

export const BLOCK_FONTS = ['sans', 'serif', 'verdana'] as const
export type BlockFont = (typeof BLOCK_FONTS)[number]

export const BLOCK_IMAGE_ID_PATTERN = /^[0-9a-f]{64}$/

const UNSAFE_URL_CHARS = /[\s\p{Cc}\u200b-\u200f\u202a-\u202e\u2066-\u2069]/u
const FIELD_IN_URL = /\{\{|\}\}|\{[a-z_]+\}|%7b%7b|%7d%7d/i
const LINK_PROTOCOLS = ['https:', 'mailto:', 'tel:']

/** Whether a link in an e-mail may lead there. The address is then kept exactly as typed. */
export function isSafeLinkUrl(value: unknown): boolean {
  if (typeof value !== 'string' || value.length > LIMITS.urlChars) return false
  if (UNSAFE_URL_CHARS.test(value) || FIELD_IN_URL.test(value) || !URL.canParse(value)) return false
  const { protocol, hostname, username, password } = new URL(value)
  return LINK_PROTOCOLS.includes(protocol) && (protocol !== 'https:' || (!!hostname && !username && !password))
}

export const LINK_ERROR = 'Use a link that starts with https://'

const link = z.discriminatedUnion('kind', [
  z.strictObject({ kind: z.literal('url'), url: z.string().refine(isSafeLinkUrl, 'unsafe_url') }),
  z.strictObject({ kind: z.literal('field'), name: z.enum(BLOCK_LINK_FIELDS) }),
])

const fieldRun = z.strictObject({
  t: z.literal('field'),
  name: z.enum(BLOCK_FIELDS),
  fallback: z.string().max(LIMITS.fallbackChars),
})
const words = z.string().min(1).max(LIMITS.textBlockChars)
const richRun = z.discriminatedUnion('t', [
  z.strictObject({
    t: z.literal('text'),
    value: words,
    bold: z.boolean().exactOptional(),
    italic: z.boolean().exactOptional(),
  }),
  z.strictObject({ t: z.literal('link'), value: words, href: link }),
  fieldRun,
])
const labelRun = z.discriminatedUnion('t', [
  z.strictObject({ t: z.literal('text'), value: z.string().min(1).max(LIMITS.buttonLabelChars) }),
  fieldRun,
])

type AnyRun = { t: 'field'; fallback: string } | { t: 'text' | 'link'; value: string }

/** Neither a link's address nor the value that a field takes counts. */
const runChars = (runs: readonly AnyRun[]): number =>
  runs.reduce((sum, run) => sum + (run.t === 'field' ? run.fallback : run.value).length, 0)

const runsUpTo = <Run extends z.ZodType<AnyRun>>(run: Run, chars: number) =>
  z
    .array(run)
    .min(1)
    .max(LIMITS.maxRunsPerBlock)
    .refine((runs) => runChars(runs) <= chars, 'too_long')

const block = z.discriminatedUnion('type', [
  z.strictObject({
    type: z.literal('heading'),
    text: runsUpTo(richRun, LIMITS.headingChars),
    level: z.literal([1, 2]),
  }),
  z.strictObject({ type: z.literal('text'), text: runsUpTo(richRun, LIMITS.textBlockChars) }),
  z.strictObject({
    type: z.literal('image'),
    image_id: z.string().regex(BLOCK_IMAGE_ID_PATTERN, 'not_an_image_id'),
    alt: z
      .string()
      .max(LIMITS.altMaxChars)
      .refine((alt) => alt.trim().length >= LIMITS.altMinChars, 'alt_required'),
    width: z.int().min(1).max(LIMITS.maxImageWidth).exactOptional(),
    link: link.exactOptional(),
  }),
  z.strictObject({ type: z.literal('button'), label: runsUpTo(labelRun, LIMITS.buttonLabelChars), href: link }),
  z.strictObject({ type: z.literal('divider') }),
])

export const BlockSpecSchema = z.strictObject({
  v: z.literal(1),
  style: z.strictObject({
    /** Without one, buttons take the practice's brand colour. */
    button_color: z
      .string()
      .regex(/^#[0-9a-f]{6}$/i)
      .exactOptional(),
    font: z.enum(BLOCK_FONTS),
    logo: z.boolean(),
  }),
  blocks: z.array(block).min(1).max(LIMITS.maxBlocks),
})

export type EmailBlockSpec = z.output<typeof BlockSpecSchema>
export type BlockStyle = EmailBlockSpec['style']
export type EmailBlock = EmailBlockSpec['blocks'][number]
export type BlockType = EmailBlock['type']
export type BlockOf<Type extends BlockType> = Extract<EmailBlock, { type: Type }>
export type RichRun = z.output<typeof richRun>
export type LabelRun = z.output<typeof labelRun>
export type BlockLink = z.output<typeof link>

/** Where an e-mail is written. "one_off" is an e-mail to one client, which holds no pictures. */
export type BlockContext = 'template' | 'newsletter' | 'one_off'

/** Controls, line breaks and direction marks, which could make a subject or a name read as another. */
export const NOT_ONE_LINE = /[\p{Cc}\u061c\u200e\u200f\u2028-\u202e\u2066-\u2069]/u
export const ONE_LINE = new RegExp(`^[^${NOT_ONE_LINE.source.slice(1, -1)}]*$`, 'u')

/** Turns typed or pasted text into what `ONE_LINE` accepts. */
export const oneLine = (text: string): string =>
  text.replace(/[\t\n\v\f\r\u0085\u2028\u2029]+/g, ' ').replace(new RegExp(NOT_ONE_LINE, 'gu'), '')

/** Whom every preview and test is filled in for, also by the service. */
export const SAMPLE_CLIENT = { firstName: 'Robin', name: 'Robin Keller', clinician: 'Dr. Elena Brooks' } as const
