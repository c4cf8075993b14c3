/*
 * Holds the rules of the toll-free form as plain functions, without React or calls to the service.
 * A record becomes an editable form through tollFreeFormOf, tollFreeFormErrors judges that form,
 * and tollFreeContentOf turns it into what is sent. Validation and sending both trim and both drop
 * blank links, so what was judged is what goes out. The remaining functions filter blockers, judge
 * a consent file and sort check results, and the constants supply labels and starting values.
 */
import { formatPhone, samePhone, toUsE164 } from '#shared/clients/phone.ts'
import type {
  OptInMethod,
  TollFreeCheck,
  TollFreeContent,
  TollFreeForm,
  TollFreeVerificationRecord,
} from '#shared/lines/textingRegistration.ts'
import { isEmailAddress } from '#shared/team/team.ts'
import { webLink } from '#shared/values/links.ts'

/**
 * Starting point for each form. It gives every field a value, so the inputs and the trimming below
 * don't meet undefined when a record leaves something out.
 */
export const EMPTY_TOLL_FREE_FORM: TollFreeForm = {
  use_case: '',
  message_volume: '',
  description: '',
  message_flow: '',
  sample1: '',
  sample2: '',
  opt_in_methods: ['intake_form', 'text_first'],
  opt_in_image_urls: [],
  help_message: '',
  optin_message: '',
  privacy_policy_url: '',
  contact_first_name: '',
  contact_last_name: '',
  contact_email: '',
  contact_phone: '',
}

/**
 * The keys are the service's own values and must match them exactly, while the labels are free to
 * change. Partial makes a lookup possibly undefined, which forces the caller to have a fallback.
 */
export const USE_CASE_LABELS: Readonly<Partial<Record<string, string>>> = {
  Appointments: 'Appointments',
  'Healthcare Alerts': 'Healthcare alerts',
  'Conversational / Alerts': 'Replying to clients',
  Mixed: 'A mix of these',
}

export const volumeLabel = (volume: string): string => `About ${volume} texts a month`

export const OPT_IN_METHOD_OPTIONS: readonly { value: OptInMethod; title: string; hint: string }[] = [
  {
    value: 'intake_form',
    title: 'Signed intake consent form',
    hint: 'Your intake paperwork has the texting consent with an unchecked box; clients tick it and sign.',
  },
  {
    value: 'online_form',
    title: 'Online intake or booking form',
    hint: 'Your online form has the texting consent with an unchecked box next to the phone number.',
  },
  {
    value: 'text_first',
    title: 'Clients text you first',
    hint: 'You reply to clients who start a conversation by texting your number.',
  },
]

/** The part of the form that a check is about. */
export const CHECK_SECTION: Readonly<Partial<Record<string, string>>> = {
  legal_name: 'tf-business',
  website: 'tf-business',
  address: 'tf-business',
  contact: 'tf-contact',
  samples: 'tf-texts',
  description: 'tf-texts',
  content: 'tf-texts',
  opt_in: 'tf-optin',
}

/** What the form itself can fix, so it doesn't stop anyone from filling it in. */
const FORM_FIXES = ['BUSINESS_INFO_INCOMPLETE']

/**
 * For a registered business the code stays a blocker, since this form doesn't save its details.
 * Otherwise an incomplete business is dropped from the list, or it would disable the very check
 * that saves the missing details.
 */
export const hardBlockers = ({ blockers, business }: TollFreeVerificationRecord) =>
  blockers.filter(({ code }) => business.registered || !FORM_FIXES.includes(code))

export const CONSENT_FORM_TYPES = ['application/pdf', 'image/png', 'image/jpeg']
/**
 * In binary kilobytes: 700 × 1024 = 716,800 bytes, and a file of exactly that size is accepted.
 */
const CONSENT_FORM_MAX_BYTES = 700 * 1024

/**
 * Returns the message to show, or null if the file will do. The type is judged first, so a large
 * GIF is refused for its type.
 */
export function consentFileProblem({ type, size }: Pick<File, 'type' | 'size'>): string | null {
  if (!CONSENT_FORM_TYPES.includes(type)) return 'Choose a PDF, PNG or JPEG file.'
  return size > CONSENT_FORM_MAX_BYTES ? 'The file must be 700 KB or smaller. Export a smaller PDF or image.' : null
}

/** Fills the form: what was saved last, else what the service prepared. */
export function tollFreeFormOf(record: TollFreeVerificationRecord): TollFreeForm {
  // Later spreads win: empty values, then the service's default choices, then the contact, then
  // the content. Saved content replaces `defaults` as a whole; a field it lacks falls back to the
  // layers before it, not to `defaults`.
  const { options, contact_defaults, content, defaults } = record
  const form = {
    ...EMPTY_TOLL_FREE_FORM,
    use_case: options.use_case_default,
    message_volume: options.volume_default,
    ...contact_defaults,
    ...(content ?? defaults),
  }
  return { ...form, contact_phone: formatPhone(form.contact_phone) }
}

