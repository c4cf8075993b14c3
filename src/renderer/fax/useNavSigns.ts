import { kivoConfig } from '#renderer/data/kivoConfig.ts'
import type { NavSigns, ShellProps } from '#renderer/frame/shell/feature.ts'

import { newFaxCount, todayFaxCount } from './model/faxRules.ts'
import { useFaxes } from './model/useFaxes.ts'

export function useNavSigns({ admin }: ShellProps): NavSigns {
  const { status, items } = useFaxes(kivoConfig.practiceScope)
  return status === 'ok' ? { counts: { faxes: newFaxCount(items), dashboard: todayFaxCount(items, { admin }) } } : {}
}
