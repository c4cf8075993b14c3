import type { ComponentType } from 'react'
import { useLocation } from 'react-router'

import { pages } from '#renderer/frame/routes.tsx'

import type { PageAddress, PageName, ShellProps } from './feature.ts'
import { routeForPath } from './navRoutes.ts'
import { NotBuiltYet } from './NotBuiltYet.tsx'

export interface ShellPageProps<Name extends PageName> {
  name: Name
  shell: ShellProps
  /** What the page's address says. */
  address: PageAddress[Name]
}

/** A page of a feature, or its name while nobody has built it. */
export function ShellPage<Name extends PageName>({ name, shell, address }: ShellPageProps<Name>) {
  const { pathname } = useLocation()
  const Page = pages[name] as ComponentType<ShellProps> | undefined
  return Page ? <Page {...shell} {...address} /> : <NotBuiltYet name={routeForPath(pathname).label} />
}
