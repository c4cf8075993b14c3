import type { Page } from 'playwright-core'
import { describe, expect, test } from 'vitest'

import { CLIENTS } from '#standin/demo/demoPractice.ts'
import { askForFreshSignIn } from '#standin/freshSignIn.ts'
import { currentVersion, keyOf } from '#standin/keyRecords.ts'
import { textFromClient } from '#standin/messages.ts'
import { numbersOf, requestPortOut } from '#standin/porting/portOuts.ts'
import { moveOn, setStage, startTransfer, transfersOf } from '#standin/porting/transfers.ts'

import { atTheDesk } from './support/atTheDesk.ts'
import { filesWith } from './support/filesWith.ts'
import { onPortal, PASSWORD } from './support/portal.ts'
import { confirm } from './support/settled.ts'
import { button, go, run, soon } from './support/steps.ts'

const ACCOUNT = '287301234567'
const PIN = '83194627'

const press = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true }).click(soon)
const heading = (page: Page, name: string) => page.getByRole('heading', { name }).waitFor(soon)
const field = (page: Page, name: string) => page.getByRole('textbox', { name, exact: true })

describe('keeping a number', () => {
  test('after a change of company, a restart, a lock and a change of name, one request goes out, for the right company', async () => {
    const { service, kivo, page } = await atTheDesk()
    const transfers = () => transfersOf(service.world, 'willow')
    const before = transfers().length

    await go(page, '/lines?add=1')
    await field(page, 'Name').fill('Intake', soon)
    await page.getByText('One person’s direct line').click(soon)
    await page.getByText('Keep my number', { exact: true }).click(soon)
    await press(page, 'Continue')
    await field(page, 'Your number').fill('5125550196', soon)
    await press(page, 'Check')
    await page.getByText('can move to Kivo').waitFor(soon)
    service.router.fail('POST /lines/port', { kind: 'lost-answer' })
    await press(page, 'Continue')
    await heading(page, 'Where is (512) 555-0196 now?')
    await page.getByRole('radio', { name: /^Google Voice/ }).check({ ...soon, force: true })
    await press(page, 'Continue')
    await heading(page, 'What to get from Google Voice')
    await press(page, 'I have these · Continue')
    await heading(page, 'Your Google Voice account')
    expect(await page.getByRole('combobox', { name: 'Company you pay for this number' }).inputValue()).toBe(
      'Google Voice',
    )
    await page.getByLabel('Voicemail PIN').fill(PIN)
    await press(page, 'Continue')
    await heading(page, 'Address and signer')

    await press(page, 'Back')
    await heading(page, 'Your Google Voice account')
    await press(page, 'Back')
    await press(page, 'Back')
    await page.getByRole('radio', { name: /^AT&T/ }).check({ ...soon, force: true })
    await press(page, 'Continue')
    await heading(page, 'What to get from AT&T')
    await kivo.killApplication()
    await kivo.startAgain()

    const again = await kivo.screen()
    await again.getByLabel(/password/i).fill(PASSWORD, soon)
    await again.keyboard.press('Enter')
    await again.getByRole('navigation').first().waitFor(soon)
    await go(again, '/lines')
    await again.getByRole('button', { name: /^Finish/ }).waitFor(soon)
    await again.getByRole('button', { name: /^Finish/ }).click(soon)
    await heading(again, 'Your AT&T account')
    expect(await again.getByRole('combobox', { name: 'Company you pay for this number' }).inputValue()).toBe('AT&T')
    await field(again, 'Account number').fill(ACCOUNT)
    await run(again, 'session.lockNow()')
    await again.getByLabel(/password/i).fill(PASSWORD, soon)
    await again.keyboard.press('Enter')
    await again.getByPlaceholder('On file, ending 4567').waitFor(soon)
    await again.getByText('No, this is the only one').click()
    await press(again, 'Continue')
    await heading(again, 'Address and signer')
    for (const [name, text] of [
      ['Name on the account', 'Willow Counseling LLC'],
      ['Service address', '1200 SW Willow St'],
      ['City', 'Portland'],
      ['ZIP code', '97205'],
      ['Authorized person', 'Dana Reyes'],
    ] as const)
      await field(again, name).fill(text)
    await again.getByRole('combobox', { name: 'State' }).fill('OR')
    await again.keyboard.press('Enter')
    await press(again, 'Continue')

    await again.getByText('Dana Reyes signs this letter.').waitFor(soon)
    const pad = again.getByRole('img', { name: /^Signature pad/ })
    async function sign() {
      await pad.scrollIntoViewIfNeeded(soon)
      const box = await pad.boundingBox()
      if (!box) throw new Error('There is no pad')
      await again.mouse.move(box.x + 40, box.y + 40)
      await again.mouse.down()
      await again.mouse.move(box.x + box.width - 80, box.y + box.height - 40, { steps: 8 })
      await again.mouse.up()
      await again.getByRole('checkbox').check()
    }
    await sign()
    await press(again, 'Back')
    await field(again, 'Authorized person').fill('Sam Okafor', soon)
    await press(again, 'Continue')
    await again.getByText('Sam Okafor signs this letter.').waitFor(soon)
    await again.getByText('Sign here').waitFor(soon)
    expect(await again.getByRole('checkbox').isChecked()).toBe(false)
    await press(again, 'Sign and continue')
    await again.getByText('Tick the box to confirm.').waitFor(soon)
    await sign()
    await press(again, 'Sign and continue')

    await heading(again, 'Proof of the number')
    const chooser = again.locator('input[type=file]')
    await chooser.setInputFiles({ name: 'notes.txt', mimeType: 'text/plain', buffer: Buffer.from('x') })
    await again.getByText('Upload the bill as a PDF, PNG or JPEG.').waitFor(soon)
    await chooser.setInputFiles({ name: 'bill.pdf', mimeType: 'application/pdf', buffer: Buffer.from('%PDF-1.7') })
    await again.getByText('bill.pdf').first().waitFor(soon)
    await press(again, 'Continue')

    await heading(again, 'Review and send')
    await again.getByText('your direct line').waitFor(soon)
    await press(again, 'Send transfer request')
    await heading(again, '(512) 555-0196 is on its way to Kivo')
    const sent = transfers().slice(before)
    expect(sent).toMatchObject([
      {
        stage: 'with_carrier',
        carrier_name: 'AT&T',
        source: 'att',
        owner_sub: 'kivo:dana',
        answer_subs: ['kivo:dana'],
      },
    ])
    for (const secret of [ACCOUNT, PIN]) expect(filesWith(secret, kivo.userData())).toEqual([])
  })
})

