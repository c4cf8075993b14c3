import { HourglassIcon } from '#ui/icons/icons.ts'
import { EmptyState } from '#ui/page/EmptyState.tsx'

export const notBuiltText = (name: string) => `${name}: Not built yet`

/** Stands in place of a page that no feature has handed over. */
export const NotBuiltYet = ({ name }: { name: string }) => (
  <EmptyState icon={<HourglassIcon size={22} />} title={name} text="Not built yet" />
)
