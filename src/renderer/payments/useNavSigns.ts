import { kivoConfig } from '#renderer/data/kivoConfig.ts'
import { useRetry } from '#renderer/data/useLiveRefresh.ts'
import { usePaymentsCapability } from '#renderer/data/usePaymentsCapability.ts'
import type { NavSigns, ShellProps } from '#renderer/frame/shell/feature.ts'
import { paymentsRouteHidden } from '#renderer/frame/shell/navRoutes.ts'

export function useNavSigns({ session }: ShellProps): NavSigns {
  const { capability, answered, failed, reload } = usePaymentsCapability(kivoConfig.practiceScope, session.practice_id)
  useRetry(reload, failed)
  return { available: { payments: answered ? !paymentsRouteHidden(capability) : undefined } }
}
