// The one place that knows every feature. A feature joins with a line in this list.
import { lazy, type ComponentType } from 'react'

import { helpFeature } from './help/helpFeature.ts'
import type { Feature, PageName, PageProps, SectionName, SectionProps, ShellParts } from './shell/feature.ts'

export const features: readonly Feature[] = [helpFeature]

/** Of each module, the component that has the name under which the module was handed over. */
function onFirstUse(modules: Record<string, () => Promise<object>>) {
  return Object.entries(modules).map(([name, load]) => [
    name,
    lazy(async () => ({ default: ((await load()) as Record<string, ComponentType>)[name] as ComponentType })),
  ])
}

export const pages = Object.fromEntries(features.flatMap(({ pages: own = {} }) => onFirstUse(own))) as {
  readonly [Name in PageName]?: ComponentType<PageProps<Name>>
}

export const sections = Object.fromEntries(features.flatMap(({ sections: own = {} }) => onFirstUse(own))) as {
  readonly [Name in SectionName]?: ComponentType<SectionProps>
}

export const parts: Partial<ShellParts> = Object.assign({}, ...features.map((feature) => feature.parts))
