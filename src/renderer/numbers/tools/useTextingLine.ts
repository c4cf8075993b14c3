import { useState } from 'react'

import type { LineRecord } from '#shared/lines.ts'
import { formatPhone } from '#shared/phone.ts'

/** The line that a tool texts from: the chosen one, or else the first that may text. */
export function useTextingLine(lines: readonly LineRecord[]) {
  const [chosen, setLineId] = useState<string | null>(null)
  const texting = lines.filter(({ sms_enabled }) => sms_enabled)
  return {
    lineId: (texting.find(({ id }) => id === chosen) ?? texting[0])?.id ?? null,
    setLineId,
    options: texting.map(({ id, display_name, telnyx_number }) => ({
      value: id,
      label: `${display_name} (${formatPhone(telnyx_number)})`,
    })),
  }
}

export const NOT_ENCRYPTED =
  'SMS is not encrypted. Do not include diagnoses, treatment details, or sensitive health information.'
