/*
 * Plays a visitor of the website on the service's side and follows the chat through the screens:
 * the list of conversations, the log, a text to the visitor and the dashboard. The same `visitor`
 * goes on acting while the page is open, so later steps depend on what it has said so far. At the
 * end a new name is left, and the contact list is read until it appears.
 */
import { expect, test, vi } from 'vitest'

import { playVisitor } from '#standin/receptionist/webChats.ts'
import { refusing } from '#standin/router.ts'

import { atTheDesk } from './support/atTheDesk.ts'
import { accessibilityFaults } from './support/axe.ts'
import { go, run, soon } from './support/steps.ts'

test('a visitor’s chat appears when they leave their number, and leads to a text', async () => {
  const { service, page } = await atTheDesk()
  await go(page, '/messages')
  await page.getByRole('list', { name: 'Conversations, newest first' }).waitFor()
  const visitor = playVisitor(service.world, 'willow')
  // The question contains markup and the card a script address. The log must show the first as
  // plain text and must not make a link of the second, while the `https` card after it does become
  // one.
  visitor.ask('<img src=x> Do you see couples?', 'We do.', {
    kind: 'video',
    title: 'Click me',
    url: 'javascript:alert(1)',
  })
  visitor.ask('What is it like?', 'Have a look.', {
    kind: 'video',
    title: 'A first session',
    url: 'https://example.com/v',
  })
  const lena = { name: 'Lena Okoro', phone: '+15035550133' }
  visitor.leaveDetails({ ...lena, message: 'Do you have time for us?' })
  await page.getByRole('button', { name: /left a number/ }).waitFor()
  visitor.leaveDetails({ ...lena, message: 'Evenings, please.' })

  service.router.fail('GET /practice/chat-sessions/:id/messages', refusing(503, 'UNAVAILABLE'))
  // Two questions with an answer each make the four messages. The details left twice are not
  // counted.
  await page.getByRole('button', { name: '4 messages · chatting now · left a number' }).click()
  const log = page.getByRole('log', { name: 'Website chat with Lena Okoro' })
  await log.getByRole('button', { name: 'Try again' }).click()
  await log.getByText('<img src=x> Do you see couples?').waitFor()
  expect(await log.getByRole('link').allInnerTexts()).toEqual(['A first session'])
  // The address that the service stores in place of a missing one is not shown.
  expect(await log.getByText('Lena Okoro · (503) 555-0133', { exact: true }).count()).toBe(2)
  // The quotation mark at the start picks the two notes out of the log, and the comparison also
  // checks their order.
  expect(await log.getByText(/^“/).allInnerTexts()).toEqual(['“Do you have time for us?”', '“Evenings, please.”'])
  expect(await accessibilityFaults(page)).toEqual([])

  await page.getByRole('button', { name: 'Text Lena' }).click()
  await page.getByRole('heading', { name: 'New text' }).waitFor()

  // What was read without an answer still waits.
  await go(page, '/dashboard')
  // A locator is looked up anew at each use, so this one still works after the chat has been
  // opened and the dashboard is shown again.
  const waiting = page.getByRole('listitem').filter({ hasText: '“Evenings, please.” · Website chat' })
  await waiting.hover()
  await waiting.getByRole('button', { name: 'Open', exact: true }).click()
  await page.getByRole('button', { name: 'Read the chat with Lena Okoro' }).first().click()
  await log.getByText('What is it like?').waitFor()
  await go(page, '/dashboard')
  // `click` doesn't look at the box afterwards, as `check` would. The row may be gone by then.
  await waiting.getByRole('checkbox', { name: 'Done' }).click()
  await waiting.waitFor({ state: 'detached' })

  // Whoever texts a visitor at once finds a contact to mark as contacted.
  visitor.leaveDetails({ name: 'Omar Haddow', phone: '+15035550871' })
  const contacts = () => run<{ first_name: string }[]>(page, 'people.list()')
  await vi.waitFor(async () => expect((await contacts()).map((one) => one.first_name)).toContain('Omar'), soon)
})
