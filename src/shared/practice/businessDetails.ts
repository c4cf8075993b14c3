// What the carriers register of a practice, and what the practice says about itself.
import { digitsOf } from '#shared/clients/phone.ts'
import { errorMessageIn, isRecordObject, oneOf, textOf, textOrNull } from '#shared/values/read.ts'
import { US_STATES } from '#shared/values/usStates.ts'
import { capitalize } from '#shared/values/words.ts'

const TEXTS = [
  'legal_name',
  'entity_type',
  'ein',
  'ein_last4',
  'street',
  'city',
  'state',
  'postal_code',
  'country',
  'website',
  'specialty',
  'brand_status',
  'ehr_interest',
] as const

/** A save sends only the fields that changed. */
export interface BusinessDetails extends Partial<Record<(typeof TEXTS)[number], string>> {
  /** The name that clients see; null clears it. */
  display_name?: string | null
  /** The carriers have registered the business, which fixes the fields of `BUSINESS_IDENTITY_FIELDS`. */
  brand_registered?: boolean
}

/**
 * Reads the answer of `lines.getBusinessInfo`. It throws when that is a refusal, which would otherwise pass for a
 * practice without any details.
 */
export function businessDetailsOf(answer: unknown): BusinessDetails {
  if (!isRecordObject(answer)) return {}
  if (answer.error !== undefined) throw new Error(errorMessageIn(answer) ?? 'business_info_failed')
  const texts = TEXTS.flatMap((name) => (typeof answer[name] === 'string' ? [[name, answer[name]] as const] : []))
  return {
    ...Object.fromEntries(texts),
    display_name: textOrNull(answer.display_name),
    brand_registered: answer.brand_registered === true,
  }
}

export const BUSINESS_IDENTITY_FIELDS = [
  'ein',
  'legal_name',
  'entity_type',
  'website',
  'street',
  'city',
  'state',
  'postal_code',
  'country',
] as const

export const ENTITY_TYPE_OPTIONS = [
  { value: 'llc', label: 'LLC' },
  { value: 'pllc', label: 'PLLC' },
  { value: 'corporation', label: 'Corporation' },
  { value: 'partnership', label: 'Partnership' },
  { value: 'non_profit', label: 'Non-profit' },
] as const

export const isSupportedEntityType = (value: unknown): boolean =>
  ENTITY_TYPE_OPTIONS.some((option) => option.value === value)

export function entityTypeLabel(value: string | null | undefined): string {
  const offered = ENTITY_TYPE_OPTIONS.find((option) => option.value === value)
  return offered?.label ?? capitalize((value ?? '').replaceAll('_', ' '))
}

export const PRACTICE_SPECIALTIES = ['therapy', 'medical', 'chiro', 'medspa', 'home_care', 'custom'] as const
export type PracticeSpecialty = (typeof PRACTICE_SPECIALTIES)[number]

export const specialtyOf = (value: unknown): PracticeSpecialty | null => oneOf(PRACTICE_SPECIALTIES, value)

export const SPECIALTY_LABELS: Readonly<Record<PracticeSpecialty, { label: string; subtitle: string }>> = {
  therapy: { label: 'Therapy & Counseling', subtitle: 'Mental health, psychology, social work' },
  medical: { label: 'Medical & Wellness', subtitle: 'Primary care, urgent care, pediatrics' },
  chiro: { label: 'Chiro & Physical Therapy', subtitle: 'Rehab, sports medicine, pain management' },
  medspa: { label: 'Dermatology & Med Spa', subtitle: 'Aesthetics, cosmetic, skincare' },
  home_care: { label: 'Home care', subtitle: 'Personal care, companion care, in-home support' },
  custom: { label: 'Other / Custom', subtitle: 'Describe your practice in your own words' },
}

/** The last four digits of the EIN that the service holds, or nothing. */
export function einLast4OnFile({ ein_last4 }: Pick<BusinessDetails, 'ein_last4'>): string {
  const digits = digitsOf(textOf(ein_last4))
  return digits.length === 4 ? digits : ''
}

/** Whether the service has an EIN, which an empty field leaves as it is. */
export const einOnFile = (details: Pick<BusinessDetails, 'ein' | 'ein_last4'>): string =>
  digitsOf(textOf(details.ein)) || einLast4OnFile(details)

/** "••-•••6789" */
export function maskEin(ein: string | null | undefined): string {
  const digits = digitsOf(ein ?? '')
  return digits.length < 4 ? '' : `••-•••${digits.slice(-4)}`
}

