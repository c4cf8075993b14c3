import { expect, test, vi } from 'vitest'

import { buildElement } from '#shared/formspec/elementTypes.ts'
import { buildEmptyForm } from '#shared/formspec/formDefaults.ts'
import { demoForm } from '#standin/demo/demoForms.ts'
import { addForm, recipientsOf } from '#standin/forms/formRecords.ts'
import { addBundle, bundles } from '#standin/forms/packets.ts'
import { assignments, invitations } from '#standin/forms/sends.ts'
import { refusing } from '#standin/router.ts'

import { atTheDesk } from './support/atTheDesk.ts'
import { accessibilityFaults } from './support/axe.ts'
import { clientBrowser } from './support/clientBrowser.ts'
import { confirm } from './support/settled.ts'
import { button, go, run, soon } from './support/steps.ts'

test('a packet whose response is lost invites once, and only its newest link opens', async () => {
  const { service, page } = await atTheDesk({ clockOffsetMs: -60_000, wholeSeconds: true })
  const { world, router } = service
  const form_spec = { ...buildEmptyForm().spec, elements: [buildElement('text', { label: 'How are you?' })] }
  const form = addForm(world, 'willow', { name: 'About you', form_spec })
  addBundle(world, {
    practiceId: 'willow',
    name: 'Welcome',
    items: [{ form_id: form.form_id, required: true, order_index: 0 }],
  })

  await go(page, '/forms/packets')
  await button(page, 'Send Welcome to a client').click()
  await page.getByLabel('Name', { exact: true }).fill('Maya Chen')
  await button(page, 'Send').click()
  await page.getByText('Add the client’s email. The forms are sent there.').waitFor()
  await page.keyboard.type('Maya@exmple.com')
  expect(await accessibilityFaults(page)).toEqual([])

  router.fail('POST /intake-assignments', { kind: 'lost-answer' })
  router.fail('GET /intake-assignments', refusing(503, 'UNAVAILABLE'), 100)
  await button(page, 'Send').click()
  await page.getByText(/can’t tell whether the forms were sent/).waitFor()
  router.heal()
  await button(page, 'Check and send').click()
  await page.getByRole('heading', { name: 'Maya Chen' }).waitFor()
  expect(invitations(world).map(({ to }) => to)).toEqual(['maya@exmple.com'])

  await page.getByText('Not started').waitFor()
  await button(page, 'More actions').click()
  await page.getByRole('menuitem', { name: 'Edit client details' }).click()
  // A colleague has changed the address meanwhile, which a new name must not change back.
  Object.assign(assignments(world)[0] ?? {}, { recipient_email: 'maya@exmple.org' })
  await page.getByLabel('Name', { exact: true }).fill('Maya Chen-Park')
  await confirm(page, 'Save')
  await page.getByRole('heading', { name: 'Maya Chen-Park' }).waitFor()
  expect(assignments(world)).toMatchObject([{ recipient_email: 'maya@exmple.org' }])

  await button(page, 'More actions').click()
  await page.getByRole('menuitem', { name: 'Edit client details' }).click()
  await page.getByLabel('Email', { exact: true }).fill('maya@example.com')
  await confirm(page, 'Save and send new link')
  await page.getByText('Sent a new link to m…@example.com; the old link no longer works.').waitFor()

  await vi.waitUntil(() => recipientsOf(world, form).length > 0, soon)
  const [mistyped, corrected] = invitations(world).map(({ path }) => world.origin() + path)
  const client = await clientBrowser(mistyped ?? '')
  await client.getByText('This form isn’t available').waitFor()
  await client.goto(corrected ?? '')
  await client.getByRole('link', { name: 'About you' }).click()
  await client.getByLabel('How are you?').fill('Nervous')
  await client.locator('button[type=submit]').click()
  await vi.waitFor(
    async () => expect(await run(page, 'formsSent.list()')).toMatchObject([{ status: 'completed' }]),
    soon,
  )
  await button(page, 'Open').click()
  await page.getByText('Nervous', { exact: true }).waitFor()
  // The form asked for no name.
  await page.getByRole('heading', { name: 'Maya Chen-Park' }).waitFor()
  expect(assignments(world)).toHaveLength(1)
})

test('a packet is created once, keeps quick changes, and can’t be edited while its forms are unknown', async () => {
  const { service, page } = await atTheDesk()
  const { world, router } = service
  const intake = demoForm(world, 'new-client-intake')
  const consent = demoForm(world, 'consent-to-treatment')

  await go(page, '/forms/packets')
  await button(page, 'New packet').first().click()
  await page.getByLabel('Name', { exact: true }).fill('Adults')
  router.fail('POST /bundles', { kind: 'lost-answer' })
  await page.keyboard.press('Enter')
  for (const { name } of [intake, consent]) {
    await button(page, 'Add a form').click()
    await page.getByRole('menuitem', { name }).click()
    await button(page, `Remove, ${name}`).waitFor()
    await page.getByRole('menu').waitFor({ state: 'detached' })
  }
  await page.mouse.move(0, 0)
  await page.getByText('Link on · Saved').waitFor()
  expect(await accessibilityFaults(page)).toEqual([])

  router.fail('PUT /bundles/:id', { kind: 'late', ms: 400 })
  await button(page, `Move up, ${consent.name}`).click()
  expect(await page.locator(':focus').getAttribute('aria-label')).toContain(`Drag to move ${consent.name}`)
  await button(page, 'Turn link off').click()
  await page.getByText('Link off · Saved').waitFor()
  const stored = [{ enabled: false, items: [{ form_id: consent.form_id }, { form_id: intake.form_id }] }]
  expect(bundles(world)).toMatchObject(stored)

  router.fail('PUT /bundles/:id', refusing(403, 'FORBIDDEN'))
  await button(page, `Remove, ${intake.name}`).click()
  await page.getByText('Link off · Last change not saved').waitFor()
  await button(page, `Remove, ${intake.name}`).waitFor()

  await go(page, '/forms/sent')
  await page.getByText('Nothing sent yet').waitFor()
  router.fail('GET /bundles/:id', refusing(503, 'UNAVAILABLE'), 100)
  await go(page, `/forms/packets/${bundles(world)[0]?.bundle_id}`)
  await page.getByText('They can’t be changed until they load.').waitFor()
  expect(await button(page, 'Add a form').count()).toBe(0)
})
