/*
 * Lists what still depends on a contact or a colleague, as sentences with a place to go. A
 * contact's needs are scheduled texts, each with its own fix; a colleague's are the clients
 * assigned to them, gathered in one sentence.
 */
import type { Need, NeedsByKind } from '#renderer/data/needs/removable.ts'
import { conversationPath } from '#renderer/frame/shell/navigation.ts'
import { scheduledTo } from '#renderer/messages/texting/scheduledTo.ts'
import { displayName, type PersonRecord } from '#shared/clients/contacts.ts'
import { formatPhone } from '#shared/clients/phone.ts'
import { phonesEverOf } from '#shared/clients/phoneOwners.ts'
import { andList, firstName, plural } from '#shared/values/words.ts'

import { visitWhen } from './story/storyWords.ts'

async function scheduledTexts(contact: PersonRecord): Promise<Need[]> {
  // `phonesEverOf` is used in place of the current numbers, so that a text still due to a former
  // number is found too.
  const texts = await scheduledTo(phonesEverOf(contact))
  return texts.map(({ id, conversation_id, send_at, created_at, phone }) => ({
    text: `The text for ${visitWhen(send_at ?? created_at)} still goes out to ${formatPhone(phone)}.`,
    path: conversationPath(conversation_id),
    fix: { label: 'Cancel the text', run: () => window.kivo.messages.cancelScheduled(id) },
  }))
}

export const contactNeeds: NeedsByKind = {
  contact: ({ person }) => scheduledTexts(person),
  async colleague({ id, name }) {
    // All contacts are read and filtered here, and closed ones don't count. With nobody left there
    // is no need at all, rather than a sentence about 0 clients.
    const theirs = (await window.kivo.people.list()).filter(
      ({ assigned_to, status }) => assigned_to === id && status !== 'closed',
    )
    if (theirs.length === 0) return []
    // Contacts can't be listed by clinician, and one who has left shows nowhere.
    const names = andList(theirs.map(displayName).toSorted((one, other) => one.localeCompare(other)))
    const clients = plural(theirs.length, 'client')
    return [{ text: `${firstName(name)} is the clinician of ${clients}: ${names}.`, path: '/contacts' }]
  },
}
