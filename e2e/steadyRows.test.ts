// Calls and texts arrive while somebody works in a list.
import type { Locator, Page } from 'playwright-core'
import { expect, test, vi } from 'vitest'

import { digitsOf } from '#shared/clients/phone.ts'
import { logCall } from '#standin/calls/history/callLogs.ts'
import { textFromClient } from '#standin/messages.ts'

import { atTheDesk } from './support/atTheDesk.ts'
import { settled } from './support/settled.ts'
import { button, go, soon } from './support/steps.ts'

const LINE = 'willow-front'
const [FIRST, SECOND, THIRD, FOURTH] = [1, 2, 3, 4].map((last) => `(503) 555-010${last}`) as [
  string,
  string,
  string,
  string,
]

const placeOf = async (control: Locator) => {
  const box = await control.boundingBox()
  if (!box) throw new Error('It isn’t on the screen')
  return { x: box.x + box.width / 2, y: box.y + box.height / 2 }
}

/** The clock of the page stands still meanwhile: however busy this machine is, a press comes at once. */
async function atOnce(page: Page, work: () => Promise<void>) {
  await page.evaluate('{ const now = performance.now(); performance.now = () => now }')
  await work()
  await page.evaluate('delete performance.now')
}

test('a row ignores the mouse just after others have come, and stays in place in a scrolled list', async () => {
  const { service, page } = await atTheDesk()
  const { world } = service
  await page.setViewportSize({ width: 1280, height: 1000 })
  await button(page, 'Hide this list').click()
  let count = 1
  const arrive = () => {
    const phone = `+1503555010${count++}`
    logCall(world, LINE, { phone, outcome: 'missed' })
    textFromClient(world, LINE, { from: phone, body: 'Hello' })
  }
  const press = async () => {
    await page.mouse.down()
    await page.mouse.up()
  }
  /** Moves the pointer there as a hand does, and presses just after something has pushed the control away. */
  async function pressWhileArriving(control: Locator) {
    const { x, y } = await placeOf(control)
    await page.mouse.move(x, y, { steps: 60 })
    await page.waitForTimeout(1000)
    await atOnce(page, async () => {
      arrive()
      await vi.waitFor(async () => expect((await placeOf(control)).y).not.toBe(y), { ...soon, interval: 5 })
      await press()
    })
    await page.waitForTimeout(400)
  }
  arrive()
  arrive()

  const marked = page.getByRole('status').getByText('Marked done')
  for (const [path, list] of [
    ['/', 'Today'],
    ['/calls', 'Calls, newest first'],
  ] as const) {
    await go(page, path)
    const row = page.getByRole('list', { name: list }).getByRole('listitem').filter({ hasText: FIRST })
    await pressWhileArriving(row.getByRole('checkbox', { name: 'Done' }))
    expect(await marked.count()).toBe(0)
    await press()
    await marked.waitFor(soon)
    await page.getByRole('button', { name: 'Undo' }).click()
  }
  await go(page, '/messages')
  const conversations = page.getByRole('list', { name: 'Conversations, newest first' })
  await pressWhileArriving(conversations.getByRole('button', { name: FIRST }))
  expect(await page.getByRole('log').count()).toBe(0)
  // Programs that press for somebody know where the rows are.
  const textsWith = (phone: string) => page.getByRole('log', { name: `Texts with ${phone}` })
  await page.mouse.move(1, 1)
  await atOnce(page, async () => {
    arrive()
    await conversations.getByRole('button', { name: `(503) 555-010${count - 1}` }).waitFor(soon)
    await conversations.getByRole('button', { name: SECOND }).click()
  })
  await textsWith(SECOND).waitFor(soon)

  // The second half of a double click isn't meant for the client below the search result.
  await page.keyboard.press('Control+k')
  await page.keyboard.type(FIRST)
  await page.getByRole('option', { name: /Messages/ }).dblclick({ position: { x: 40, y: 10 } })
  await settled(page)
  await textsWith(FIRST).waitFor()
  await go(page, '/')

  // The callers below the row under the mouse rise to the top, past those on the screen.
  const today = page.getByRole('list', { name: 'Today' }).getByRole('listitem')
  await vi.waitUntil(async () => (await today.count()) > 4, soon)
  await page.setViewportSize({ width: 1024, height: 420 })
  const middle = today.filter({ hasText: FOURTH })
  await middle.evaluate((row) => row.scrollIntoView({ block: 'start' }))
  await middle.hover()
  const before = await placeOf(middle)
  for (let risen = 0; risen < 2; risen += 1) {
    const next = await middle.locator('xpath=following-sibling::*[1]').innerText()
    const caller = next.includes(FIRST) ? FIRST : THIRD
    logCall(world, LINE, { phone: `+1${digitsOf(caller)}`, outcome: 'missed' })
    await today
      .first()
      .filter({ hasText: caller })
      .waitFor({ ...soon, state: 'attached' })
    expect((await placeOf(middle)).y).toBeCloseTo(before.y, 0)
  }

  // What shows in the row under the pointer takes no room from its text, or the rows below would move.
  textFromClient(world, LINE, { from: '+15035550101', body: 'Could you call me back? '.repeat(10) })
  const long = today.filter({ hasText: 'Could you call me back?' })
  await long.waitFor(soon)
  await page.mouse.move(1, 1)
  const resting = await long.boundingBox()
  await long.hover()
  await long.getByRole('button', { name: 'Text' }).hover()
  expect(await long.boundingBox()).toMatchObject({ height: resting?.height })
})
