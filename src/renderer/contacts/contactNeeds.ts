import type { Need, NeedSource } from '#renderer/data/needs/removable.ts'
import { conversationPath } from '#renderer/frame/shell/navigation.ts'
import { scheduledTo } from '#renderer/messages/texting/scheduledTo.ts'
import { displayName, type PersonRecord } from '#shared/clients/contacts.ts'
import { andList, firstName, plural } from '#shared/values/words.ts'

import { visitWhen } from './story/storyWords.ts'

async function scheduledTexts({ phones }: PersonRecord): Promise<Need[]> {
  const texts = await scheduledTo(phones)
  return texts.map(({ id, conversation_id, send_at, created_at }) => ({
    text: `The text for ${visitWhen(send_at ?? created_at)} still goes out to them.`,
    path: conversationPath(conversation_id),
    fix: { label: 'Cancel the text', run: () => window.kivo.messages.cancelScheduled(id) },
  }))
}

const WORDS_SHOWN = 60
const beginning = (body: string) => {
  const words = body.trim().replaceAll(/\s+/g, ' ')
  return words.length > WORDS_SHOWN ? `${words.slice(0, WORDS_SHOWN)}…` : words
}

/** What somebody wrote for a visit that won't take place. The visit's own reminders end with it. */
async function textsAboutVisits(phones: string[]): Promise<Need[]> {
  const texts = (await scheduledTo(phones)).filter(({ automatic }) => !automatic)
  return texts.map(({ id, conversation_id, body, send_at, created_at }) => ({
    text: `“${beginning(body)}” still goes out on ${visitWhen(send_at ?? created_at)}.`,
    path: conversationPath(conversation_id),
    fix: { label: 'Cancel the text', run: () => window.kivo.messages.cancelScheduled(id) },
  }))
}

export const contactNeeds: NeedSource = async (thing) => {
  if (thing.kind === 'contact') return scheduledTexts(thing.person)
  if (thing.kind === 'visits') return textsAboutVisits(thing.clients.flatMap(({ clientPhone }) => clientPhone ?? []))
  if (thing.kind !== 'colleague') return []
  const theirs = (await window.kivo.people.list()).filter(
    ({ assigned_to, status }) => assigned_to === thing.id && status !== 'closed',
  )
  if (theirs.length === 0) return []
  // Contacts can't be listed by clinician, and one who has left shows nowhere.
  const names = andList(theirs.map(displayName).toSorted((one, other) => one.localeCompare(other)))
  const clients = plural(theirs.length, 'client')
  return [{ text: `${firstName(thing.name)} is the clinician of ${clients}: ${names}.`, path: '/contacts' }]
}
