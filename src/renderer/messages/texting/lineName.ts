import { formatPhone } from '#shared/clients/phone.ts'
import type { KnownLine } from '#shared/lines/lines.ts'

/** Empty for a line that isn't known. */
export const lineName = (line: KnownLine | undefined): string => line?.display_name || formatPhone(line?.telnyx_number)

/** "Front desk (503) 555-0110" */
export const lineWithNumber = (line: KnownLine): string =>
  `${line.display_name || 'Line'} ${formatPhone(line.telnyx_number)}`
