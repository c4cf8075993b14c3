// A practice with phone lines only, from its first colleague to the next day's sign-in. Each step begins where the one before ended.
import type { Page } from 'playwright-core'
import { expect, test, vi } from 'vitest'

import { leaveVoicemail } from '#standin/calls/history/callLogs.ts'
import { acceptInvite, invitesOf } from '#standin/lineMembers.ts'
import { lineRecords, type Line } from '#standin/lines.ts'
import { textFromClient } from '#standin/messages.ts'
import { practiceDetailsOf } from '#standin/practice/practiceDetails.ts'
import { decide } from '#standin/textingRegistration/carriers.ts'

import { launchKivo } from './support/launch.ts'
import { atARingingDesk, outsidePhones, press, sees } from './support/liveCalls.ts'
import { PASSWORD } from './support/portal.ts'
import { signIn } from './support/signIn.ts'
import { go, soon, tabTo } from './support/steps.ts'

const NORA = { email: 'nora@example.com', practice: 'juniper' }
const LEE = { email: 'lee@example.com', practice: 'juniper' }
const LENA = '+15415550172'
/**
 * Nora is the sole member and the owner, and texting is off. Lee's membership and the texting
 * registration therefore both have to come about during the test.
 */
const LINE: Line = {
  id: 'juniper-main',
  practiceId: 'juniper',
  displayName: 'Main Office',
  number: '+15415550130',
  members: ['kivo:nora'],
  roles: { 'kivo:nora': 'owner' },
  fields: { sms_enabled: false },
}
/**
 * Put straight into the practice's records. The registration further down picks a business type,
 * ticks a box and pays, but types none of these details.
 */
const BUSINESS = {
  legal_name: 'Juniper Therapy PLLC',
  entity_type: 'pllc',
  ein_last4: '6789',
  street: '9 Oak St',
  city: 'Eugene',
  state: 'OR',
  postal_code: '97401',
}
const PHOTO = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
  'base64',
)

/**
 * Looks inside the navigation only, so a button of the same name in the page's content is not
 * pressed. Callers pass a pattern such as /^Messages/ where the label may carry more than the bare
 * word.
 */
const openFromSidebar = (page: Page, name: string | RegExp) =>
  page.getByRole('navigation').getByRole('button', { name }).click(soon)