test('a request to move a number away is stopped after one fresh sign-in, though the answer’s response is lost', async () => {
  const { service, kivo, page: before } = await atTheDesk()
  const { world, router } = service
  // No notice shows while Kivo has the focus.
  void before.close({ runBeforeUnload: true })
  await expect.poll(() => kivo.desk.isVisible('main'), soon).toBe(false)
  const request = requestPortOut(world, 'willow', numbersOf(world, 'willow').slice(0, 1))
  askForFreshSignIn(world)

  const notices = async () => (await kivo.desk.recorded()).notices.map(({ title }) => title)
  await expect.poll(notices, soon).toContain('A request to move a Kivo number')
  await kivo.desk.show('main')
  const page = await kivo.screen()

  await go(page, '/lines/willow-front')
  await button(page, 'Answer').click(soon)
  await button(page, 'I didn’t ask for this').click(soon)
  const opened = async () => (await kivo.desk.recorded()).opened
  const earlier = (await opened()).length
  await confirm(page, 'Confirm it’s you and stop it')
  await expect.poll(async () => (await opened()).length, soon).toBe(earlier + 1)
  router.fail('POST /port-outs/:id/answer', { kind: 'lost-answer' })
  await onPortal((await opened()).at(-1) ?? '', {
    email: 'dana@example.com',
    password: PASSWORD,
    practice: 'willow',
  })

  await page.getByText('You asked to stop this move.').waitFor(soon)
  await page.getByText(/^Dana Reyes asked to stop this at/).waitFor(soon)
  expect(await opened()).toHaveLength(earlier + 1)
  expect(request).toMatchObject({ stage: 'stopping', answer: { value: 'not_mine' } })
})

test('a number that moved in gets exactly one key pair for its line, and opens a client’s text', async () => {
  const { service, page } = await atTheDesk()
  const { world, router } = service
  const number = { phone_number: '+15035550185', display_name: 'Intake', kind: 'voice' } as const
  const transfer = startTransfer(world, 'willow', 'kivo:dana', number)
  setStage(world, transfer, 'finishing')
  await go(page, '/lines')
  await page.getByText('The number has moved · setting up your line').waitFor(soon)

  moveOn(world, transfer)
  const lineId = transfer.line_id ?? ''
  const key = () => currentVersion(keyOf(world, { scope_type: 'line', scope_id: lineId }))
  await expect.poll(key, soon).toBeDefined()
  await page.getByRole('button', { name: /^Intake, \(503\) 555-0185/ }).click(soon)
  textFromClient(world, lineId, { from: CLIENTS.maya.phone, body: 'Is this still your number?' })
  await go(page, '/messages')
  await page.getByText('Is this still your number?').first().waitFor(soon)
  expect(
    router.seen.filter(({ method, path }) => method === 'POST' && path === `/lines/${lineId}/keypair`),
  ).toHaveLength(1)
})
