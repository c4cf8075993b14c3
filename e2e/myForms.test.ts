/*
 * Checks sharing, creating and editing a practice's forms by working the pages and then looking at
 * the service's own records. Those records are live: a test keeps a reference to a form, waits for
 * the page's requests to change it, and can change it itself to play a colleague. What leaves the
 * page is checked where it ends up, in the clipboard, a saved picture or an opened mail link,
 * while unpublished edits are read from the draft. Requests run behind the page's back, so many of
 * these checks are polled.
 */
import { execFileSync } from 'node:child_process'
import { join } from 'node:path'

import type { Page } from 'playwright-core'
import { expect, test, vi } from 'vitest'

import { buildElement } from '#shared/formspec/elementTypes.ts'
import { buildEmptyForm } from '#shared/formspec/formDefaults.ts'
import type { FormElement, FormSpec } from '#shared/formspec/formSpec.ts'
import { demoForm } from '#standin/demo/demoForms.ts'
import { addForm, hostedForms } from '#standin/forms/formRecords.ts'
import { websitesOf } from '#standin/forms/websites.ts'

import { atTheDesk } from './support/atTheDesk.ts'
import { accessibilityFaults } from './support/axe.ts'
import { button, go, newIn, run, soon } from './support/steps.ts'

/** A menu that has only begun to open has no size yet, and counts as invisible. */
const menusClosed = (page: Page) =>
  page.locator('.ant-select-dropdown:not(.ant-select-dropdown-hidden)').waitFor({ state: 'detached' })

test('a form is shared by its link, a QR code that other programs read, and on several websites', async () => {
  const { service, kivo, page } = await atTheDesk()
  const { world, router } = service
  const form = demoForm(world, 'contact-us')
  const domains = ['one.example', 'two.example', 'three.example']
  websitesOf(world, 'willow').push(
    ...domains.map((normalized_domain) => ({
      domain_id: normalized_domain,
      normalized_domain,
      is_primary: normalized_domain === 'one.example',
    })),
  )
  const link = `${world.origin()}/f/willow/contact-us`

  await go(page, '/forms/my-forms')
  await page.getByRole('row', { name: 'Contact us' }).getByRole('button', { name: 'Share' }).click()
  // The page shows the link without its scheme, whereas the clipboard and the QR code have to hold
  // it in full.
  await page.getByText(link.replace('http://', '')).waitFor()
  expect(await page.locator(':focus').innerText()).toBe('Copy link')
  await page.keyboard.press('Enter')
  await button(page, 'Link copied').waitFor()
  expect((await kivo.desk.recorded()).clipboard).toBe(link)

  const picture = join(kivo.userData(), 'code.png')
  // The path is settled before the download starts, because the system's save dialog can't be
  // worked from the page.
  await kivo.desk.answer('savePath', picture)
  await button(page, 'QR code').click()
  await button(page, 'Download PNG').click()
  await button(page, 'Saved').waitFor()
  // An independent reader decodes the saved picture, so the zbarimg program has to be installed
  // where this test runs.
  expect(execFileSync('zbarimg', ['--quiet', '--raw', picture], { encoding: 'utf8' }).trim()).toBe(link)
  expect(await accessibilityFaults(page)).toEqual([])

  await page.getByRole('button', { name: 'Put it on your website' }).click()
  await page.getByText('<script').waitFor()
  // Opening the website step has already switched embedding on and allowed the primary website,
  // before any website was chosen.
  expect(form).toMatchObject({ embed_enabled: true, origins: ['https://one.example'] })
  // A colleague adds a website meanwhile, and the first of two quick choices is answered last.
  form.origins.push('https://three.example')
  router.fail('PUT /forms/:id/origins', { kind: 'late', ms: 500 })
  const choose = async (domain: string) => {
    await page.getByRole('combobox', { name: 'Which website?' }).click()
    // Ant Design puts a title on the chosen value as well as on the option, so the last match is
    // the one in the open menu.
    await page.getByTitle(domain, { exact: true }).last().click()
  }
  await choose('two.example')
  await choose('three.example')
  // All three websites must survive: the first one, the one whose answer came late, and the
  // colleague's. The colleague's is also chosen on the page and may still appear only once. The
  // order is free, hence the sorting.
  await vi.waitFor(
    () => expect(form.origins.toSorted()).toEqual(domains.toSorted().map((one) => `https://${one}`)),
    soon,
  )
  await button(page, 'Email steps').click()
  // The mail has to be about the website chosen last, although the request for the other one
  // finished after it.
  await vi.waitFor(
    async () => expect((await kivo.desk.recorded()).opened.at(-1)).toMatch(/^mailto:.*three\.example/),
    soon,
  )
  await menusClosed(page)
  expect(await accessibilityFaults(page)).toEqual([])
})

