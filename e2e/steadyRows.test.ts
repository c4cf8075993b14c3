// Calls and texts arrive while somebody works in a list.
import type { Locator, Page } from 'playwright-core'
import { expect, test, vi } from 'vitest'

import { digitsOf } from '#shared/clients/phone.ts'
import { logCall } from '#standin/calls/history/callLogs.ts'
import { textFromClient } from '#standin/messages.ts'
import { refusing } from '#standin/router.ts'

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

/** Moves the pointer there as a hand does, and presses just after something has pushed the control away. */
async function pressWhile(page: Page, control: Locator, arrive: () => void, { isDown = false } = {}) {
  const { x, y } = await placeOf(control)
  await page.mouse.move(x, y, { steps: 60 })
  await page.waitForTimeout(1000)
  if (isDown) await page.mouse.down()
  // However busy this machine is, the press comes at once.
  await page.evaluate('{ const now = performance.now(); performance.now = () => now }')
  arrive()
  await vi.waitFor(async () => expect((await placeOf(control)).y).not.toBe(y), { ...soon, interval: 5 })
  if (!isDown) await page.mouse.down()
  await page.mouse.up()
  await page.evaluate('delete performance.now')
}

test('a press reaches the client it was aimed at, although others arrive on top', async () => {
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
  arrive()
  arrive()

  for (const [path, list] of [
    ['/', 'Today'],
    ['/calls', 'Calls, newest first'],
  ] as const) {
    await go(page, path)
    const row = page.getByRole('list', { name: list }).getByRole('listitem').filter({ hasText: FIRST })
    await pressWhile(page, row.getByRole('checkbox', { name: 'Done' }), arrive, { isDown: path === '/calls' })
    await page.getByRole('status').getByText(`Marked done: ${FIRST}`).waitFor()
    await page.getByRole('button', { name: 'Undo' }).click()
  }
  await go(page, '/messages')
  const conversations = page.getByRole('list', { name: 'Conversations, newest first' })
  await pressWhile(page, conversations.getByRole('button', { name: SECOND }), arrive)
  const textsWith = (phone: string) => page.getByRole('log', { name: `Texts with ${phone}` })
  await textsWith(SECOND).waitFor()
  // One's own answer moves its row past the next client's.
  await page.keyboard.type('We will call you')
  const next = conversations.getByRole('button', { name: THIRD })
  await pressWhile(page, next, () => void page.keyboard.press('Enter'))
  await textsWith(THIRD).waitFor()

  // The second half of a double click isn't meant for the client below the search result.
  await page.keyboard.press('Control+k')
  await page.keyboard.type(FIRST)
  await page.getByRole('option', { name: /Messages/ }).dblclick({ position: { x: 40, y: 10 } })
  await settled(page)
  await textsWith(FIRST).waitFor()

  // A note above the list goes by itself, and the first client takes the place of its button.
  service.router.fail('GET /client-journey/waiting', refusing(500, 'INTERNAL'), Infinity)
  const reload = () => void page.evaluate(`dispatchEvent(new CustomEvent('kivo:need-you-stale'))`)
  await go(page, '/')
  reload()
  const again = page.getByRole('main').getByRole('button', { name: 'Try again' })
  await again.waitFor(soon)
  const place = await placeOf(again)
  await page.mouse.move(place.x, place.y, { steps: 60 })
  await page.waitForTimeout(1000)
  service.router.heal()
  reload()
  await again.waitFor({ ...soon, state: 'hidden' })
  await page.mouse.down()
  await page.mouse.up()
  await page.waitForTimeout(300)
  expect(await page.getByRole('status').getByText('Marked done').count()).toBe(0)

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

  // Whoever pulls the scrollbar means what stands there afterwards.
  const area = await page.locator('.kivo-page__body').boundingBox()
  if (!area) throw new Error('The list doesn’t scroll')
  const [barX, barY] = [area.x + area.width - 7, area.y + 30]
  await page.locator('.kivo-page__body').evaluate((body) => body.scrollTo(0, 0))
  await page.mouse.move(barX, barY, { steps: 60 })
  await page.waitForTimeout(1000)
  await page.mouse.down()
  await page.waitForTimeout(400)
  await page.mouse.move(barX, barY + 60, { steps: 5 })
  await page.mouse.up()
  await page.evaluate('{ const now = performance.now(); performance.now = () => now }')
  const { x, y } = await placeOf(middle.getByRole('checkbox', { name: 'Done' }))
  await page.mouse.move(x, y, { steps: 60 })
  await page.mouse.down()
  await page.mouse.up()
  await page.getByRole('status').getByText(`Marked done: ${FOURTH}`).waitFor()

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
