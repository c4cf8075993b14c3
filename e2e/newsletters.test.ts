import { readFile } from 'node:fs/promises'
import { join } from 'node:path'

import type { Page, Request } from 'playwright-core'
import { expect, test, vi } from 'vitest'

import { buildElement } from '#shared/formspec/elementTypes.ts'
import { inboxKeysOf } from '#standin/forms/formRecords.ts'
import { addList, mailingLists, subscribe } from '#standin/newsletters/mailingLists.ts'
import { DESIGNS, newslettersOf, type NewsletterRow } from '#standin/newsletters/newsletterRecords.ts'
import { practiceDetailsOf } from '#standin/practice/practiceDetails.ts'
import type { World } from '#standin/world.ts'

import { atTheDesk } from './support/atTheDesk.ts'
import { accessibilityFaults } from './support/axe.ts'
import { clientBrowser } from './support/clientBrowser.ts'
import { publish } from './support/clientForms.ts'
import { button, go, soon } from './support/steps.ts'

const PRACTICE = 'willow'
/**
 * Matches the whole text, so that "Saved" isn't found inside a longer sentence.
 */
const said = (page: Page, text: string) => page.getByText(text, { exact: true }).waitFor()
/**
 * Looks the record up at each call, so a test sees later changes of content, version and status.
 * The cast hides that there may be none: call it once a newsletter has been created.
 */
const newsletter = (world: World) => newslettersOf(world, PRACTICE).newsletters[0] as NewsletterRow
/**
 * As JSON text, so that a test can look for words without knowing which block holds them.
 */
const contentOf = (world: World) => JSON.stringify(newsletter(world).content)

/** Adds to the last paragraph, as a click and a few keys do. */
async function write(page: Page, words: string) {
  // nth counts from 0, so this opens the third block; a design with its blocks in another order
  // would need another number.
  await page.getByRole('list', { name: 'Email blocks' }).getByRole('listitem').nth(2).click()
  // The click puts the caret somewhere within the paragraph; without this jump the words could
  // land in the middle of it.
  await page.keyboard.press('ControlOrMeta+End')
  await page.keyboard.type(words)
  await button(page, 'Done').click()
}

test('someone signs up on a form: the desk hears of it, and exports the list', async () => {
  const { page, kivo, service } = await atTheDesk()
  const { world } = service
  await vi.waitUntil(() => inboxKeysOf(world, PRACTICE).length > 0, soon)
  await go(page, '/forms/newsletters/lists')
  await button(page, 'New list').click()
  await page.getByLabel('Name').fill('Trauma news')
  await page.keyboard.press('Enter')
  await page.getByText(/says something about the people/).waitFor()
  await button(page, 'Change name').click()
  await page.getByLabel('Name').fill('Monthly news')
  await button(page, 'Save').click()
  await page.getByText('No subscribers yet').first().waitFor()
  // One entry and not two: the rename changed the list that was there and added none.
  expect(mailingLists(world).map(({ name }) => name)).toEqual(['Monthly news'])
  await page.getByRole('radio', { name: 'Settings' }).click()
  expect(await accessibilityFaults(page)).toEqual([])
  await page.getByRole('combobox', { name: 'Notify me' }).click()
  await page.getByTitle('For every new subscriber').click()
  // No Save button is pressed for this choice, so the world is polled until the choice has
  // arrived.
  await vi.waitFor(() => expect(mailingLists(world)[0]?.notify).toBe('each'), soon)

  // The id ties the sign-up element to this list, so the client's submission ends up among its
  // subscribers.
  const list_id = mailingLists(world)[0]?.list_id ?? ''
  const signup = buildElement('subscribe', { id: 'news', input: 'email', list_id, label: 'Get our news.' })
  const client = await clientBrowser(publish(world, [buildElement('name', { id: 'name' }), signup]).hosted)
  await client.getByLabel('First').fill('Maya')
  await client.getByPlaceholder('Your email').fill('maya@example.com')
  // No notice shows while Kivo has the focus.
  void page.close({ runBeforeUnload: true })
  // With runBeforeUnload, close doesn't wait for the page to go. A submission sent before the
  // window is hidden could still find Kivo in the foreground.
  await vi.waitUntil(async () => !(await kivo.desk.isVisible('main')), soon)
  await client.locator('[type="submit"]').click()
  await expect
    .poll(async () => (await kivo.desk.recorded()).notices.map(({ body }) => body), soon)
    .toContain('New subscriber · Monthly news')
  await kivo.desk.show('main')
  const again = await kivo.screen()

  await again.getByRole('radio', { name: 'Subscribers' }).click()
  await again.getByText('maya@example.com').waitFor()
  const file = join(kivo.userData(), 'subscribers.csv')
  // Laid down before the click, so that the save dialog finds its answer waiting.
  await kivo.desk.answer('savePath', file)
  await button(again, 'Export CSV').click()
  // The file is complete only once this text shows; reading it earlier could find nothing.
  await again.getByText(/^Exported\./).waitFor()
  expect(await readFile(file, 'utf8')).toContain('"Maya","maya@example.com"')
  // The dialog proposes a name made from the list's, with "Monthly news" turned into
  // "Monthly-news", whatever path is then chosen.
  expect((await kivo.desk.recorded()).dialogs[0]?.name).toBe('Monthly-news-personal-data.csv')
})

