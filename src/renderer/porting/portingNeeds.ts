/*
 * Warns, before someone leaves the practice, about incoming numbers that have only that person to
 * answer them.
 */
import type { Leaver, Need } from '#renderer/data/needs/removable.ts'
import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { formatPhone } from '#shared/clients/phone.ts'
import { firstName } from '#shared/values/words.ts'

import { openTransfers } from './portStages.ts'

/** Numbers on their way to the practice that would ring nobody else once they arrive. */
export async function numbersArrivingFor({ id, name }: Leaver): Promise<Need[]> {
  if (!kivoConfig.practiceScope) return []
  // `every` is true for an empty list, so the length check keeps out numbers with nobody assigned.
  // Drafts count too, as `openTransfers` includes them.
  const arriving = openTransfers(await window.kivo.porting.list()).filter(
    ({ answer_subs }) => answer_subs.length > 0 && answer_subs.every((sub) => sub === id),
  )
  return arriving.map(({ phone_number }) => ({
    text: `${formatPhone(phone_number)}, which is moving to Kivo, will ring only ${firstName(name)}.`,
    path: '/lines',
  }))
}
