import { createContext, use, useEffect, useEffectEvent, useMemo, useState, type ReactNode } from 'react'

import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { onFirstUse } from '#renderer/frame/onFirstUse.tsx'
import { features } from '#renderer/frame/routes.tsx'

import type { NavSigns, OptionalRoute, ShellProps } from './feature.ts'
import { readNavMemory, writeNavMemory } from './navMemory.ts'
import type { RouteId } from './navRoutes.ts'
import { PartGuard } from './PartGuard.tsx'
import { useFormsCounts } from './useFormsCounts.ts'

type Signs = Required<NavSigns>
type UseNavSigns = (shell: ShellProps) => NavSigns

const NO_SIGNS: Signs = { counts: {}, dots: {}, available: {} }
const NavSignsContext = createContext(NO_SIGNS)

export const useShownSigns = () => use(NavSignsContext)

function withCounts(before: Signs['counts'], own: Signs['counts'] = {}): Signs['counts'] {
  const counts: { [Id in RouteId]?: number | undefined } = { ...before }
  for (const [id, count] of Object.entries(own) as [RouteId, number | undefined][])
    if (count !== undefined) counts[id] = (counts[id] ?? 0) + count
  return counts
}

const withSigns = (before: Signs, { counts, dots, available }: NavSigns): Signs => ({
  counts: withCounts(before.counts, counts),
  dots: { ...before.dots, ...dots },
  available: { ...before.available, ...available },
})

/** Runs one feature's hook in a component of its own, so that it can load late and break alone. */
const reporterOf = (useNavSigns: UseNavSigns) =>
  function SignsReporter({ shell, onChange }: { shell: ShellProps; onChange: (signs: NavSigns) => void }) {
    const serialized = JSON.stringify(useNavSigns(shell))
    const report = useEffectEvent(onChange)
    useEffect(() => {
      report(JSON.parse(serialized) as NavSigns)
      return () => report({})
    }, [serialized])
    return null
  }

const useFormsSigns: UseNavSigns = () => ({ counts: { 'forms-inbox': useFormsCounts(kivoConfig.practiceScope).inbox } })

const reporters = [
  reporterOf(useFormsSigns),
  ...features.flatMap(({ navSigns }) =>
    navSigns ? onFirstUse(navSigns, ({ useNavSigns }) => reporterOf(useNavSigns)) : [],
  ),
]

export function NavSignsProvider({ shell, children }: { shell: ShellProps; children: ReactNode }) {
  const [reported, setReported] = useState<Record<number, NavSigns>>({})
  const signs = useMemo(() => Object.values(reported).reduce<Signs>(withSigns, NO_SIGNS), [reported])
  return (
    <NavSignsContext value={signs}>
      {children}
      {reporters.map((Reporter, index) => (
        <PartGuard key={index} label="A sidebar count">
          <Reporter shell={shell} onChange={(own) => setReported((all) => ({ ...all, [index]: own }))} />
        </PartGuard>
      ))}
    </NavSignsContext>
  )
}

const OPTIONAL: readonly OptionalRoute[] = ['payments', 'forms-newsletters']

/**
 * Pages that this practice doesn't have. Until it is known, the last answer counts: a page that appears seconds after
 * the start would push the others away from under the mouse.
 */
export function useHiddenRoutes({ available }: Signs, userKey: string): OptionalRoute[] {
  // Read anew each time: a lock takes back the answers that were stored since the start.
  const memory = readNavMemory(userKey)
  const answers = JSON.stringify(available)
  useEffect(() => void writeNavMemory(userKey, JSON.parse(answers) as Signs['available']), [userKey, answers])
  return OPTIONAL.filter((id) => !(available[id] ?? memory[id]))
}

const ON_BADGE = ['calls', 'messages', 'forms-inbox', 'team-chat'] as const

/** The application's badge counts only people who are waiting for an answer. Messages has the website's visitors too. */
export const badgeCounts = ({ counts }: Signs) => ON_BADGE.map((id) => counts[id])
