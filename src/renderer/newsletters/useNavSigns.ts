/*
 * Supplies the navigation's newsletter entry: `available` turns from null to undefined while
 * unknown, and the count of new subscribers appears only once lists are there.
 */
import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import type { NavSigns, ShellProps } from '#renderer/frame/shell/feature.ts'
import { newSubscriberTotal, useMailingLists } from '#renderer/messages/useMailingLists.ts'

export function useNavSigns({ admin }: ShellProps): NavSigns {
  const { available, lists } = useMailingLists(admin && kivoConfig.practiceScope)
  return {
    available: { 'forms-newsletters': available ?? undefined },
    counts: { 'forms-newsletters': available && lists ? newSubscriberTotal(lists) : undefined },
  }
}
