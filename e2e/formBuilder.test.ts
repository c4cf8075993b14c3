// A practice builds a form, and a client fills it in.
import type { Locator, Page } from 'playwright-core'
import { expect, test, vi } from 'vitest'

import { hostedForms, inboxKeysOf, practiceOf } from '#standin/forms/formRecords.ts'

import { atTheDesk } from './support/atTheDesk.ts'
import { accessibilityFaults } from './support/axe.ts'
import { clientBrowser } from './support/clientBrowser.ts'
import { PASSWORD } from './support/portal.ts'
import { button, go, run, soon, tabTo } from './support/steps.ts'

/**
 * Creates the form through the app's interface, not the gallery, and returns its id so that it can
 * be opened again or found in the service's records.
 */
async function openNewForm(page: Page): Promise<string> {
  const { form_id } = await run<{ form_id: string }>(page, `forms.create({ templateId: 'blank' })`)
  await go(page, `/forms/my-forms/${form_id}`)
  await page.getByText('No questions yet').waitFor()
  return form_id
}

const sheet = (page: Page) => page.getByRole('region', { name: 'The form, as your clients fill it in' })
/**
 * A block is named by its kind and its text, as in 'Short answer: First name', so its name changes
 * when the question is renamed.
 */
const block = (page: Page, name: string) => sheet(page).getByRole('group', { name, exact: true })
const tile = (page: Page, name: string) =>
  page.getByRole('button', { name: `${name}. Click or press Enter to add, or drag onto the form.` })

/** Drops what the first holds below the middle of the second. */
async function drag(page: Page, from: Locator, to: Locator) {
  await from.hover()
  await page.mouse.down()
  // Without a box the drop would land at the window's corner, and the order checked later would be
  // wrong.
  const { x, y, width, height } = (await to.boundingBox()) ?? { x: 0, y: 0, width: 0, height: 0 }
  // The pointer first reaches the middle in small steps, so that the page sees a drag, and then
  // goes on to 80 % of the height. That is in the lower half, which places the item after the
  // block.
  await page.mouse.move(x + width / 2, y + height * 0.5, { steps: 5 })
  await page.mouse.move(x + width / 2, y + height * 0.8, { steps: 5 })
  await page.mouse.up()
}

/** Over the text of the question that was just added. */
async function rename(page: Page, text: string) {
  // Matches only while the new question's field has the focus, so each call also checks that
  // adding a question moves the focus there.
  await sheet(page).getByLabel('Question', { exact: true }).and(page.locator(':focus')).fill(text)
}

const titles = (page: Page) =>
  sheet(page)
    .getByRole('group')
    .evaluateAll((nodes) => nodes.map((node) => node.getAttribute('aria-label')))

