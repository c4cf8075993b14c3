import type { ReactNode } from 'react'

import { parts } from '#renderer/frame/routes.tsx'

import type { ShellProps } from './feature.ts'
import { NavSignsProvider } from './NavSignsProvider.tsx'

/** From outside in; each may use those before it. */
const PROVIDERS = [parts.NeedYouProvider, parts.PracticeTodosProvider, parts.SendFormsProvider]

/** What the features share with every page. */
export const ShellProviders = ({ shell, children }: { shell: ShellProps; children: ReactNode }) =>
  PROVIDERS.reduceRight<ReactNode>(
    (inner, Provider) => (Provider ? <Provider {...shell}>{inner}</Provider> : inner),
    <NavSignsProvider shell={shell}>{children}</NavSignsProvider>,
  )
