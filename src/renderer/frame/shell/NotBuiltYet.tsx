import { HourglassIcon } from '#ui/icons/icons.ts'
import { EmptyState } from '#ui/page/EmptyState.tsx'

/** Shown for a page that no feature has registered. */
export const NotBuiltYet = ({ name }: { name: string }) => (
  <EmptyState icon={<HourglassIcon size={22} />} title={name} text="Not built yet" />
)
