import type { LineRecord } from '#shared/lines.ts'
import { formatPhone } from '#shared/phone.ts'

/** Empty for a line that isn't known. */
export const lineName = (line: LineRecord | undefined): string => line?.display_name || formatPhone(line?.telnyx_number)

/** "Front desk (503) 555-0110" */
export const lineWithNumber = (line: LineRecord): string =>
  `${line.display_name || 'Line'} ${formatPhone(line.telnyx_number)}`
