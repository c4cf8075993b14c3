import { useState } from 'react'

import type { LineRecord } from '#shared/lines.ts'
import { formatPhone } from '#shared/phone.ts'

/** The line that a tool texts from: at first the first that may text. */
export function useTextingLine(lines: readonly LineRecord[]) {
  const [lineId, setLineId] = useState<string | null>(null)
  const texting = lines.filter(({ sms_enabled }) => sms_enabled)
  // Chosen once: a later change to the lines never switches the sender by itself.
  if (lineId === null && texting[0]) setLineId(texting[0].id)
  return {
    /** Null also when the chosen line can no longer text. */
    lineId: texting.find(({ id }) => id === lineId)?.id ?? null,
    setLineId,
    options: texting.map(({ id, display_name, telnyx_number }) => ({
      value: id,
      label: `${display_name} (${formatPhone(telnyx_number)})`,
    })),
  }
}

export const NOT_ENCRYPTED =
  'SMS is not encrypted. Do not include diagnoses, treatment details, or sensitive health information.'
