import { execFileSync } from 'node:child_process'
import { readFileSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

import { expect, test, vi } from 'vitest'

import { buildEmptyForm } from '#shared/formspec/formDefaults.ts'
import { demoForm } from '#standin/demo/demoForms.ts'
import { drawnSignature, insuranceCard } from '#standin/demo/demoPictures.ts'
import { hostedForms, inboxKeysOf } from '#standin/forms/formRecords.ts'
import { playSubmission, playUpload } from '#standin/forms/playSubmission.ts'

import { atTheDesk } from './support/atTheDesk.ts'
import { accessibilityFaults } from './support/axe.ts'
import { button, go, newIn, run, soon } from './support/steps.ts'

async function atTheInbox() {
  const desk = await atTheDesk()
  // Submissions are played right after this helper returns, so the practice must have its inbox
  // keys by then.
  await vi.waitUntil(() => inboxKeysOf(desk.service.world, 'willow').length > 0, soon)
  await go(desk.page, '/forms/inbox')
  await desk.page.getByText('No submissions yet').waitFor()
  return desk
}

test('a packet is read, saved as PDF, ZIP and file for the owner alone, readied as a fax, and deleted', async () => {
  const { service, kivo, page } = await atTheInbox()
  const { world } = service
  const { form_id } = demoForm(world, 'new-client-intake')
  const packet = { bundle_id: 'b', bundle_session_id: 'run', bundle_items_total: 3, bundle_title: 'Welcome' }
  // The slash in the name must not survive as a path: the page shows .._card.png, and the save
  // dialog is offered _card.png.
  const card = [playUpload(world, form_id, { name: '../card.png', type: 'image/png', bytes: insuranceCard() })]
  // Padding that a decoder ignores, for a document beyond what fits into a data URL.
  const signature = {
    typed_name: 'Ana Ruiz',
    drawn_signature: drawnSignature('Ana Ruiz')
      .replace(/=*$/, 'A'.repeat(1_200_000))
      .replace(/,((?:.{4})*).*$/, ',$1'),
  }
  const story = '<img src=x onerror=alert(1)> <a href="javascript:alert(1)">second part</a>'
  // The form with index 1 arrives before the one with index 0, yet the PDF must begin with "first
  // part". Two of the three announced forms come, hence "2 of 3" in the row.
  playSubmission(world, form_id, { story, card, signature }, { packet: { ...packet, bundle_item_index: 1 } })
  playSubmission(
    world,
    form_id,
    { name: { first: 'Ana', last: 'Ruiz' }, story: 'first part', signature },
    { packet: { ...packet, bundle_item_index: 0 } },
  )
  // Valid JSON, but 5000 arrays deep. It must not keep the packet from being listed, and at the
  // end Details reports it as something that opened but is no submission.
  playSubmission(world, form_id, `{"fields":{"a":${'['.repeat(5000)}${']'.repeat(5000)}}}`)

  await button(page, 'Ana Ruiz, New · Welcome · 2 of 3').click()
  await page.getByText(story).waitFor()
  expect(await accessibilityFaults(page)).toEqual([])

  // The answer to the save dialog is laid down before press, because press is what brings the
  // dialog up. The file already exists with wider rights, so its mere existence would prove
  // nothing; the wait ends when the save has narrowed them to 0600.
  async function saved(name: string, press: () => Promise<void>): Promise<string> {
    const path = join(kivo.userData(), '..', name)
    writeFileSync(path, '', { mode: 0o644 })
    await kivo.desk.answer('savePath', path)
    await press()
    await vi.waitFor(() => expect(statSync(path).mode & 0o777).toBe(0o600), soon)
    return path
  }
  const photo = await saved('photo.png', () => button(page, 'Save .._card.png').click())
  expect(readFileSync(photo).equals(insuranceCard())).toBe(true)
  const pdf = await saved('packet.pdf', () => button(page, 'Download PDF').click())
  // pdftotext marks page ends with a form feed, so the pattern proves that the second form starts
  // on a later page. The s flag lets the dots run across lines, and the tag in the story must come
  // out as plain text.
  expect(execFileSync('pdftotext', [pdf, '-'], { encoding: 'utf8' })).toMatch(
    /Welcome · 2 forms.*first part.*\f.*<img src=x/s,
  )
  await page.getByText('PDF saved.').waitFor()
  await saved('packet.zip', async () => {
    await button(page, 'More actions').click()
    await page.getByRole('menuitem', { name: 'Export encrypted ZIP…' }).click()
    await page.getByLabel('Password', { exact: true }).fill('long enough')
    await page.keyboard.press('Enter')
  })
  await page.getByText('ZIP saved. Share the password separately.').waitFor()
  expect((await kivo.desk.recorded()).dialogs[0]?.name).toBe('_card.png')

  await button(page, 'Fax this').click()
  const faxDialog = page.getByRole('dialog').filter({ hasText: 'Ana Ruiz - Welcome' })
  await faxDialog
    .getByText(/2 pages/)
    .first()
    .waitFor()
  // Closes the dialog without sending; the button behind it is pressed once the dialog is gone.
  await page.keyboard.press('Escape')
  await faxDialog.waitFor({ state: 'hidden' })

  await button(page, 'More actions').click()
  await page.getByRole('menuitem', { name: 'Delete from this computer' }).click()
  await page.getByLabel('Type DELETE to confirm').fill('DELETE')
  await page.keyboard.press('Enter')
  await page.getByText('No submissions yet').waitFor()
  await button(page, 'Details').click()
  await page.getByText('It opened but isn’t a form submission.').waitFor()
})

test('a blank form whose answer is lost is made once, and brings a new contact when published', async () => {
  const { service, page } = await atTheInbox()
  const forms = newIn(() => hostedForms(service.world))
  const create = () => run<{ form_id: string }>(page, `forms.create({ templateId: 'blank' })`)
  // The service makes the form, but its answer gets lost. Two calls must still leave two forms: a
  // repeat that made another would show up as a third slug.
  service.router.fail('POST /forms', { kind: 'lost-answer' })
  const { form_id } = await create()
  await create()
  expect(forms().map(({ form_slug }) => form_slug)).toEqual(['untitled-form', 'untitled-form-2'])

  const { spec, theme } = buildEmptyForm('secure_intake')
  const elements = [
    { id: 'q', type: 'text', label: 'Full name' },
    { id: 'email', type: 'email', label: 'Email' },
  ]
  const form_spec = { ...spec, elements }
  const input = { name: 'Callback', public_title: '', public_description: '', form_spec, theme_spec: theme }
  // run takes its expression as text, so the input is spliced in as JSON.
  await run(page, `forms.publish('${form_id}', ${JSON.stringify(input)})`)
  playSubmission(service.world, form_id, { q: 'Ben Ortiz', email: 'ben@example.com' })
  await button(page, 'Ben Ortiz, New · Callback').click()
  await button(page, 'Open contact').click()
  await page.getByRole('dialog', { name: 'New contact' }).waitFor()
  // The form asks for the whole name in one field, so "Ben Ortiz" has to be split before Last name
  // can hold "Ortiz".
  const fields = ['Last name', 'Email'].map((label) => page.getByLabel(label, { exact: true }).inputValue())
  expect(await Promise.all(fields)).toEqual(['Ortiz', 'ben@example.com'])
})
