/*
 * Nests the registered providers around the page. reduceRight starts from the innermost, so
 * NeedYouProvider ends up outside and SendFormsProvider closest to the page. Each step passes the
 * tree built so far both as the provider's children and as what is drawn instead when that
 * provider breaks.
 */
import type { ReactNode } from 'react'

import { parts } from '#renderer/frame/routes.tsx'

import { PROVIDERS, type ShellProps } from './feature.ts'
import { NavSignsProvider } from './NavSignsProvider.tsx'
import { PageGuard } from './PageGuard.tsx'
import { PART_LABELS } from './Part.tsx'
import { PartGuard } from './PartGuard.tsx'

/** What the features share with every page. The shell keeps working without a provider that broke. */
export const ShellProviders = ({ shell, children }: { shell: ShellProps; children: ReactNode }) =>
  PROVIDERS.reduceRight<ReactNode>(
    (inner, name) => {
      const Provider = parts[name]
      // A provider that nobody registered is skipped, and the tree inside it moves up one level.
      if (!Provider) return inner
      return (
        <PartGuard label={PART_LABELS[name]} instead={inner}>
          <Provider {...shell}>{inner}</Provider>
        </PartGuard>
      )
    },
    <NavSignsProvider shell={shell}>
      <PageGuard>{children}</PageGuard>
    </NavSignsProvider>,
  )
