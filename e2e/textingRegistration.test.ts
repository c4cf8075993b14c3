/*
 * Takes a practice through registering its numbers for texting, with the carriers and the fee
 * played by the service. `atTheNumbers` changes the line before Kivo starts and then opens the
 * page on which each test acts. What the screen says is compared with the list of charges, which
 * shows whether anything was paid, and how often. The last test uses the same page for the members
 * of a line and for linking a phone.
 */
import type { Page } from 'playwright-core'
import { expect, test, vi } from 'vitest'

import { currentVersion, keyOf } from '#standin/keyRecords.ts'
import { lineRecords, setFields, type Line } from '#standin/lines.ts'
import { playPhone } from '#standin/playPhone.ts'
import { practiceDetailsOf } from '#standin/practice/practiceDetails.ts'
import { refusing } from '#standin/router.ts'
import { decide, textingFees } from '#standin/textingRegistration/carriers.ts'

import { launchKivo } from './support/launch.ts'
import { press, sees } from './support/liveCalls.ts'
import { signIn } from './support/signIn.ts'
import { serve, soon, type Service } from './support/steps.ts'

/**
 * The state is written out in full, and the first test expects it to have become "OR" after
 * submitting. Of the EIN, just the last four digits are known.
 */
const BUSINESS = {
  legal_name: 'Willow Counseling PLLC',
  entity_type: 'pllc',
  ein_last4: '4821',
  street: '1200 SW Willow St',
  city: 'Portland',
  state: 'Oregon',
  postal_code: '97205',
  website: 'willowcounseling.example',
}

/** The numbers page of a practice whose front desk can't text yet. */
async function atTheNumbers(prepare: (front: Line, service: Service) => void) {
  const service = await serve()
  const [front] = lineRecords(service.world)
  if (!front) throw new Error('The demo practice has no line')
  Object.assign(practiceDetailsOf(service.world, 'willow').business, BUSINESS)
  // Runs before the launch, so that Kivo finds the line already changed when it first loads it.
  prepare(front, service)
  const page = await signIn(await launchKivo({ service, build: 'line-only' }))
  await page.evaluate(`location.hash = '/lines'`)
  return { service, front, page }
}

const confirmBox = (page: Page) => page.getByRole('checkbox', { name: /accurate/ })

test('a campaign is paid once at the fee that was confirmed, and again only after the carriers refused it', async () => {
  const { service, front, page } = await atTheNumbers((line) => setFields(line, { sms_enabled: false }))
  const { world, router } = service
  await press(page, 'SMS not set up')
  await page.getByRole('button', { name: /^Therapy/ }).click(soon)
  await confirmBox(page).check(soon)
  // The page has loaded the old fee by now, so its button still says $19.50 while the service asks
  // for 2500 cents. The press must lead to a new confirmation and not to a charge.
  textingFees(world).cents = 2500
  await press(page, 'Pay $19.50 and submit')
  await sees(page, 'The registration fee changed to $25.00. Please review and confirm again.')
  expect(textingFees(world).charges).toEqual([])
  await confirmBox(page).check()
  router.fail('POST /lines/:id/submit-10dlc', { kind: 'lost-answer' })
  await press(page, 'Pay $25.00 and submit')
  await sees(page, 'Campaign Submitted')
  await press(page, 'Done')
  // The answer to the payment was lost, yet the screen shows the campaign as submitted and there
  // is one charge, at the fee confirmed last.
  expect(textingFees(world).charges).toEqual([{ lineId: front.id, cents: 2500 }])
  // The EIN field stayed empty.
  expect(practiceDetailsOf(world, 'willow').business).toMatchObject({ ein_last4: '4821', state: 'OR' })

  decide(world, front, 'refuse', '• Name the practice • Say how to opt out')
  await press(page, 'SMS rejected')
  await page.getByRole('dialog').getByRole('listitem').filter({ hasText: 'Name the practice' }).waitFor()
  await confirmBox(page).check(soon)
  // The answer to the submission is lost and the question about its outcome is refused too, so
  // Kivo can't find out what happened. The button to pay stays disabled meanwhile, because
  // pressing it could pay twice.
  router.fail('POST /lines/:id/submit-10dlc', { kind: 'lost-answer' })
  router.fail('POST /lines/:id/refresh-10dlc', refusing(503, 'DOWN'))
  await press(page, 'Pay $25.00 and submit')
  await sees(page, 'Kivo can’t tell whether this was submitted')
  expect(await page.getByRole('button', { name: 'Pay $25.00 and submit' }).isDisabled()).toBe(true)
  await press(page, 'Check')
  await sees(page, 'Campaign Submitted')
  // One charge from before the refusal and one from after it. Neither the lost answers nor the
  // later check has added a third.
  expect(textingFees(world).charges).toHaveLength(2)
})

