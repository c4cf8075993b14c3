/*
 * Holds the wording for toll-free numbers and finds the local line whose 911 setup a new one would
 * use. In useNewLine, finding none keeps the search from offering toll-free numbers; otherwise the
 * line's id goes out with the order, and tollFreeNote describes the line to the user.
 */
import { formatPhone, isTollFreeE164 } from '#shared/clients/phone.ts'
import type { ServerLine } from '#shared/lines/lines.ts'
import { textOf } from '#shared/values/read.ts'

export const TOLL_FREE_SECOND_LINE_REASON = 'Toll-free numbers are a second line. 911 calls use your local number.'
const TOLL_FREE_TEXTING_NEEDS_VERIFICATION =
  'Calls work right away. Texting on a toll-free number needs toll-free verification first.'

export const textingNote = (tollFree: boolean): string =>
  tollFree
    ? TOLL_FREE_TEXTING_NEEDS_VERIFICATION
    : 'Calls work right away. Texting turns on once the carriers approve the number.'

/** The oldest local line with working 911, which would carry a new toll-free number's emergency calls. */
export const emergencyLineForNewTollFree = (lines: readonly ServerLine[]): ServerLine | null =>
  lines
    .filter(
      ({ status, emergency_status }) =>
        (status || 'active') === 'active' && emergency_status?.toLowerCase() === 'active',
    )
    .filter(({ telnyx_number: number }) => /^\+\d{8,15}$/.test(number) && !isTollFreeE164(number))
    .toSorted((a, b) => textOf(a.created_at).localeCompare(textOf(b.created_at)) || a.id.localeCompare(b.id))[0] ?? null

/**
 * A line named "Front desk" gives "use (512) 555-0196 (Front desk) and its 911 address". An empty
 * name leaves out the brackets.
 */
export const tollFreeNote = ({ telnyx_number, display_name: name }: ServerLine): string =>
  `Emergency calls from this number use ${formatPhone(telnyx_number)}${name && ` (${name})`} and its 911 address.`