const linksOf = (form: TollFreeForm) => form.opt_in_image_urls.flatMap((link) => link.trim() || [])

/**
 * Trims the text fields, then settles the exceptions. The two dropdown values go out exactly as
 * chosen, blank links are dropped, and empty optional texts become null. A phone number that can't
 * be converted stays as typed, though tollFreeFormErrors stops such a form before it is sent.
 */
export function tollFreeContentOf(form: TollFreeForm): TollFreeContent {
  const trimmed = Object.entries(form).map(([name, value]: [string, unknown]) => [
    name,
    typeof value === 'string' ? value.trim() : value,
  ])
  const content: TollFreeForm = { ...form, ...Object.fromEntries(trimmed) }
  return {
    ...content,
    use_case: form.use_case,
    message_volume: form.message_volume,
    opt_in_image_urls: linksOf(form),
    help_message: content.help_message || null,
    optin_message: content.optin_message || null,
    privacy_policy_url: content.privacy_policy_url || null,
    contact_phone: toUsE164(form.contact_phone) ?? content.contact_phone,
  }
}

/**
 * Returns false when the text is fine, so callers can chain a further rule with `||`. Empty is
 * tested before the minimum, which makes a blank field say "Required" and not "At least 40
 * characters". Both limits are inclusive.
 */
function lengthProblem(text: string, min: number, max: number): string | false {
  const { length } = text.trim()
  if (length === 0) return 'Required'
  if (length < min) return `At least ${min} characters`
  return length > max && `${max} characters at most`
}

/**
 * Length comes first, so the hint about opting out appears only once the text has an acceptable
 * length. The word boundaries accept "STOP." but not "stopped".
 */
const sampleProblem = (text: string) =>
  lengthProblem(text, 20, 480) || (!/\bstop\b/i.test(text) && 'Include how to opt out, e.g. "Reply STOP to opt out"')

const isHttpsUrl = (text: string) => webLink(text.trim(), { dotted: true }) !== null

/**
 * Expects the list from linksOf. Blank entries would otherwise count towards the three and fail as
 * addresses.
 */
function linksProblem(links: readonly string[]): string | false {
  if (links.length > 3) return 'Up to 3 extra links'
  return !links.every(isHttpsUrl) && 'Each link must be a public https:// address'
}

/**
 * Compares through samePhone, so writing the line's own number differently doesn't get past this
 * rule.
 */
function phoneProblem(phone: string, lineNumber: string): string | false {
  if (!toUsE164(phone)) return 'Enter a US phone number'
  return samePhone(phone, lineNumber) && 'Use a different number from the one being verified'
}

export type TollFreeErrors = Partial<Record<keyof TollFreeForm, string>>

/**
 * The result has a key only for a field with a problem, and useTollFree relies on that: no keys
 * means the form is valid. Each check yields a message or false, and the filter removes the false
 * ones.
 */
export function tollFreeFormErrors(form: TollFreeForm, lineNumber: string): TollFreeErrors {
  const optional = (text: string) => text.trim().length > 500 && '500 characters at most'
  const { privacy_policy_url: policy } = form
  const checks: [keyof TollFreeForm, string | false][] = [
    ['use_case', !form.use_case && 'Required'],
    ['message_volume', !form.message_volume && 'Required'],
    ['description', lengthProblem(form.description, 40, 500)],
    ['message_flow', lengthProblem(form.message_flow, 40, 500)],
    ['sample1', sampleProblem(form.sample1)],
    ['sample2', sampleProblem(form.sample2)],
    ['opt_in_methods', form.opt_in_methods.length === 0 && 'Choose at least one'],
    ['opt_in_image_urls', linksProblem(linksOf(form))],
    ['help_message', optional(form.help_message)],
    ['optin_message', optional(form.optin_message)],
    ['privacy_policy_url', policy.trim() !== '' && !isHttpsUrl(policy) && 'Must be a public https:// address'],
    ['contact_first_name', lengthProblem(form.contact_first_name, 1, 100)],
    ['contact_last_name', lengthProblem(form.contact_last_name, 1, 100)],
    ['contact_email', !isEmailAddress(form.contact_email.trim()) && 'Enter an email address'],
    ['contact_phone', phoneProblem(form.contact_phone, lineNumber)],
  ]
  return Object.fromEntries(checks.filter(([, problem]) => problem))
}

const RANK = { fail: 0, warn: 1, pass: 2 }

/**
 * Failures first, then warnings, then passes. toSorted leaves the given list alone and is stable,
 * so checks of equal status keep the service's order.
 */
export const byRank = (checks: readonly TollFreeCheck[]): TollFreeCheck[] =>
  checks.toSorted((one, other) => RANK[one.status] - RANK[other.status])
