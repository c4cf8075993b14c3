/*
 * Prepares three kinds of audience for group texts (booked visits, a waitlist and a mailing list)
 * and one text already sent to the list. The list is created thirty days back and the text twenty
 * days back, so the audience exists before the message that uses it. The actions then work on
 * whatever group texts and lists the world holds at that moment, and answer with a hint when
 * nothing fits.
 */
import { DAY_MS } from '#shared/time/day.ts'
import { textFromClient } from '#standin/messages.ts'
import { groupTexts, REPLY_WINDOW_MS, sendNext } from '#standin/messages/groupSending.ts'
import { createGroupText } from '#standin/messages/groupTexts.ts'
import { addList, confirmSignup, mailingLists, subscribe } from '#standin/newsletters/mailingLists.ts'
import { book, joinWaitlist } from '#standin/schedule/records.ts'
import { timestamp, type World } from '#standin/world.ts'

import type { Demo, DemoService } from './demo.ts'
import { CLIENTS, DAY, DEMO, STRANGER, worldAgo } from './demoPractice.ts'

/**
 * This id ties the steps together: the seed creates the list with it, the sent text aims at it and
 * the sign-up action looks it up.
 */
const LIST_ID = 'practice-news'
const { maya, jordan, priya, theo, grace, noah } = CLIENTS

function seedAudiences(world: World): void {
  const caller = ({ name, phone }: typeof maya) => ({ name, from_number: phone })
  for (const [index, client] of [maya, jordan, theo, grace].entries()) {
    // The four visits fall tomorrow at 9, 11, 13 and 15 o'clock, from 9 + 2 * index. setHours
    // works in the time zone of the machine running this, not of the practice.
    const startsAt = new Date(world.now() + DAY_MS).setHours(9 + 2 * index, 0, 0, 0)
    book(world, DEMO.frontDesk, new Date(startsAt).toISOString(), caller(client)).clinician_sub = DEMO.owner
  }
  for (const client of [priya, noah]) joinWaitlist(world, DEMO.frontDesk, caller(client))

  const earlier = worldAgo(world, 30 * DAY)
  const list = addList(earlier, DEMO.practiceId, {
    list_id: LIST_ID,
    name: 'Practice news',
    description: 'What’s new, once a month',
    notify: 'each',
  })
  for (const { name, phone, email } of [maya, priya, theo, grace, noah]) {
    // The first name is what stands before the first space. Noah signs up without agreeing to
    // texts, which gives the list a member with a phone but no consent.
    subscribe(earlier, list, {
      first_name: name.replace(/ .*/, ''),
      phone,
      email,
      textingConsent: phone !== noah.phone,
    })
  }
  // A member without a phone number, reachable by email alone.
  subscribe(earlier, list, { first_name: 'Ines', email: 'ines.duarte@example.com' })
  for (const member of list.members) confirmSignup(earlier, member)
  // Uses the present world, not the earlier one, so the owner's last look at the list is later
  // than the sign-ups seeded above.
  list.seenAt[DEMO.owner] = timestamp(world)
}

function seedSentGroupText(world: World): void {
  const earlier = worldAgo(world, 20 * DAY)
  createGroupText(earlier, DEMO.practiceId, DEMO.owner, {
    line_id: DEMO.frontDesk,
    moment: 'practice_update',
    audience: { kind: 'list', list_id: LIST_ID },
    body: 'Hi {first_name}, a note from {practice}: we are now open until 7 pm on Thursdays. Reply here with any questions.',
  })
  const [group] = groupTexts(world)
  // The assignment runs before sendNext gets the group, so its send time equals the clock it is
  // sent by, whatever time creation had chosen.
  if (group) sendNext(earlier, Object.assign(group, { sendAt: earlier.now(), quietHoursDelayed: false }))
}

export function groupTextDemo({ world }: DemoService): Demo {
  function reply(body = ''): string {
    // A group qualifies while its reply window is open and at least one person has been sent the
    // text. The reply comes from the first such person, so pressing again uses the same client as
    // long as the same group is found.
    const group = groupTexts(world).find(
      ({ sendAt, people }) => world.now() < sendAt + REPLY_WINDOW_MS && people.some(({ sent }) => sent),
    )
    const from = group?.people.find(({ sent }) => sent)?.phone
    if (!group || !from) return 'Send a group text from Kivo first.'
    textFromClient(world, group.lineId, { from, body })
    return 'A client has replied to the newest group text.'
  }

  function pause(): string {
    const group = groupTexts(world).find(({ status }) => status === 'scheduled' || status === 'sending')
    if (!group) return 'No group text is scheduled or sending.'
    // The status is set directly on the stored group, so whoever reads that row next sees it
    // paused.
    group.status = 'paused'
    return 'The group text is paused until someone resumes it.'
  }

  function signUp(): string {
    const list = mailingLists(world).find(({ list_id }) => list_id === LIST_ID)
    if (!list) return 'The practice has no list yet.'
    // Unlike the seeded members, Alex is not passed through confirmSignup here.
    subscribe(world, list, { first_name: 'Alex', phone: STRANGER, textingConsent: true })
    return `Alex has signed up to ${list.name}.`
  }

  return {
    title: 'Group texts',
    seed: () => {
      seedAudiences(world)
      seedSentGroupText(world)
    },
    actions: () => [
      {
        label: 'Reply to a group text',
        fields: [{ name: 'body', label: 'Reply', value: 'Thanks for letting me know!' }],
        run: ({ body }) => reply(body),
      },
      { label: 'Break the sending queue', run: pause },
      { label: 'Sign up to a list', run: signUp },
    ],
  }
}
