/*
 * Stocks the practice with a second mailing list and one newsletter each for the sent, scheduled
 * and unsent cases, and offers actions that move them along. Words come from the built-in designs,
 * and dates are set to nine in the morning in the practice's own time zone. The actions search the
 * stored rows by status when pressed and edit them in place, raising the version so that a change
 * can be told from the state before it.
 */
import { addDay, dayOf } from '#shared/time/day.ts'
import { addList, confirmSignup, mailingLists, subscribe } from '#standin/newsletters/mailingLists.ts'
import { addNewsletter, DESIGNS, newslettersOf, type NewsletterRow } from '#standin/newsletters/newsletterRecords.ts'
import { zoneOf } from '#standin/practice/practiceDetails.ts'
import { momentIn } from '#standin/schedule/openTimes.ts'
import { timestamp, type World } from '#standin/world.ts'

import type { Demo, DemoService } from './demo.ts'
import { DAY, DEMO, worldAgo } from './demoPractice.ts'

const { practiceId } = DEMO
/**
 * An unknown design id gives a null spec instead of failing, and editDraft then refuses that
 * newsletter as having no words.
 */
const wordsOf = (designId: string): Pick<NewsletterRow, 'content' | 'origin'> => ({
  origin: `kivo_design:${designId}`,
  content: { type: 'blocks', spec: DESIGNS.find(({ design_id }) => design_id === designId)?.words.therapy ?? null },
})

function seed(world: World): void {
  const zone = zoneOf(world, practiceId)
  // Days are counted on the practice's calendar before nine o'clock is applied, so a clock change
  // in between does not shift the hour. nineOn(-24) lies 24 days back and nineOn(3) three days
  // ahead.
  const nineOn = (days: number) =>
    new Date(momentIn(zone, addDay(dayOf(world.now(), zone), days), '09:00')).toISOString()
  const lastMonth = worldAgo(world, 20 * DAY)
  const groups = addList(lastMonth, practiceId, { name: 'Evening groups', notify: 'off' })
  subscribe(lastMonth, groups, { first_name: 'Lena', email: 'lena.park@example.com' })
  // Omar signs up now and Lena twenty days ago; neither is confirmed here, and confirmNext looks
  // for pending members.
  subscribe(world, groups, { first_name: 'Omar', email: 'omar.haddad@example.com' })
  // The first list stored for the practice is taken, not one chosen by name, so the result depends
  // on which lists were added earlier.
  const [news] = mailingLists(world).filter((list) => list.practiceId === practiceId)
  const list_ids = news ? [news.list_id] : []

  addNewsletter(world, practiceId, {
    ...wordsOf('monthly-news'),
    name: 'News in spring',
    subject: 'What’s new at Willow Therapy',
    status: 'sent',
    list_ids,
    sent_at: nineOn(-24),
    results: { sent: 6, delivered: 6 },
  })
  addNewsletter(world, practiceId, {
    ...wordsOf('office-closed'),
    name: 'Closed over the holidays',
    subject: 'We’re closed next week',
    status: 'scheduled',
    list_ids,
    send_at: nineOn(3),
  })
  addNewsletter(world, practiceId, { ...wordsOf('monthly-news'), name: 'Monthly news', list_ids })
}

export function newslettersDemo({ world }: DemoService): Demo {
  // Returns the first match, which is the newest only while the stored rows keep the latest first.
  const newest = (status: NewsletterRow['status']) =>
    newslettersOf(world, practiceId).newsletters.find((one) => one.status === status)

  function confirmNext(): string {
    // Searches the members of every list in the world, in stored order, and confirms one per
    // press.
    const member = mailingLists(world)
      .flatMap(({ members }) => members)
      .find(({ status }) => status === 'pending')
    if (!member) return 'Nobody waits to confirm.'
    confirmSignup(world, member)
    return `${member.first_name} is on the list now.`
  }

  function editDraft(): string {
    const draft = newest('draft')
    // This one test covers a missing draft, content of another type and a design without words.
    if (draft?.content.type !== 'blocks' || !draft.content.spec) return 'There is no draft with words.'
    const { spec } = draft.content
    const line = { type: 'text' as const, text: [{ t: 'text' as const, value: 'Sam was here too.' }] }
    // The blocks are copied before the line is added, because the spec can be the very object held
    // in DESIGNS; pushing onto it would change the design for later newsletters.
    draft.content = { type: 'blocks', spec: { ...spec, blocks: [...spec.blocks, line] } }
    draft.version += 1
    draft.updated_at = timestamp(world)
    return `A colleague has changed “${draft.name}”.`
  }

  function send(): string {
    const scheduled = newest('scheduled')
    if (!scheduled) return 'No newsletter is scheduled.'
    // Nothing is mailed: the row is marked as sent with a fixed count of 6, and any earlier
    // results are replaced whole.
    Object.assign(scheduled, { status: 'sent', sent_at: timestamp(world), results: { sent: 6 } })
    scheduled.version += 1
    return `“${scheduled.name}” has gone out.`
  }

  return {
    title: 'Newsletters',
    seed: () => seed(world),
    actions: () => [
      { label: 'Confirm a sign-up', run: confirmNext },
      { label: 'A colleague edits the newest draft', run: editDraft },
      { label: 'The scheduled newsletter goes out', run: send },
    ],
  }
}
