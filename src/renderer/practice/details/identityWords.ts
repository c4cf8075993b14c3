import { specialtyOf, SPECIALTY_LABELS, PRACTICE_SPECIALTIES, type BusinessDetails } from '#shared/businessDetails.ts'
import { capitalize } from '#shared/words.ts'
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
