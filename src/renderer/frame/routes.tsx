// The one place that knows every feature. A feature joins with a line in this list.
import { lazy, type ComponentType } from 'react'

import { helpFeature } from './help/helpFeature.ts'
import type { Feature, PageName, PageProps, ShellParts } from './shell/feature.ts'

export const features: readonly Feature[] = [helpFeature]

/** A module of a page holds a component of the page's own name. */
const onFirstUse = (name: string, load: () => Promise<object>) =>
  lazy(async () => ({ default: ((await load()) as Record<string, ComponentType>)[name] as ComponentType }))

export const pages = Object.fromEntries(
  features.flatMap((feature) =>
    Object.entries(feature.pages ?? {}).map(([name, load]) => [name, onFirstUse(name, load)]),
  ),
) as { readonly [Name in PageName]?: ComponentType<PageProps<Name>> }

export const parts: Partial<ShellParts> = Object.assign({}, ...features.map((feature) => feature.parts))
