/*
 * Turns the practice's payments capability into the navigation's sign for payments. The sign stays
 * undefined until the capability has been answered, so "not known yet" differs from "hidden", and
 * a failed load goes to useRetry with its reload.
 */
import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { usePaymentsCapability } from '#renderer/data/practice/usePaymentsCapability.ts'
import { useRetry } from '#renderer/data/reading/useLiveRefresh.ts'
import type { NavSigns, ShellProps } from '#renderer/frame/shell/feature.ts'
import { paymentsRouteHidden } from '#renderer/frame/shell/navRoutes.ts'

export function useNavSigns({ session }: ShellProps): NavSigns {
  const { capability, answered, failed, reload } = usePaymentsCapability(kivoConfig.practiceScope, session.practice_id)
  useRetry(reload, failed)
  return { available: { payments: answered ? !paymentsRouteHidden(capability) : undefined } }
}
