import { getDb } from '#main/core/database/db.ts'
import { createLinesStore } from '#main/core/database/linesStore.ts'
import { contactNameFor } from '#main/core/lateBound.ts'
import { practicePlace } from '#main/core/session/practicePlace.ts'
import { formatLineNumber } from '#shared/clients/phone.ts'
import { eitherName } from '#shared/clients/phoneOwners.ts'
import { lineLabel, placeText } from '#shared/values/placeText.ts'

// The names of people and lines in notices about feed items.

const storedLines = createLinesStore(getDb)

export const formatPhoneDisplay = (phone: string | null | undefined): string => formatLineNumber(phone) || 'Unknown'

/** Of whoever has the number, or had it at that moment. */
export async function getContactName(practiceId: string, phone: string, at?: number): Promise<string | null> {
  try {
    const givenAt = at === undefined ? null : new Date(at).toISOString()
    return eitherName(await contactNameFor.run(practiceId, phone, givenAt)) || null
  } catch {
    return null
  }
}

/** The practice and the line, as far as they are known. */
export function getLineLabel(lineId: string): string {
  const line = storedLines.get(lineId)
  return placeText(practicePlace.practiceName(), line && lineLabel(line)) || 'Practice line'
}
