import { useState } from 'react'

import { lineToTextFrom, type LineRecord } from '#shared/lines/lines.ts'

/** The line that a text goes from. Chosen once: a later change to the practice's lines never switches the sender by itself. */
export function useSenderLine(lines: readonly LineRecord[], askedId?: string) {
  const textLines = lines.filter(({ sms_enabled }) => sms_enabled)
  const [lineId, setLineId] = useState<string | null>(null)
  const first = lineToTextFrom(lines, askedId)
  if (lineId === null && first) setLineId(first.id)
  /** Undefined also when the chosen line can no longer text. */
  const line = textLines.find(({ id }) => id === lineId)
  return { textLines, line, setLineId }
}
