/*
 * Counts faxes for the navigation's fax and dashboard entries, and hands both loads to `useRetry`
 * for when they fail. Until the main list's status is `ok` there are no counts at all, rather than
 * zeros.
 */
import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { useRetry } from '#renderer/data/reading/useLiveRefresh.ts'
import type { NavSigns, ShellProps } from '#renderer/frame/shell/feature.ts'

import { newFaxCount, todayFaxCount } from './model/faxRules.ts'
import { useFaxes, useOlderFaxes } from './model/useFaxes.ts'

export function useNavSigns({ admin }: ShellProps): NavSigns {
  const { status, items, reload } = useFaxes(kivoConfig.practiceScope)
  useRetry(reload, status === 'error')
  // A fax that nobody has dealt with waits however many came since.
  const older = useOlderFaxes(kivoConfig.practiceScope)
  useRetry(older.reload, older.failed)
  return status === 'ok' ? { counts: { faxes: newFaxCount(items), dashboard: todayFaxCount(items, { admin }) } } : {}
}