test('while writing, a lost answer makes no conflict with oneself, a colleague’s change does, and an outage isn’t “coming soon”', async () => {
  const { page, service } = await atTheDesk()
  const { world, router } = service
  practiceDetailsOf(world, PRACTICE).mailing = { line1: '1 Elm St', city: 'Salem', state: 'OR', postal_code: '97301' }
  // Infinity keeps the route failing until heal, so repeated tries by the app can't end the outage
  // early.
  router.fail('GET /newsletters', { kind: 'answer', answer: { status: 503 } }, Infinity)
  await go(page, '/forms/newsletters')
  await page.getByText('Couldn’t load newsletters').waitFor()
  router.heal()
  await button(page, 'Try again').click()
  await page.getByText('Write your first newsletter').waitFor()
  await button(page, 'Monthly news').click()
  await button(page, 'Use this design').click()
  // Waits for the first save to end, since one still under way could use up a failure set below.
  await said(page, 'Saved')

  // The second loss is that of the repeat.
  router.fail('PATCH /newsletters/:id', { kind: 'lost-answer' }, 2)
  await write(page, ' Bring a friend.')
  // With a lost answer the service still does the work: the words are stored, while the app,
  // having heard nothing, reports that it couldn't save.
  await vi.waitFor(() => expect(contentOf(world)).toContain('Bring a friend.'), soon)
  await said(page, 'Couldn’t save. Kept on this computer.')
  await write(page, ' And a chair.')
  // The app was never told that its earlier words had been stored. This save must still pass as a
  // continuation of its own work and not as a conflict.
  await said(page, 'Saved')
  expect(contentOf(world)).toContain('And a chair.')

  const spec = DESIGNS[2]?.words.therapy ?? null
  // Plays the colleague: other content, and a version one higher, say 5 instead of 4, so that the
  // app's next save starts from an outdated one.
  Object.assign(newsletter(world), { content: { type: 'blocks', spec }, version: newsletter(world).version + 1 })
  await write(page, ' Mine.')
  await said(page, 'Someone else changed it. Kept on this computer.')
  // The refused words stay on the computer and leave the colleague's text as it is.
  expect(contentOf(world)).not.toContain('Mine.')
  // Reopening brings the colleague's text, and the page still mentions the changes that weren't
  // saved.
  await button(page, 'Reopen').click()
  await page.getByText('We’re closed next week').first().waitFor()
  await page
    .getByText(/unsaved changes/i)
    .first()
    .waitFor()

  // A colleague has sent it.
  newsletter(world).status = 'sent'
  // Leaves the editor and waits for the other screen, so that the draft is then opened afresh and
  // meets its new status.
  await go(page, '/forms/newsletters/lists')
  await page.getByRole('tab', { name: 'Lists', selected: true }).waitFor()
  await go(page, `/forms/newsletters/drafts/${newsletter(world).id}`)
  await said(page, 'This newsletter can’t be edited now. It may have started sending.')
})