export const isWholeEin = (ein: string): boolean => digitsOf(ein).length === 9

const joined = (parts: readonly (string | undefined)[], by: string) =>
  parts
    .map((part) => textOf(part).trim())
    .filter(Boolean)
    .join(by)

/** "1 Main St, Austin, TX 78704" */
export function formatAddressLine(address: BusinessDetails | null | undefined): string {
  const { street, city, state, postal_code } = address ?? {}
  return joined([street, city, joined([state, postal_code], ' ')], ', ')
}

const spelledOut = (name: string) => name.toLowerCase().replaceAll('.', '').replaceAll(/\s+/g, ' ').trim()
const STATE_CODES = new Map(Object.entries(US_STATES).map(([code, name]) => [spelledOut(name), code]))

/** The two-letter code of a state as the service has it; nothing for a name that is no state's. */
function normalizeUsState(value: string | null | undefined): string {
  const text = (value ?? '').trim()
  return text.length <= 2 ? text.toUpperCase() : (STATE_CODES.get(spelledOut(text)) ?? '')
}

/** What the registration with the carriers asks for, as its form holds it. */
export interface BusinessDetailsForm {
  legal_name: string
  entity_type: string
  ein: string
  street: string
  city: string
  state: string
  postal_code: string
  website: string
  ein_last4?: string
}

const EMPTY_BUSINESS_DETAILS: BusinessDetailsForm = {
  legal_name: '',
  entity_type: '',
  ein: '',
  street: '',
  city: '',
  state: '',
  postal_code: '',
  website: '',
}

/** Fills the form from the service's record. */
export function businessFormOf(details: BusinessDetails): BusinessDetailsForm {
  const texts = Object.keys(EMPTY_BUSINESS_DETAILS).map((name) => [
    name,
    textOf(details[name as keyof BusinessDetails]),
  ])
  return {
    ...EMPTY_BUSINESS_DETAILS,
    ...Object.fromEntries(texts),
    state: normalizeUsState(details.state),
    ...(details.ein_last4 === undefined ? {} : { ein_last4: details.ein_last4 }),
  }
}

export const ENTITY_TYPE_HINT = 'Choose your registered entity type (LLC, PLLC, corporation, partnership or non-profit)'

const WEBSITE = /^(https?:\/\/)?[^\s/.]+\.\S+$/i

export type BusinessDetailsErrors = Partial<Record<keyof BusinessDetailsForm, string>>

export function businessDetailsErrors(
  value: BusinessDetailsForm,
  { requireWebsite = false } = {},
): BusinessDetailsErrors {
  const { ein, entity_type: type } = value
  const missing = (text: string) => !text.trim() && 'Required'
  const checks: [keyof BusinessDetailsForm, string | false][] = [
    ['website', requireWebsite && !WEBSITE.test(value.website.trim()) && 'Your practice website, e.g. example.com'],
    ['legal_name', missing(value.legal_name)],
    ['entity_type', type === '' ? 'Required' : !isSupportedEntityType(type) && ENTITY_TYPE_HINT],
    ['ein', !isWholeEin(ein) && (ein.trim() !== '' || !einLast4OnFile(value)) && 'Enter the 9-digit EIN'],
    ['street', missing(value.street)],
    ['city', missing(value.city)],
    ['state', !/^[a-z]{2}$/i.test(value.state.trim()) && 'Two-letter state, e.g. TX'],
    ['postal_code', !/^\d{5}(-\d{4})?$/.test(value.postal_code.trim()) && 'ZIP code, e.g. 78701'],
  ]
  return Object.fromEntries(checks.filter(([, problem]) => problem))
}

type Edited = { [Name in keyof BusinessDetails]?: string | null | undefined }

/** What a save has to send, which is nothing when nothing changed. */
export function changedBusinessInfo(
  loaded: BusinessDetails | null,
  edited: Edited,
  { brandRegistered = false } = {},
): Partial<BusinessDetails> {
  const changed = Object.entries(edited).flatMap(([name, given]) => {
    if (given === undefined) return []
    if (brandRegistered && oneOf(BUSINESS_IDENTITY_FIELDS, name)) return []
    const next = given?.trim() ?? null
    // The service may keep the whole EIN to itself, and an empty field must not erase it.
    if (name === 'ein' && !next && loaded && einOnFile(loaded)) return []
    const before = loaded?.[name as keyof BusinessDetails]
    const old = typeof before === 'string' ? before : name === 'country' ? 'US' : ''
    return (next ?? '') === old.trim() ? [] : [[name, next] as const]
  })
  return Object.fromEntries(changed)
}