test('a new form is created once although the answer is lost', async () => {
  const { service, page } = await atTheDesk()
  const { world, router } = service
  // Set up before the form is created, so that forms() returns only what was added since and
  // leaves out the demo forms.
  const forms = newIn(() => hostedForms(world))

  await go(page, '/forms/my-forms')
  await button(page, 'New form').click()
  await page.keyboard.press('Enter')
  await page.getByText('Give the form a name.').waitFor()
  await page.keyboard.type('Waiting room')
  router.fail('POST /forms', { kind: 'lost-answer' })
  await page.keyboard.press('Enter')
  // The first answer, with the new form's id, never arrived. The page still has to end up at that
  // form, and the next check shows that getting there made no second one.
  await vi.waitFor(() => expect(page.url()).toContain('/forms/my-forms/form_'), soon)
  expect(forms().map(({ name }) => name)).toEqual(['Waiting room'])
})

test('a question’s words, rules and follow-ups, and the form’s settings, are edited beside the form', async () => {
  const { service, page } = await atTheDesk()
  const { world } = service
  await page.setViewportSize({ width: 1440, height: 900 })
  // The label doubles as the id, replacing the one from buildElement(), so that conditions and
  // lookups can name a question directly. Whatever is passed as rest is applied last and wins.
  const choice = (id: string, rest = {}): FormElement => ({ ...buildElement('radio', { label: id }), id, ...rest })
  const elements: FormElement[] = [
    choice('First'),
    choice('Second', { visibility: { when: { field: 'First', op: 'exists' } } }),
    { ...buildElement('text', { label: 'Member number' }), id: 'number' },
    { ...buildElement('paragraph', { text: 'Read this' }), id: 'words' },
  ]
  const form = addForm(world, 'willow', { name: 'Intake', form_spec: { ...buildEmptyForm().spec, elements } })
  await go(page, `/forms/my-forms/${form.form_id}`)
  // The click goes near the question's corner, so that it selects the question and doesn't hit a
  // control inside it.
  const select = (id: string) => page.locator(`[data-element-id="${id}"]`).click({ position: { x: 4, y: 4 } })
  const panel = page.getByRole('complementary', { name: 'This question' })
  const drafted = () => run<{ form_spec: FormSpec } | null>(page, `forms.getDraft('${form.form_id}')`)

  await select('words')
  const box = panel.getByRole('textbox', { name: 'Text' })
  await box.fill('Terms & Conditions')
  await box.press('End')
  // The pasted data carries an HTML version and a plain one. Only the plain one may be used, with
  // its angle brackets as ordinary characters, so the image's script never runs.
  await page.evaluate(`(() => {
    const clipboardData = new DataTransfer()
    clipboardData.setData('text/html', '<img src=x onerror="document.title=1"><b>apply</b>')
    clipboardData.setData('text/plain', ' apply <b>')
    const paste = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true })
    document.activeElement.dispatchEvent(paste)
  })()`)
  await page.keyboard.press('ControlOrMeta+A')
  await panel.getByRole('button', { name: 'Link' }).click()
  await page.keyboard.type('a.example')
  await page.keyboard.press('Enter')
  // Selecting another question and coming back makes the panel show the text as it was stored and
  // not as it was typed.
  await select('number')
  await select('words')
  expect(await box.innerText()).toBe('Terms & Conditions apply <b>')
  // The stored text is HTML: the ampersand and the brackets have to be escaped, and the bare
  // a.example becomes a full https address. The paragraph is the form's last element.
  await vi.waitFor(
    async () =>
      expect((await drafted())?.form_spec.elements.at(-1)).toMatchObject({
        text: '<a href="https://a.example/" target="_blank" rel="noopener noreferrer">Terms &amp; Conditions apply &lt;b&gt;</a>',
      }),
    soon,
  )

  await select('number')
  await panel.getByRole('button', { name: /^Answer rules/ }).click()
  await panel.getByLabel('Format').click()
  await page.getByTitle('My own pattern…').click()
  // Nested repetition makes this pattern explode: a run of 60 letters can be split in 2 to the
  // power of 59 ways, and the exclamation mark forces a search through them. The page has to give
  // up on it and still check the next answer.
  await panel.getByLabel('Pattern (regular expression)').fill('(\\w+\\s?)+')
  await panel.getByLabel('Try an answer').fill(`${'a'.repeat(60)}!`)
  await panel.getByText('This pattern takes too long to check.').waitFor()
  await panel.getByLabel('Try an answer').fill('fine')
  await panel.getByText('Accepted.').waitFor()

  // "Second" already waits for "First", so "First" can't wait for it in turn.
  await select('Second')
  await panel.getByRole('button', { name: 'Add a follow-up' }).click()
  await panel.getByLabel('Ask').click()
  await page.getByRole('listbox', { name: 'Ask' }).waitFor({ state: 'attached' })
  // "Member number" is all that remains: a question can't follow itself, "First" would close a
  // circle, and the paragraph takes no answer.
  expect(await page.locator('.ant-select-item-option').allInnerTexts()).toEqual(['Member number'])
  await page.keyboard.press('Escape')
  await menusClosed(page)
  expect(await accessibilityFaults(page)).toEqual([])

  await page.getByRole('navigation', { name: 'Form builder' }).getByText('Settings').click()
  await page.getByRole('switch', { name: 'New client inquiry' }).click()
  // This setting has to arrive in the form's own record, so the service is checked and not the
  // switch on the page.
  await vi.waitFor(() => expect(form.new_client_inquiry).toBe(true), soon)
})
