import {
  einOnFile,
  isSupportedEntityType,
  PRACTICE_SPECIALTIES,
  SPECIALTY_LABELS,
  specialtyOf,
  type BusinessDetails,
} from '#shared/practice/businessDetails.ts'
import { andList, capitalize } from '#shared/values/words.ts'
import type { StatusTone } from '#ui/StatusTag.tsx'

const STATUSES = new Map<string | undefined, { label: string; tone: StatusTone }>([
  ['approved', { label: 'Approved', tone: 'tint' }],
  ['needs_attention', { label: 'Needs attention', tone: 'attention' }],
  ['in_review', { label: 'In review', tone: 'muted' }],
])

/** How far the carriers are with the practice's registration for texting. */
export function registrationStatus(details: BusinessDetails | null | undefined): { label: string; tone: StatusTone } {
  if (!details?.brand_registered) return { label: 'Not registered', tone: 'muted' }
  return STATUSES.get(details.brand_status) ?? { label: 'Registered', tone: 'tint' }
}

/** What the carriers still need of the practice. */
export function missingForCarriers(details: BusinessDetails): string[] {
  const { legal_name, entity_type, street, city, state, postal_code } = details
  return [
    !legal_name?.trim() && 'your legal name',
    !isSupportedEntityType(entity_type) && 'the business type',
    !einOnFile(details) && 'your tax ID',
    [street, city, state, postal_code].some((part) => !part?.trim()) && 'the whole address',
  ].filter((what) => what !== false)
}

/** What the carriers still lack, or what they do once they lack nothing. Empty for a form that nobody has begun. */
export function registrationNext(details: BusinessDetails): string {
  const lacks = missingForCarriers(details)
  if (lacks.length === 4) return ''
  if (lacks.length > 0) return `The carriers still need ${andList(lacks)}.`
  return 'Nothing is missing. The carriers check these details next, which can take a few weeks. “Not registered” above changes to “In review”, then to “Approved”, and your lines can text.'
}

/** A type that is no longer offered is named as the service names it. */
export function practiceTypeLabel(value: string): string {
  const specialty = specialtyOf(value)
  return specialty ? SPECIALTY_LABELS[specialty].label : capitalize(value.replaceAll('_', ' '))
}

/** The types to choose from, followed by the stored one if it is none of them. */
export const practiceTypeOptions = (current: string) =>
  [...new Set([...PRACTICE_SPECIALTIES, current])]
    .filter(Boolean)
    .map((value) => ({ value, label: practiceTypeLabel(value) }))
