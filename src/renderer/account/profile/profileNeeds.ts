import type { NeedSource } from '#renderer/data/needs/removable.ts'
import { formatPhone, samePhone } from '#shared/clients/phone.ts'

/** Of the person at the screen: nobody reads a colleague's mobile. */
export const profileNeeds: NeedSource = async (thing) => {
  if (thing.kind !== 'formerMobile') return []
  const mobile = await window.kivo.profile.mobile()
  if (!samePhone(mobile?.phone_e164, thing.id)) return []
  return [{ text: `Calls passed to you still ring ${formatPhone(thing.id)}.`, path: '/settings?tab=profile' }]
}
