import type { FailureWords } from '#renderer/data/reading/failure.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { MAYBE_SAVED } from '#renderer/data/saving/maybeSaved.ts'
import { businessDetailsOf } from '#shared/practice/businessDetails.ts'

/** What the practice's business is called, where it is, and how far its registration with the carriers has come. */
export const useBusinessDetails = (enabled = true) =>
  useLoad({
    key: ['practice', 'business'],
    load: async () => businessDetailsOf(await window.kivo.lines.getBusinessInfo()),
    enabled,
  })

const ADMINS_ONLY = 'Only the practice owner or an admin can change this.'

export const BUSINESS_SAVE_WORDS: FailureWords = {
  failure: 'That couldn’t be saved. Try again.',
  codes: {
    FORBIDDEN: ADMINS_ONLY,
    ADMIN_REQUIRED: ADMINS_ONLY,
    ...MAYBE_SAVED,
  },
}