test('a colleague joins the line, and its first caller is registered for texts, answered and called back', async () => {
  // A copy, because this very object becomes the record in the service and is later handed to
  // decide. The constant keeps its starting values.
  const line = structuredClone(LINE)
  const { service, kivo, page, card, onCard } = await atARingingDesk(
    ({ world }) => {
      lineRecords(world).push(line)
      Object.assign(practiceDetailsOf(world, 'juniper').business, BUSINESS)
    },
    { build: 'line-only', who: NORA },
  )
  const { world, telephony } = service
  // A narrower window folds the sidebar.
  const size = { width: 1280, height: 600 }
  await page.setViewportSize(size)

  await openFromSidebar(page, 'Phone')
  await openFromSidebar(page, 'Lines')
  await press(page, '1 member')
  await page.getByLabel('Email').fill(LEE.email)
  await page.keyboard.press('Enter')
  await sees(page, `Invite sent to ${LEE.email}. They get Main Office when they accept.`)
  // Accepted in the service's records before Lee's computer starts, so the first sign-in already
  // finds the membership.
  for (const invite of invitesOf(world)) acceptInvite(world, invite)
  const lees = await signIn(await launchKivo({ service, build: 'line-only' }), LEE)
  await lees.setViewportSize(size)
  await page.keyboard.press('Escape')
  await openFromSidebar(page, /^Today/)
  // Both compare the code before Lee’s computer gets any key.
  const code = await lees.getByRole('img', { name: /^Code/ }).getAttribute('aria-label', soon)
  // Both computers must show the same code before Nora approves. If Lee's image had no label, code
  // would be null, and the wait for 'no code' would time out rather than let the approval go
  // ahead.
  await press(page, 'Review')
  await page.getByLabel(code ?? 'no code').waitFor(soon)
  await press(page, 'Approve')
  // Lee’s computer asks every 30 seconds whether it was approved, and then rings within a minute.
  await vi.waitUntil(() => telephony.linesOnline().length === 2, soon)

  // The inner await gives a function that opens phones, the outer one the phone opened for Lena's
  // number.
  const lena = await (await outsidePhones(service))(LENA)
  await lena.call(LINE.number)
  await onCard('Answer')
  await lena.shows('You hear the practice')
  await onCard('Call options')
  await (await card()).getByText('Add to contacts').click()
  await press(page, 'Save Contact')
  // Typed at whatever has the focus, with no field named. This passes only if the dialog has put
  // the keyboard in the name field by itself, while the call is still going on.
  await page.keyboard.type('Lena Ortega')
  await page.keyboard.press('Enter')
  await onCard('End call')
  await press(page, 'Message')
  await sees(page, 'Texting isn’t registered yet')

  await openFromSidebar(page, 'Lines')
  await press(page, 'SMS not set up')
  await page.getByRole('button', { name: /^Therapy/ }).click()
  await page.getByRole('checkbox', { name: /accurate/ }).check()
  await press(page, 'Pay $19.50 and submit')
  await press(page, 'Done')
  // The approval comes before Lena's text and Nora's reply, since the line was refused texting a
  // moment ago.
  decide(world, line, 'approve', '')
  // The size counts the decoded bytes, not the characters of the base64 text, which is about a
  // third longer.
  const photo = { mime: 'image/png', size: PHOTO.length, data_b64: PHOTO.toString('base64'), filename: 'card.png' }
  textFromClient(world, LINE.id, { from: LENA, body: 'My insurance card', media: [photo] })
  await openFromSidebar(page, /^Today/)
  // The contact panel gives way to the dialer, which keeps the keyboard.
  await press(page, 'Lena Ortega. Open contact')
  // The panel has to be open before the shortcut, or there would be nothing for the dialer to
  // replace.
  await page.getByRole('dialog').getByRole('heading', { name: 'Notes' }).waitFor()
  await page.keyboard.press('Control+d')
  const number = page.getByRole('textbox', { name: 'Phone number' })
  await number.and(page.locator(':focus')).waitFor()
  // Dropping '+1' leaves 5415550172, which the field must format as +1 (541) 555-0172. Slow single
  // keys, unlike fill, would go astray if the focus moved away partway through.
  await page.keyboard.type(LENA.slice(2), { delay: 100 })
  expect(await number.inputValue()).toBe('+1 (541) 555-0172')
  await page.keyboard.press('Escape')
  await press(page, 'Reply')
  await page.getByRole('button', { name: 'Open photo card.png' }).waitFor()
  await page.getByRole('textbox', { name: 'Text Lena Ortega' }).fill('Thank you, Lena.')
  await page.keyboard.press('Enter')
  await openFromSidebar(lees, 'Phone')
  await openFromSidebar(lees, /^Messages/)
  await sees(lees, 'You: Thank you, Lena.')

  await openFromSidebar(lees, 'Team chat')
  await lees.getByRole('textbox', { name: /^Message/ }).fill('Could you call Lena before noon?')
  await lees.keyboard.press('Enter')
  // The pattern matches the button with or without a count, and each use narrows it. First it must
  // read 'Team chat, 1 unread'; after the chat was opened it must be exactly 'Team chat'. Without
  // exact, the second check would also accept the unread label.
  const teamChat = page.getByRole('navigation').getByRole('button', { name: /^Team chat/ })
  await teamChat.and(page.getByRole('button', { name: 'Team chat, 1 unread' })).click(soon)
  await sees(page, 'Could you call Lena before noon?')
  await teamChat.and(page.getByRole('button', { name: 'Team chat', exact: true })).waitFor(soon)
  await openFromSidebar(page, /^Messages/)
  await page.getByRole('button', { name: /^Lena Ortega/ }).click(soon)
  await page.getByRole('textbox', { name: 'Text Lena Ortega' }).click(soon)

  // The keyboard goes round in a popover, and then on from the button that opened it.
  await page.keyboard.type('See you on Friday.')
  // Off while the text before is on its way.
  await page.getByRole('button', { name: 'Send later', disabled: false }).waitFor()
  await tabTo(page, 'Send later', 3)
  await page.keyboard.press('Enter')
  await page.getByRole('group', { name: 'Send later' }).and(page.locator(':focus')).waitFor()
  // Schedule is the last stop in the popover, so one more Tab has to come round to Date instead of
  // leaving the group.
  await tabTo(page, 'Schedule', 4)
  await page.keyboard.press('Tab')
  await page.getByRole('combobox', { name: 'Date' }).and(page.locator(':focus')).waitFor()
  await page.keyboard.press('Escape')
  // Escape must give the focus back to the 'Send later' button, because Send is reached from
  // there. The typed text has to survive the popover as well, as it is what gets sent.
  await tabTo(page, 'Send', 1)
  await page.keyboard.press('Enter')
  await page.getByRole('log').getByText('See you on Friday.').waitFor()

  await openFromSidebar(page, 'Schedule')
  // The tools beside it offer the same.
  await page.getByRole('status').getByRole('button', { name: 'Booking settings' }).click(soon)
  await press(page, 'Set up booking')
  await press(page, 'Change in Settings')
  await page.getByRole('heading', { name: 'Business Verification' }).waitFor()

  // The voicemail is left while Kivo is not running, so it can't arrive as a live event and must
  // be fetched after the start. The old page died with the application, hence the new one in
  // again.
  await kivo.killApplication()
  leaveVoicemail(world, LINE.id, { phone: LENA })
  await kivo.startAgain()
  const again = await kivo.screen()
  await again.getByPlaceholder('Password').fill(PASSWORD, soon)
  await again.keyboard.press('Enter')
  await press(again, 'Play')
  await again.getByRole('heading', { name: 'Lena Ortega' }).waitFor(soon)
  // The list of calls is one stop on the way to what is open beside it.
  await tabTo(again, /^Lena Ortega, Voicemail/, 4)
  await tabTo(again, 'More actions', 4)
  await tabTo(again, 'Call back', 8)
  await again.keyboard.press('Enter')
  await lena.press('Answer')
  await lena.shows('You hear the practice')
  await onCard('End call')
  // So short a call may have reached a mailbox, so Lena still waits.
  await sees(again, /Nora called/)

  await press(again, 'Settings')
  await press(again, 'Sign out')
  await again.getByRole('heading', { name: 'Get started with Kivo' }).waitFor(soon)
  await signIn(kivo, NORA)
  await go(again, '/messages')
  // Needs the contact's name and the last text in one button, so it matches only once both are
  // readable after signing in afresh.
  const thread = again.getByRole('button', { name: /^Lena Ortega.*See you on Friday/ })
  // count() answers at once without waiting, so it is polled. Exactly 1 also rules out the same
  // thread being listed twice.
  await expect.poll(() => thread.count(), soon).toBe(1)
})
