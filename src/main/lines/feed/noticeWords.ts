import { getDb } from '#main/core/database/db.ts'
import { createLinesStore } from '#main/core/database/linesStore.ts'
import { contactNameFor } from '#main/core/lateBound.ts'
import { practicePlace } from '#main/core/session/practicePlace.ts'
import { formatLineNumber } from '#shared/clients/phone.ts'
import { lineLabel, placeText } from '#shared/values/placeText.ts'

// The names of people and lines in notices about feed items.

const storedLines = createLinesStore(getDb)

export const formatPhoneDisplay = (phone: string | null | undefined): string => formatLineNumber(phone) || 'Unknown'

export const getContactName = (practiceId: string, phone: string): Promise<string | null> =>
  contactNameFor.run(practiceId, phone).catch(() => null)

/** The practice and the line, as far as they are known. */
export function getLineLabel(lineId: string): string {
  const line = storedLines.get(lineId)
  return placeText(practicePlace.practiceName(), line && lineLabel(line)) || 'Practice line'
}
