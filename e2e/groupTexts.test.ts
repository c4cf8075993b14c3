import { expect, onTestFinished, test, vi } from 'vitest'

import { DAY_MS } from '#shared/time/day.ts'
import { sentTexts, textFromClient } from '#standin/messages.ts'
import { groupTexts } from '#standin/messages/groupSending.ts'
import { messagingSettingsOf } from '#standin/practice/messagingSettings.ts'
import { refuse, refusing } from '#standin/router.ts'
import { appointments, book } from '#standin/schedule/records.ts'

import { atTheDesk } from './support/atTheDesk.ts'
import { accessibilityFaults } from './support/axe.ts'
import { confirm } from './support/settled.ts'
import { button, go, soon } from './support/steps.ts'

const FRONT = 'willow-front'
/**
 * Takes a single digit: client 2 gets +15035550142.
 */
const numberOf = (client: number) => `+1503555014${client}`

/** The composer for a closure, with one client booked today and three tomorrow. The service's clock is a minute behind. */
async function withComposer() {
  // The days are the practice's.
  vi.stubEnv('TZ', 'America/Los_Angeles')
  onTestFinished(() => void vi.unstubAllEnvs())
  const desk = await atTheDesk({ clockOffsetMs: -60_000, wholeSeconds: true })
  const { service, page } = desk
  const { world } = service
  // Otherwise the outcome could depend on the time of day at which the tests run.
  messagingSettingsOf(world, 'willow').quiet_hours.enabled = false
  // Late in the day: whoever was seen earlier isn't texted.
  const bookIn = (days: number, client: number) =>
    book(world, FRONT, new Date(new Date(Date.now() + days * DAY_MS).setHours(23, 55 + client)).toISOString(), {
      from_number: numberOf(client),
      name: `Client ${client}`,
    })
  // Client 0 gets today at 23:55, clients 1 to 3 tomorrow from 23:56 to 23:58. Client 4, booked
  // later, takes 23:59; a client 5 would slip into the following day and out of the count.
  bookIn(0, 0)
  for (const client of [1, 2, 3]) bookIn(1, client)

  await go(page, '/messages')
  await page.getByRole('tab', { name: 'Group' }).click()
  await button(page, 'New group text').click()
  await page.getByRole('radio', { name: 'Office closed' }).click()
  await button(page, 'Send to 1 person').waitFor()
  return { ...desk, world, bookIn }
}

test('a group text goes only to people who were counted, and Undo leaves none', async () => {
  const { service, world, page, bookIn } = await withComposer()
  // hold keeps the request waiting until answer is called, and then it fails with 503. That gives
  // the test time to see "Counting…" and afterwards a count that failed.
  const answer = service.router.hold('POST /bulk-texts/preview', refuse(503, 'UNAVAILABLE', {}, ''))
  await page.getByRole('radio', { name: 'Tomorrow' }).click()
  expect(await button(page, 'Counting…').isDisabled()).toBe(true)
  answer()
  await button(page, 'Count again').waitFor()
  expect(await button(page, /^Send to/).isDisabled()).toBe(true)
  await button(page, 'Count again').click()
  await page.getByText('Cancel these 3 appointments').click()
  await vi.waitUntil(() => button(page, 'Send to 3 people').isEnabled(), soon)
  expect(await accessibilityFaults(page)).toEqual([])

  // Booked after the count of 3, so sending must be refused with nothing recorded until the button
  // itself says 4.
  bookIn(1, 4)
  await button(page, 'Send to 3 people').click()
  await page.getByText('More people would get this than were counted.').waitFor()
  expect(groupTexts(world)).toEqual([])

  await button(page, 'Send to 4 people').click()
  await page.getByText(/^Sending to 4 people in \d+s$/).waitFor()
  // The second click falls where Undo was a moment ago and must not set anything off.
  await button(page, 'Undo').dblclick({ delay: 100 })
  await page.getByText('Undone. Nothing was sent.').waitFor()

  await button(page, 'Send to 4 people').click()
  await page.getByText(/^Finished .* · from Front desk$/).waitFor()
  // The newest comes first: the undone attempt stays in the records as cancelled.
  expect(groupTexts(world).map(({ status }) => status)).toEqual(['done', 'cancelled'])
  // Of five bookings, the four of tomorrow were texted and cancelled; today's is the one still
  // booked.
  expect([sentTexts(world).length, appointments(world).filter(({ status }) => status === 'booked').length]).toEqual([
    4, 1,
  ])
  const cancelled = page.getByRole('list', { name: 'Cancelled appointments' }).getByRole('listitem')
  await vi.waitFor(async () => expect(await cancelled.count()).toBe(4), soon)

  textFromClient(world, FRONT, { from: numberOf(2), body: 'Thanks for telling me' })
  const reply = page
    .getByRole('region', { name: 'Conversation' })
    .getByRole('button', { name: 'Thanks for telling me' })
  await reply.waitFor()
  expect(await accessibilityFaults(page)).toEqual([])
  await reply.click()
  await page
    .getByRole('log')
    .getByText(/Willow Counseling is closed on/)
    .waitFor()

  // The Enter that opens the composer chooses nothing in it.
  await button(page, 'New text').press('Enter')
  // Matches an item once it has the focus, so each press below also waits for the focus to get
  // there.
  const focused = (name: string) => page.getByRole('menuitem', { name }).and(page.locator(':focus'))
  await focused('To one person').press('ArrowDown')
  await focused('To a group').press('Enter')
  await page.getByRole('radio', { name: 'Office closed' }).waitFor()
})

test('after a lost answer, sending stays shut until a look at the list finds the group text', async () => {
  const { service, world, page } = await withComposer()
  await page.getByText('Keep this appointment').click()
  // The service takes the group text, but the app never hears of it. The list fails too, for as
  // long as heal isn't called, so the first Check can't settle the matter.
  service.router.fail('POST /bulk-texts', { kind: 'lost-answer' })
  service.router.fail('GET /bulk-texts', refusing(503, 'UNAVAILABLE'), Infinity)
  await button(page, 'Send to 1 person').click()
  await page.getByText('Kivo can’t tell whether this group text went out.').waitFor()
  await button(page, 'Check').click()
  await page.getByText('Kivo still can’t tell').waitFor()
  service.router.heal()
  // Now the list answers and shows the group text, which can be cancelled like any other.
  await button(page, 'Check').click()

  await button(page, 'Cancel group text').click()
  await confirm(page, 'Cancel group text')
  await page.getByText(/^Cancelled .* · from Front desk$/).waitFor()
  // One record proves that nothing was sent a second time.
  expect(groupTexts(world)).toHaveLength(1)
})
