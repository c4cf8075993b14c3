/*
 * Splits one list of faxes for the Today page: the rows are those that are new or failed for this
 * person, and the week's count is taken from the same list.
 */
import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { isFailedForMe, isNewFax } from '#renderer/fax/model/faxRules.ts'
import { useFaxes } from '#renderer/fax/model/useFaxes.ts'
import { useFaxNumbers } from '#renderer/fax/model/useFaxNumbers.ts'
import { startOfWeek } from '#shared/time/day.ts'

export function useTodayFaxes(admin: boolean, now: number) {
  const { status, stale, items, reload } = useFaxes(kivoConfig.practiceScope)
  const { numbers } = useFaxNumbers(kivoConfig.practiceScope)
  // Zero and null differ: 0 says that no fax came in this week, null that there is no fax number.
  const received = items.filter(({ direction, createdAt }) => direction === 'inbound' && createdAt >= startOfWeek(now))
  return {
    rows: items.filter((fax) => isNewFax(fax) || isFailedForMe(fax, { admin })),
    numbers,
    receivedThisWeek: numbers.length > 0 ? received.length : null,
    loading: status === 'loading',
    failed: status === 'error' || stale,
    reload,
  }
}
