import { LAST_DIGITS } from '#main/core/database/callParty.ts'

/** A shorter call may have ended at the caller's voicemail, or with a colleague who didn't know of the crisis. */
const TALKED = `outcome = 'answered' AND duration_s >= 120`

/**
 * Whether nobody has dealt with a possible crisis, for a query of `calls AS one`. Numbers with a country code have to
 * match whole.
 */
export const CRISIS_OPEN = `outcome IN ('crisis_escalated', 'crisis_988') AND crisis_handled_at IS NULL
  AND direction <> 'outbound' AND NOT EXISTS (
    SELECT 1 FROM (SELECT iif(direction = 'outbound', to_number, from_number) AS phone FROM calls
      WHERE ${TALKED} AND ${LAST_DIGITS} = substr(one.from_number, -10) AND created_at > one.created_at)
    WHERE phone <> '' AND (phone = one.from_number OR phone NOT LIKE '+%' OR one.from_number NOT LIKE '+%'))`
