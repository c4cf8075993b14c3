import type { KivoConfig } from '#shared/account/kivoConfig.ts'
import { formatPhone } from '#shared/clients/phone.ts'

import { listOf, recordOf, textOrNull } from './read.ts'

interface NamedLine {
  display_name?: string | null
  telnyx_number?: string | null
}

export function lineLabel({ display_name: name, telnyx_number: number }: NamedLine): string {
  return name?.trim() || formatPhone(number)
}

/** "Practice · Line", or whichever of the two there is. */
export function placeText(practice: string | null | undefined, line: string | null | undefined): string {
  return [practice, line]
    .map((part) => part?.trim())
    .filter(Boolean)
    .join(' · ')
}

/** The settings page that holds the practice's address and time zone. */
export const practiceDetailsPlace = ({ practiceScope }: Pick<KivoConfig, 'practiceScope'>): string =>
  practiceScope ? 'Settings › Practice details' : 'Settings › Business'

/** The name that calls from the practice show, from the practice's record in the settings snapshot. */
export function practiceCallerId(practice: unknown): string | null {
  const { caller_id_name: name, caller_id_suggestions: suggestions } = recordOf(practice)
  return textOrNull(typeof name === 'string' ? name.trim() : null) ?? textOrNull(listOf(suggestions)[0])
}
