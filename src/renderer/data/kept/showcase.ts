import { createContext, useContext } from 'react'

import { phoneKey } from '#shared/clients/phone.ts'

/** What a demonstration shows in place of a practice's own data, by phone number. */
export interface Showcase {
  names: Readonly<Record<string, string>>
  texts: Readonly<Record<string, unknown>>
  appointments: Readonly<Record<string, unknown>>
  statuses: Readonly<Record<string, unknown>>
}

export const ShowcaseContext = createContext<Showcase | null>(null)

/** Null in ordinary use. */
export const useShowcase = (): Showcase | null => useContext(ShowcaseContext)

export function showcaseName(sample: Showcase | null, phone: string): string | undefined {
  const key = phoneKey(phone)
  return Object.entries(sample?.names ?? {}).find(([number]) => phoneKey(number) === key)?.[1]
}
