import { createContext, use, type ReactNode } from 'react'

import { kivoConfig } from '#renderer/data/kivoConfig.ts'
import { features } from '#renderer/frame/routes.tsx'

import type { Feature, NavSigns, OptionalRoute, ShellProps } from './feature.ts'
import type { RouteId } from './navRoutes.ts'
import { PageGuard } from './PageGuard.tsx'
import { useFormsCounts } from './useFormsCounts.ts'

type Signs = Required<NavSigns>
type UseNavSigns = NonNullable<Feature['useNavSigns']>

const NavSignsContext = createContext<Signs>({ counts: {}, dots: {}, available: [] })

export const useShownSigns = () => use(NavSignsContext)

function withCounts(before: Signs['counts'], own: Signs['counts'] = {}): Signs['counts'] {
  const counts: { [Id in RouteId]?: number | undefined } = { ...before }
  for (const [id, count] of Object.entries(own) as [RouteId, number | undefined][])
    if (count !== undefined) counts[id] = (counts[id] ?? 0) + count
  return counts
}

/** Adds what one feature shows. Each has a component of its own, since its hook keeps state. */
function OwnSigns({ use: useOwn, shell, children }: { use: UseNavSigns; shell: ShellProps; children: ReactNode }) {
  const before = useShownSigns()
  const { counts, dots, available = [] } = useOwn(shell)
  const signs = {
    counts: withCounts(before.counts, counts),
    dots: { ...before.dots, ...dots },
    available: [...before.available, ...available],
  }
  return <NavSignsContext value={signs}>{children}</NavSignsContext>
}

const useFormsSigns: UseNavSigns = () => ({ counts: { 'forms-inbox': useFormsCounts(kivoConfig.practiceScope).inbox } })
const sources = [useFormsSigns, ...features.flatMap(({ useNavSigns: own }) => own ?? [])]

export const NavSignsProvider = ({ shell, children }: { shell: ShellProps; children: ReactNode }) =>
  sources.reduceRight(
    // Without its numbers the rest goes on.
    (inner, source) => (
      <PageGuard instead={inner}>
        <OwnSigns use={source} shell={shell}>
          {inner}
        </OwnSigns>
      </PageGuard>
    ),
    children,
  )

const OPTIONAL: readonly OptionalRoute[] = ['payments', 'forms-newsletters']

/** Pages that this practice doesn't have, or of which nobody knows yet. */
export const hiddenRoutes = ({ available }: Signs): OptionalRoute[] => OPTIONAL.filter((id) => !available.includes(id))

const ON_BADGE = ['calls', 'messages', 'forms-inbox', 'team-chat'] as const

/** What the application's badge counts: people who wait, nothing that can wait itself. */
export const badgeCounts = ({ counts }: Signs) => ON_BADGE.map((id) => counts[id])
