import { readIsInNameOf } from '#renderer/data/clients/isInNameOf.ts'
import { addressText, needsOfEach, type Need, type NeedSource, type Removable } from '#renderer/data/needs/removable.ts'
import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { leadsTo, lostLink } from '#renderer/data/reading/lostLink.ts'
import { samePhone } from '#shared/clients/phone.ts'
import { sameEmail } from '#shared/clients/sameEmail.ts'

import { listPath, NEWSLETTERS_PATH } from './addresses.ts'

/** Newsletters that go out by themselves, and lead there. */
async function newslettersLinkingTo(thing: Removable): Promise<Need[]> {
  const link = await lostLink(thing)
  const answer = link && (await window.kivo.newsletters.list())
  const scheduled = answer?.enabled ? answer.newsletters.filter(({ status }) => status === 'scheduled') : []
  return needsOfEach(scheduled, async ({ id, name }) => {
    const opened = await window.kivo.newsletters.get(id)
    if (!opened.ok) throw new Error(opened.error)
    const text = `The scheduled newsletter “${name}” holds ${link?.words}.`
    return !!link && leadsTo(opened.newsletter, link.address) && { text, path: NEWSLETTERS_PATH }
  })
}

/** Also the mailing lists that a client goes on getting. */
export const newsletterNeeds: NeedSource = async (thing) => {
  if (!kivoConfig.practiceScope) return []
  const isFormer = thing.kind === 'formerAddress'
  if (!isFormer && thing.kind !== 'contact' && thing.kind !== 'unwantedEmail') return newslettersLinkingTo(thing)
  // A client who has another address by now may still be subscribed with the former one.
  const { emails: current, former_emails: former = [] } = thing.person
  const emails = isFormer ? [thing.id] : [...current, ...former.map(({ email }) => email)]
  const phones = isFormer ? [thing.id] : thing.kind === 'contact' ? thing.person.phones : []
  const [answer, isTheirs] = await Promise.all([window.kivo.mailingLists.list(), readIsInNameOf(thing.person)])
  return needsOfEach(answer.available ? answer.lists : [], async ({ list_id, name }) => {
    const found = await Promise.all(
      [...new Set([...emails, ...phones])].map((q) =>
        window.kivo.mailingLists.members(list_id, { status: 'subscribed', q }),
      ),
    )
    const isOn = found.some(({ members }) =>
      members.some(
        ({ email, phone, first_name }) =>
          isTheirs(first_name) &&
          (emails.some((own) => sameEmail(own, email)) || phones.some((own) => samePhone(own, phone))),
      ),
    )
    const text = isFormer ? `“${name}” still goes to ${addressText(thing.id)}.` : `They stay subscribed to “${name}”.`
    return isOn && { text, path: listPath(list_id) }
  })
}
