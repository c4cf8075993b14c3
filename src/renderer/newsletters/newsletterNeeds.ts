import { readIsInNameOf } from '#renderer/data/isInNameOf.ts'
import { kivoConfig } from '#renderer/data/kivoConfig.ts'
import { needsOfEach, type NeedSource } from '#renderer/data/neededBy.ts'
import { samePhone } from '#shared/phone.ts'
import { sameEmail } from '#shared/sameEmail.ts'

import { listPath } from './addresses.ts'

/** The mailing lists that a client goes on getting. */
export const newsletterNeeds: NeedSource = async (thing) => {
  if ((thing.kind !== 'contact' && thing.kind !== 'unwantedEmail') || !kivoConfig.practiceScope) return []
  const { emails } = thing.person
  const phones = thing.kind === 'contact' ? thing.person.phones : []
  const [answer, isTheirs] = await Promise.all([window.kivo.mailingLists.list(), readIsInNameOf(thing.person)])
  return needsOfEach(answer.available ? answer.lists : [], async ({ list_id, name }) => {
    const found = await Promise.all(
      [...emails, ...phones].map((q) => window.kivo.mailingLists.members(list_id, { status: 'subscribed', q })),
    )
    const isOn = found.some(({ members }) =>
      members.some(
        ({ email, phone, first_name }) =>
          isTheirs(first_name) &&
          (emails.some((own) => sameEmail(own, email)) || phones.some((own) => samePhone(own, phone))),
      ),
    )
    return isOn && { text: `They stay subscribed to “${name}”.`, path: listPath(list_id) }
  })
}
