/*
 * Turns line records into options for a select, with the id as value and the name plus formatted
 * number as label.
 */
import { formatPhone } from '#shared/clients/phone.ts'
import type { LineRecord } from '#shared/lines/lines.ts'

export const lineOptions = (lines: readonly LineRecord[]) =>
  lines.map(({ id, display_name, telnyx_number }) => ({
    value: id,
    label: `${display_name} (${formatPhone(telnyx_number)})`,
  }))

export const NOT_ENCRYPTED =
  'SMS is not encrypted. Do not include diagnoses, treatment details, or sensitive health information.'
