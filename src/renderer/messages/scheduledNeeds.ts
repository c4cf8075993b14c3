/*
 * Works out which texts are affected when something is removed, as sentences that mostly come with
 * a path to where the user can act. A line or a colleague is judged by counts of scheduled texts.
 * A form, packet or form link is judged by searching quick replies, group texts and scheduled
 * texts for its link. A count of null means that the texts can't be seen, and is kept apart from
 * zero throughout.
 */
import { needsOfEach, type Need, type NeedsByKind } from '#renderer/data/needs/removable.ts'
import { leadsTo, lostLink, type LinkedThing } from '#renderer/data/reading/lostLink.ts'
import { conversationPath } from '#renderer/frame/shell/navigation.ts'
import { lineLabel } from '#shared/values/placeText.ts'
import { firstName, plural } from '#shared/values/words.ts'

import { at } from './group/groupTextWords.ts'
import { scheduledWhen } from './texting/sendLaterTimes.ts'

const path = '/messages'

/**
 * A list that isn't available counts as having no group texts ahead, so it adds no need.
 */
async function groupTextsAhead() {
  const list = await window.kivo.bulkTexts.list()
  return list.available ? list.items.filter(({ status }) => status === 'scheduled') : []
}

async function textsLinkingTo(thing: LinkedThing): Promise<Need[]> {
  const link = await lostLink(thing)
  if (!link) return []
  const isIn = ({ body }: { body: string | null }) => leadsTo(body, link.address)
  const { quickReplies, messages } = window.kivo
  // The three lists load side by side, and if one fails the whole answer fails rather than passing
  // for "nothing found".
  const [replies, ahead, texts] = await Promise.all([quickReplies.list(), groupTextsAhead(), messages.listScheduled()])
  return [
    ...replies
      .filter(isIn)
      .map(({ label }) => ({ text: `The quick reply “${label}” holds ${link.words}.`, path: '/settings?tab=calling' })),
    ...ahead
      .filter(isIn)
      .map(({ send_at }) => ({ text: `The group text for ${at(send_at)} holds ${link.words}.`, path })),
    ...texts.filter(isIn).map(({ conversation_id, send_at, created_at }) => ({
      text: `A text scheduled for ${scheduledWhen(send_at ?? created_at)} holds ${link.words}.`,
      path: conversationPath(conversation_id),
    })),
  ]
}

export const scheduledNeeds: NeedsByKind = {
  async line({ id }) {
    const count = await window.kivo.messages.countScheduled(id)
    if (count === null) return [{ text: 'Texts that may be scheduled from it won’t go out. You can’t see them here.' }]
    return count > 0 ? [{ text: `${plural(count, 'text')} that you scheduled from it won’t go out.`, path }] : []
  },
  /** A text doesn't say who wrote it, so whoever removes a colleague looks through those of the colleague's lines. */
  async colleague({ id, name }) {
    const { lines, messages } = window.kivo
    return needsOfEach(await lines.list(), async (line) => {
      const count = await messages.countScheduled(line.id)
      // Zero ends the work before the members are fetched. Null must go on, because unseen texts
      // still deserve a warning if the colleague is on the line.
      if (count === 0) return null
      const members = await lines.listMembers(line.id)
      if (!members.some(({ user_id }) => user_id === id)) return null
      const first = firstName(name) ?? name
      if (count === null)
        return {
          text: `Texts that ${first} may have scheduled from ${lineLabel(line)} will still go out, and you can’t see them here. Ask ${first} to cancel those that promise a time.`,
        }
      const texts = `${plural(count, 'scheduled text')} from ${lineLabel(line)}`
      return { text: `${texts} will still go out. Check that none promises a time with ${first}.`, path }
    })
  },
  form: textsLinkingTo,
  packet: textsLinkingTo,
  formLink: textsLinkingTo,
}
