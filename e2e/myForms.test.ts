import { execFileSync } from 'node:child_process'
import { join } from 'node:path'

import { expect, test, vi } from 'vitest'

import { demoForm } from '#standin/demo/demoForms.ts'
import { hostedForms } from '#standin/forms/formRecords.ts'
import { websitesOf } from '#standin/forms/websites.ts'

import { atTheDesk } from './support/atTheDesk.ts'
import { accessibilityFaults } from './support/axe.ts'
import { button, go, soon } from './support/steps.ts'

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
  await page.getByText(link.replace('http://', '')).waitFor()
  expect(await page.locator(':focus').innerText()).toBe('Copy link')
  await page.keyboard.press('Enter')
  await button(page, 'Link copied').waitFor()
  expect((await kivo.desk.recorded()).clipboard).toBe(link)

  const picture = join(kivo.userData(), 'code.png')
  await kivo.desk.answer('savePath', picture)
  await button(page, 'QR code').click()
  await button(page, 'Download PNG').click()
  await button(page, 'Saved').waitFor()
  expect(execFileSync('zbarimg', ['--quiet', '--raw', picture], { encoding: 'utf8' }).trim()).toBe(link)
  expect(await accessibilityFaults(page)).toEqual([])

  await page.getByRole('button', { name: 'Put it on your website' }).click()
  await page.getByText('<script').waitFor()
  expect(form).toMatchObject({ embed_enabled: true, origins: ['https://one.example'] })
  // A colleague adds a website meanwhile, and the first of two quick choices is answered last.
  form.origins.push('https://three.example')
  router.fail('PUT /forms/:id/origins', { kind: 'late', ms: 500 })
  const choose = async (domain: string) => {
    await page.getByRole('combobox', { name: 'Which website?' }).click()
    await page.getByTitle(domain, { exact: true }).last().click()
  }
  await choose('two.example')
  await choose('three.example')
  await vi.waitFor(
    () => expect(form.origins.toSorted()).toEqual(domains.toSorted().map((one) => `https://${one}`)),
    soon,
  )
  await button(page, 'Email steps').click()
  await vi.waitFor(
    async () => expect((await kivo.desk.recorded()).opened.at(-1)).toMatch(/^mailto:.*three\.example/),
    soon,
  )
  expect(await accessibilityFaults(page)).toEqual([])
})

test('a new form is created once although the answer is lost', async () => {
  const { service, page } = await atTheDesk()
  const { world, router } = service
  demoForm(world, 'contact-us')

  await go(page, '/forms/my-forms')
  await button(page, 'New form').click()
  await page.keyboard.press('Enter')
  await page.getByText('Give the form a name.').waitFor()
  await page.keyboard.type('Waiting room')
  router.fail('POST /forms', { kind: 'lost-answer' })
  await page.keyboard.press('Enter')
  await vi.waitFor(() => expect(page.url()).toContain('/forms/my-forms/form_'), soon)
  expect(hostedForms(world).map(({ name }) => name)).toEqual(['Contact us', 'Waiting room'])
})
