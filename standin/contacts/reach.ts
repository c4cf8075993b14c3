import { samePhone, toUsE164 } from '#shared/clients/phone.ts'
import type { World } from '#standin/world.ts'

import { clientSettings } from './clientSettings.ts'

interface ClientRecords {
  /** Numbers that answered STOP. */
  optedOut: string[]
}

/** Whom a practice can't text. */
export const unreachable = (world: World, practiceId: string) =>
  (world.feature<Record<string, ClientRecords>>('unreachable', () => ({}))[practiceId] ??= {
    optedOut: [],
  })

/** Why the practice's texts don't go out to this number: the client answered STOP, or asked the practice for no texts. */
export function textsStoppedBy(world: World, practiceId: string, phone: string): 'opted_out' | 'channel_pref' | null {
  if (unreachable(world, practiceId).optedOut.some((one) => samePhone(one, phone))) return 'opted_out'
  const { no_texts, secure_only } = clientSettings(world, practiceId, toUsE164(phone) ?? phone)
  return no_texts || secure_only ? 'channel_pref' : null
}