test('an imported design runs nothing and asks no foreign host, and words typed just before Done are stored', async () => {
  const { page, service } = await atTheDesk()
  const { world, router } = service
  const asked: Request[] = []
  page.on('request', (request) => asked.push(request))
  // Each part tries another way out: the refresh, stylesheet, image and frame by loading, the
  // script by renaming the outer page, the error handler and the link by moving the top window.
  const html = `<meta http-equiv="refresh" content="0;url=https://evil.example/go"><link rel="stylesheet" href="https://evil.example/x.css">
    <script>parent.document.title = 'Taken'</script><img src="https://evil.example/x.png" onerror="top.location='https://evil.example'">
    <a href="https://evil.example/" target="_top" style="font-size:40px">Read more</a><iframe src="https://evil.example/frame"></iframe>`
  const fields = [{ name: 'headline', kind: 'text', path: '0.1', default: 'Spring' }]
  const answer = { status: 200, body: { cleaned_html: html, fields, report: [] } }
  // The check's answer is fixed, whatever HTML is pasted, and still contains all of the above.
  // What holds it back here is therefore how the page shows the design.
  router.fail('POST /email/imports/check', { kind: 'answer', answer })
  addList(world, PRACTICE, { name: 'News' })

  await go(page, '/forms/newsletters/import')
  await page.getByLabel('Paste the HTML').fill('<h1 data-kivo-edit="headline">Spring</h1>')
  await button(page, 'Check design').click()
  const link = page.frameLocator('[title="The cleaned design"]').getByText('Read more')
  await link.click()
  // The link is still there after the click, so the frame hasn't gone to another page.
  await link.waitFor()
  // The browser sometimes names a request that the frame's policy has stopped before it was sent.
  const sent = asked.filter((request) => request.failure()?.errorText !== 'csp').map((request) => request.url())
  expect(sent.filter((url) => url.includes('evil.example'))).toEqual([])
  expect(await page.title()).not.toBe('Taken')

  await button(page, 'Use this design').click()
  await page.getByLabel('Headline').fill('Summer')
  // Leaves straight after typing, without waiting for "Saved", so a pending save has to be
  // finished on the way out.
  await page.getByRole('main').getByRole('button', { name: 'Newsletters', exact: true }).click()
  await page.getByRole('table', { name: 'Drafts' }).waitFor()
  // Read without a poll: once the drafts are listed, the words must already be stored.
  expect(newsletter(world).content).toMatchObject({ values: { headline: 'Summer' } })
})

test('the keyboard goes on where its own key has taken a subscriber or a Save button away', async () => {
  const { page, service } = await atTheDesk()
  const { world } = service
  const list = addList(world, PRACTICE, { name: 'News' })
  // Three, so that Ben, who is removed, stands between two others and the focus has somewhere to
  // go.
  for (const first_name of ['Ana', 'Ben', 'Cleo'])
    subscribe(world, list, { first_name, email: `${first_name}@example.com` })
  // Names the focused element by its aria-label, as for a menu button, or else by its first label,
  // as for a form field. With neither it gives undefined, and the poll goes on.
  const focused = () =>
    page.evaluate<string>('document.activeElement.ariaLabel ?? document.activeElement.labels?.[0]?.textContent')

  await go(page, `/forms/newsletters/lists/${list.list_id}`)
  // Focus and Enter instead of a click, since the test is about where the focus goes when the
  // pressed button disappears.
  await button(page, 'Actions for Ben@example.com').focus()
  await page.keyboard.press('Enter')
  // An arrow key pressed while the menu still opens may be lost.
  await page.locator('[role="menuitem"]:focus').waitFor()
  await page.getByRole('menuitem', { name: 'Remove' }).press('Enter')
  await button(page, 'Remove').focus()
  await page.keyboard.press('Enter')
  await page.getByText('Removed', { exact: true }).waitFor()
  await expect.poll(focused, soon).toBe('Actions for Cleo@example.com')

  await page.getByRole('radio', { name: 'Settings' }).click()
  await page.getByLabel('After they click Confirm').fill('Welcome.')
  await button(page, 'Save').focus()
  await page.keyboard.press('Enter')
  await said(page, 'Saved')
  // Save goes away after saving, and the focus must return to the field that was edited.
  await expect.poll(focused, soon).toBe('After they click Confirm')
})
