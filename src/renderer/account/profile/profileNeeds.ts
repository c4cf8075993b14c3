import type { NeedsByKind } from '#renderer/data/needs/removable.ts'
import { formatPhone, samePhone } from '#shared/clients/phone.ts'

export const profileNeeds: NeedsByKind = {
  /** Of the person at the screen: nobody reads a colleague's mobile. */
  async formerMobile({ id }) {
    const mobile = await window.kivo.profile.mobile()
    if (!samePhone(mobile?.phone_e164, id)) return []
    return [{ text: `Calls passed to you still ring ${formatPhone(id)}.`, path: '/settings?tab=profile' }]
  },
}
