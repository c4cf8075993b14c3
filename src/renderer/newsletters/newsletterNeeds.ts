/*
 * Finds what still depends on a client, form, packet or form link, and reports each find as a
 * sentence with a path to go to. For a client it looks for lists that still have one of their
 * addresses as subscribed; for the others it opens the scheduled newsletters and looks for the
 * link.
 */
import { addressesEverOf, addressText, isAmong } from '#renderer/data/clients/addresses.ts'
import { needsOfEach, type Need, type NeedsByKind, type Removable } from '#renderer/data/needs/removable.ts'
import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { leadsTo, lostLink, type LinkedThing } from '#renderer/data/reading/lostLink.ts'
import { andList } from '#shared/values/words.ts'

import { listPath, NEWSLETTERS_PATH } from './addresses.ts'

/** Newsletters that go out by themselves, and lead there. */
async function newslettersLinkingTo(thing: LinkedThing): Promise<Need[]> {
  // Without a link the newsletters aren't asked for at all, and the empty array gives no needs.
  const link = await lostLink(thing)
  const answer = link && (await window.kivo.newsletters.list())
  const scheduled = answer?.enabled ? answer.newsletters.filter(({ status }) => status === 'scheduled') : []
  return needsOfEach(scheduled, async ({ id, name }) => {
    const opened = await window.kivo.newsletters.get(id)
    // A newsletter that can't be opened stops the check with an error, since skipping it would
    // look the same as finding no link.
    if (!opened.ok) throw new Error(opened.error)
    const text = `The scheduled newsletter “${name}” holds ${link?.words}.`
    return !!link && leadsTo(opened.newsletter, link.address) && { text, path: NEWSLETTERS_PATH }
  })
}

/** The mailing lists that a client goes on getting. */
async function contactNeeds({ person }: Removable<'contact'>): Promise<Need[]> {
  const addresses = addressesEverOf(person)
  const answer = await window.kivo.mailingLists.list()
  return needsOfEach(answer.available ? answer.lists : [], async ({ list_id, name }) => {
    const found = await Promise.all(
      addresses.map(async (q) => {
        const { members } = await window.kivo.mailingLists.members(list_id, { status: 'subscribed', q })
        // The search may return people who match only loosely, so each one is compared with the
        // address itself. No match gives an empty array, which flat() then drops.
        return members.some(({ email, phone }) => isAmong([q], phone, email)) ? addressText(q) : []
      }),
    )
    const subscribed = found.flat()
    const text = `“${name}” still goes to ${andList(subscribed)}.`
    return subscribed.length > 0 && { text, path: listPath(list_id) }
  })
}

/**
 * Outside the practice scope no kind has a check here, so these calls are never made.
 */
export const newsletterNeeds: NeedsByKind = kivoConfig.practiceScope
  ? { contact: contactNeeds, form: newslettersLinkingTo, packet: newslettersLinkingTo, formLink: newslettersLinkingTo }
  : {}
