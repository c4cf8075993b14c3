/*
 * Checks the built-in form templates from the gallery to a client's answers. The first test
 * previews all listed templates while the page publishes them in the background. The second
 * publishes two of them and fills them in as a client. Both publish through PUBLISH_TEMPLATE,
 * which runs inside the app's page.
 */
import { expect, test, vi } from 'vitest'

import { hostedForms, inboxKeysOf, practiceOf } from '#standin/forms/formRecords.ts'

import { atTheDesk } from './support/atTheDesk.ts'
import { accessibilityFaults } from './support/axe.ts'
import { clientBrowser } from './support/clientBrowser.ts'
import { drawSignature } from './support/clientForms.ts'
import { button, go, newIn, run, soon } from './support/steps.ts'

/**
 * Source text and not a function, because it is evaluated in the page, where kivo exists. It
 * publishes the configuration exactly as the template created it.
 */
const PUBLISH_TEMPLATE = `async (templateId) => {
  const { form_id, name } = await kivo.forms.create({ templateId, practiceName: 'Willow Counseling' })
  const { form_spec, theme_spec } = await kivo.forms.getConfig(form_id)
  await kivo.forms.publish(form_id, { name, public_title: '', public_description: '', form_spec, theme_spec })
}`

test('the gallery opens while the remote catalogue is silent, and every template draws, is created and publishes', async () => {
  const { service, page } = await atTheDesk()
  const forms = newIn(() => hostedForms(service.world))
  await page.emulateMedia({ reducedMotion: 'reduce' })
  // The request gets no answer at all, so a gallery that waited for it would never show its
  // headings.
  service.router.fail('GET /form-templates/manifest.json', { kind: 'silent' })
  await go(page, '/forms/templates')
  await page.getByRole('heading', { name: 'Identity Verification & Photo ID Upload' }).waitFor()
  expect(await accessibilityFaults(page)).toEqual([])

  const templates = await run<{ id: string; name: string }[]>(page, 'formsTemplates.list()')
  const ids = templates.map(({ id }) => id)
  // Not awaited here, so that publishing goes on during the previews. The templates are taken one
  // after another, which makes the forms appear in the order of ids.
  const published = page.evaluate(`(async () => {
    for (const id of ${JSON.stringify(ids)}) await (${PUBLISH_TEMPLATE})(id)
  })()`)
  for (const { name } of templates) {
    await button(page, `Preview ${name}`).click()
    const drawer = page.getByRole('dialog', { name })
    const form = drawer.frameLocator('iframe').locator('.kivo-form')
    // The last button is drawn once the form is there. Counting earlier would find no faults in an
    // empty frame.
    await form.getByRole('button').last().waitFor()
    expect(await form.getByText(/Unsupported element|\{\{/).count()).toBe(0)
    await button(page, 'Close').click()
    await drawer.waitFor({ state: 'hidden' })
  }
  await published
  // A form that isn't enabled gives false in place of its id, so one comparison covers number,
  // order and publication.
  expect(forms().map(({ template_id, is_enabled }) => is_enabled && template_id)).toEqual(ids)

  await button(page, 'Use Safety Plan').click()
  await vi.waitFor(() => expect(page.url()).toMatch(/my-forms\/form_/), soon)
})

test('clients send a screening without the clinician’s part, see where to get help, and may give a short crisis number', async () => {
  const { service, page } = await atTheDesk()
  await vi.waitUntil(() => inboxKeysOf(service.world, 'willow').length > 0, soon)
  for (const id of ['phq9-depression-screening', 'safety-plan']) await page.evaluate(`(${PUBLISH_TEMPLATE})('${id}')`)
  const host = `${service.origin}/f/${practiceOf(service.world, 'willow')?.slug}`

  const client = await clientBrowser(`${host}/phq-9-depression-screening`)
  const group = (name: string | RegExp) => client.getByRole('group', { name })
  await client.getByText('call or text 988').first().waitFor()
  expect(await client.getByText('call or text 988').count()).toBe(2)
  await client.getByLabel('First').fill('Maya')
  await client.getByLabel('Last').fill('Quillfeather')
  await client.getByLabel('Date of the screening').fill('2026-03-04')
  // Checks one answer in each of the numbered questions, which the inbox must then show nine
  // times.
  for (const item of await group(/^[1-9]\. /).all()) await item.getByLabel('1 - Several days').check()
  await group(/^If you checked off any problems/)
    .getByLabel('Somewhat difficult')
    .check()
  await drawSignature(client)
  await client.locator('[data-element-id="client_signed_on"] input').fill('2026-03-04')
  await button(client, 'Submit Screening').click()
  await client.getByText('Your answers were sent to Willow Counseling.').waitFor()

  await go(page, '/forms/inbox')
  await button(page, /^Maya Quillfeather/).click()
  await expect.poll(() => page.getByText('1 - Several days').count(), soon).toBe(9)

  await client.goto(`${host}/safety-plan`)
  await client.getByLabel('Phone of the local crisis line').fill('988')
  await button(client, 'Submit Safety Plan').click()
  // The required fields were left empty on purpose. Their message shows that the form has been
  // checked, and only then does finding no complaint about 988 mean anything.
  await client.getByText('This field is required.').first().waitFor()
  expect(await client.getByText(/digit phone number|valid phone number/).count()).toBe(0)
})