test('a form is built by click, drag and keyboard, published, filled in by a client and read in the inbox', async () => {
  const { service, kivo, page } = await atTheDesk()
  const { world } = service
  await vi.waitUntil(() => inboxKeysOf(world, 'willow').length > 0, soon)
  await page.setViewportSize({ width: 1440, height: 900 })
  const formId = await openNewForm(page)

  await page.getByLabel('Form title').fill('Waiting list')
  await tile(page, 'Short answer').click()
  await rename(page, 'First name')
  await drag(page, tile(page, 'Long answer'), block(page, 'Short answer: First name'))
  await rename(page, 'What brings you in?')
  await tile(page, 'One choice').focus()
  // A question added by keyboard goes to the end, here to place 3. Two moves up then bring it to
  // place 1.
  await page.keyboard.press('Enter')
  await rename(page, 'Who is it for?')
  // What takes itself away leaves the focus nearby.
  await button(page, 'Duplicate').press('Enter')
  // Deletes the copy, not the original, since the focus went along to the copy.
  await button(page, 'Delete').press('Enter')
  await block(page, 'One choice: Who is it for?').and(page.locator(':focus')).waitFor()
  await page.keyboard.press('Alt+ArrowUp')
  await page.keyboard.press('Alt+ArrowUp')
  // The announcement need only be in the document, not visible.
  await page.getByText('Moved Who is it for?: place 1 of 3 in the form').waitFor({ state: 'attached' })
  expect(await titles(page)).toEqual([
    'One choice: Who is it for?',
    'Short answer: First name',
    'Long answer: What brings you in?',
  ])
  // Without Alt the arrow moves the focus and leaves the order alone.
  await page.keyboard.press('ArrowDown')
  await block(page, 'Short answer: First name').and(page.locator(':focus')).waitFor()
  await tabTo(page, 'Add a question', 1)
  expect(await accessibilityFaults(page)).toEqual([])

  // The client view is a document of its own, from which nothing leads away.
  await page.getByRole('radio', { name: 'Preview' }).click()
  await button(page, 'Open in your browser').click()
  await expect.poll(async () => (await kivo.desk.recorded()).opened.at(-1), soon).toContain('/preview/')
  await tabTo(page, 'Form settings', 20)
  const view = page.frameLocator('iframe[title="The form as clients see it"]')
  // Submitting in the preview must keep it in place, because the steps below go on working in the
  // same frame.
  await view.getByRole('textbox', { name: 'First name' }).fill('Typed into the preview')
  await view.getByRole('button', { name: 'Submit' }).click()
  // Writes into the outer page's title whether F5 would have reloaded, as the frame's own events
  // don't reach the outer document. A prevented key gives 'Reloads: false'.
  await page.evaluate(`document.querySelector('iframe').contentWindow.addEventListener('keydown', (event) => {
    if (event.key === 'F5') document.title = 'Reloads: ' + !event.defaultPrevented
  })`)
  await view.getByLabel('Edit First name (Enter). Move with Alt and arrow keys.').press('F5')
  expect(await page.title()).toBe('Reloads: false')
  // The handle belongs to First name, which the key press above was aimed at. The drag starts in
  // the outer page and ends inside the frame, below the last question, so First name goes from
  // place 2 to 3.
  await drag(
    page,
    button(page, /^Drag to move this question/),
    view.getByLabel('Edit What brings you in?', { exact: false }),
  )
  await page.getByText('Moved First name: place 3 of 3 in the form').waitFor({ state: 'attached' })
  await view.getByLabel('Edit the title and intro (Enter)').press('Enter')
  await page.getByRole('complementary', { name: 'Settings', exact: true }).and(page.locator(':focus')).waitFor()

  await button(page, 'Publish').click()
  await page.getByText('Published. Clients can open it now.').waitFor()
  await page.getByText('Live · Saved · everything is published').waitFor()

  // Looks the form up by id, since its public address is made of the practice's slug and the
  // form's own.
  const [form] = hostedForms(world).filter((one) => one.form_id === formId)
  const client = await clientBrowser(`${world.origin()}/f/${practiceOf(world, 'willow')?.slug}/${form?.form_slug}`)
  await client.getByRole('heading', { name: 'Waiting list' }).waitFor()
  // The client sees the order left by the drag in the preview. The two choices come first because
  // their question was moved to the top.
  expect(await client.locator('label').allInnerTexts()).toEqual([
    'Choice 1',
    'Choice 2',
    'What brings you in?',
    'First name',
  ])
  await client.getByLabel('First name').fill('Maya')
  await button(client, 'Submit').click()
  await client.getByText('Thank you').waitFor()
  await go(page, '/forms/inbox')
  await button(page, /Waiting list/).click()
  await page.getByText('Maya').first().waitFor()
})

test('what was typed just before leaving or quitting is there after a restart', async () => {
  const { kivo, page } = await atTheDesk()
  const formId = await openNewForm(page)
  await page.getByLabel('Form title').fill('Before leaving')
  // Leaves straight after typing, without waiting for the form to say that it is saved.
  await page.getByRole('main').getByRole('button', { name: 'My forms' }).click()
  await page.getByRole('heading', { name: 'My forms' }).waitFor()
  await go(page, `/forms/my-forms/${formId}`)
  await page.getByLabel('Intro under the title').fill('Before quitting')
  // The quit is awaited before the process is killed, so the intro survives only if it was written
  // while quitting.
  await kivo.desk.quit()
  await kivo.killApplication()

  await kivo.startAgain()
  const again = await kivo.screen()
  await again.getByLabel(/password/i).fill(PASSWORD)
  await again.keyboard.press('Enter')
  await again.getByRole('navigation').first().waitFor()
  await go(again, `/forms/my-forms/${formId}`)
  // Both edits are saved, but neither has been published, and the form still counts as a draft.
  await again.getByText('Draft · Saved · 1 change not published').waitFor()
  expect(await again.getByLabel('Form title').inputValue()).toBe('Before leaving')
  expect(await again.getByLabel('Intro under the title').inputValue()).toBe('Before quitting')
})
