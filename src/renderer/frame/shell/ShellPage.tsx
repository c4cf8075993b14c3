/*
 * Finds the page registered under a name and gives it the shell's props and those from its address
 * as one flat set. The address is spread last, so it wins where both have the same name.
 */
import type { ComponentType } from 'react'

import { pages } from '#renderer/frame/routes.tsx'

import type { PageAddress, PageName, ShellProps } from './feature.ts'

export interface ShellPageProps<Name extends PageName> {
  name: Name
  shell: ShellProps
  /** What the page's address says. */
  address: PageAddress[Name]
}

export function ShellPage<Name extends PageName>({ name, shell, address }: ShellPageProps<Name>) {
  const Page = pages[name] as ComponentType<object>
  return <Page {...shell} {...address} />
}