test('a toll-free number is verified with details that were checked as they stand', async () => {
  const { service, page } = await atTheNumbers((_line, { world }) =>
    lineRecords(world).push({
      id: 'toll-free',
      practiceId: 'willow',
      displayName: 'Free line',
      number: '+18335550130',
      members: ['kivo:dana'],
      fields: { sms_enabled: false },
    }),
  )
  await press(page, 'SMS (toll-free): not set up')
  const sample = page.getByRole('textbox', { name: 'Sample message 1' })
  // This sample doesn't name the practice, and the check objects. Between the two checks just the
  // sample is changed, to one that begins with the legal name, and then the details pass.
  await sample.fill('Your appointment is tomorrow. Reply STOP to opt out.', soon)
  await page.getByRole('textbox', { name: 'Phone', exact: true }).fill('(503) 255-0110')
  await press(page, 'Check details')
  await sees(page, 'Fix this before submitting')
  await sample.fill('Willow Counseling PLLC: See you tomorrow. Reply STOP to opt out.')
  await press(page, 'Check details')
  await sees(page, 'Ready to submit')
  // Any change after the check takes the confirmation away, since what was checked is no longer
  // what would be sent. Putting back the very text that had passed is enough to get it again,
  // without another check.
  await sample.fill('See you tomorrow. Reply STOP to opt out.')
  expect(await confirmBox(page).count()).toBe(0)
  await sample.fill('Willow Counseling PLLC: See you tomorrow. Reply STOP to opt out.')
  await confirmBox(page).check()
  await press(page, 'Pay $19.50 and submit')
  await sees(page, 'Submitted for carrier review')
  expect(textingFees(service.world).charges).toEqual([{ lineId: 'toll-free', cents: 1950 }])
})

test('someone listed twice leaves a line at once, and a phone that asks for it gets its real keys', async () => {
  const { service, front, page } = await atTheNumbers((line) => {
    // Sam is listed by his email address and by his id. Removing him once has to take out both
    // entries, or he would keep his access through the other one.
    line.members = ['kivo:dana', 'sam@example.com', 'kivo:sam']
    line.roles = { 'kivo:dana': 'owner' }
  })
  const key = () => currentVersion(keyOf(service.world, { scope_type: 'line', scope_id: front.id }))
  // The line needs its first key before Sam is removed, because the rise of the version afterwards
  // is what shows that the key was changed.
  await vi.waitUntil(key, soon)
  await press(page, '2 members')
  await press(page, 'Remove Sam Okafor')
  await sees(page, 'Member removed')
  expect(front.members).toEqual(['kivo:dana'])
  await vi.waitFor(() => expect(key()?.key_version).toBeGreaterThan(1), soon)
  await page.keyboard.press('Escape')

  const phone = playPhone(service, 'kivo:dana')
  // The practice's key is asked for in the settings, and never as if it were this line.
  await phone.ask('practice')
  const request = await phone.ask()
  await page
    .getByRole('button', { name: /^(No phone yet|Phone:).*Open phone settings/ })
    .first()
    .click(soon)
  await page.getByText(/would like to link with/).waitFor(soon)
  // The phone has asked twice, for the practice and for the line, but just one request can be
  // linked here.
  expect(await page.getByRole('button', { name: 'Link', exact: true }).count()).toBe(1)
  await press(page, 'Link')
  await sees(page, /^Phone now gets /)
  // The request was made for one line, and the approval brings the keys of both lines that Dana
  // has.
  expect(Object.keys(await phone.approvedWith(request)).toSorted()).toEqual(['willow-dana', 'willow-front'])
})
