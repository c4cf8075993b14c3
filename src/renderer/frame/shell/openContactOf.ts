import type { Sender } from '#renderer/data/clients/whoWrote.ts'
import { writtenBy } from '#renderer/data/clients/writtenBy.ts'

import { contactPath, navigateTo } from './navigation.ts'

/** Opens the contact of whoever wrote. If it isn't known, Contacts offers to add one with what they told. */
export function openContactOf({ name, email }: Sender, personId: string | undefined, phone: string | null): void {
  if (personId) return navigateTo(contactPath(personId))
  const address = phone || email
  if (!address) return
  writtenBy.set({ phone, name, email })
  navigateTo(`/contact/${encodeURIComponent(address)}`)
}
