import type { NeedSource } from '#renderer/data/needs/removable.ts'
import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { formatPhone } from '#shared/clients/phone.ts'
import { firstName } from '#shared/values/words.ts'

import { openTransfers } from './portStages.ts'

/** Numbers on their way to the practice that would ring nobody else once they arrive. */
export const portingNeeds: NeedSource = async (thing) => {
  if (thing.kind !== 'colleague' || !kivoConfig.practiceScope) return []
  const arriving = openTransfers(await window.kivo.porting.list()).filter(
    ({ answer_subs }) => answer_subs.length > 0 && answer_subs.every((sub) => sub === thing.id),
  )
  return arriving.map(({ phone_number }) => ({
    text: `${formatPhone(phone_number)}, which is moving to Kivo, will ring only ${firstName(thing.name)}.`,
    path: '/lines',
  }))
}
