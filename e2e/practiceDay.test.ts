// One client's way through every feature. Each step begins where the one before ended, and takes only what is on screen.
import { existsSync } from 'node:fs'
import { join } from 'node:path'

import type { Page } from 'playwright-core'
import { expect, test, vi } from 'vitest'

import { OFFICES } from '#standin/demo/faxDemo.ts'
import { invitations } from '#standin/forms/sends.ts'

import { clientBrowser } from './support/clientBrowser.ts'
import { drawSignature } from './support/clientForms.ts'
import { atARingingDesk, outsidePhones, press, sees } from './support/liveCalls.ts'
import { unlock } from './support/signIn.ts'
import { run, soon } from './support/steps.ts'

const LENA = { phone: '+15415550172', shown: '(541) 555-0172', email: 'lena.ortega@example.com' }

const openFromSidebar = (page: Page, name: string | RegExp) =>
  page.getByRole('navigation').getByRole('button', { name }).click(soon)

async function signForm(client: Page) {
  await client.getByPlaceholder('First').fill('Lena')
  await client.getByPlaceholder('Last').fill('Ortega')
  for (const answer of await client.getByLabel('Where will you usually join from?').all()) await answer.fill('At home')
  for (const consent of await client.getByLabel(/^I have read this/).all()) await consent.check()
  await drawSignature(client)
  await press(client, 'Submit')
  await sees(client, 'Thank you')
}

test('a caller of last night becomes a client, and everything about her is done from one screen to the next', async () => {
  const { service, kivo, page, card, onCard } = await atARingingDesk(undefined, { livedIn: true })
  const { world, telephony } = service
  await page.setViewportSize({ width: 1440, height: 900 })
  const lena = await (await outsidePhones(service))(LENA.phone)

  // Overnight.
  await run(page, 'session.lockNow()')
  await lena.call()
  await vi.waitUntil(() => telephony.ringing() === 1, soon)
  await lena.press('Hang up')
  await unlock(page)
  // Kivo keeps whoever couldn't get through as a contact without a name.
  await vi.waitFor(
    async () =>
      expect(await run(page, 'people.list()')).toContainEqual(expect.objectContaining({ phones: [LENA.phone] })),
    soon,
  )

  const missed = page.getByRole('listitem').filter({ hasText: LENA.shown })
  await missed.getByRole('button', { name: 'Call back' }).click()
  await lena.press('Answer')
  await lena.shows('You hear the practice')
  await onCard('Call options')
  await (await card()).getByText('Add to contacts').click()
  await press(page, 'Add a name')
  await page.getByLabel('First name').fill('Lena')
  await page.getByLabel('Last name').fill('Ortega')
  await page.getByLabel('Email', { exact: true }).fill(LENA.email)
  await press(page, 'Save changes')
  await page.getByRole('heading', { name: 'Lena Ortega' }).waitFor()
  await onCard('End call')
  await lena.shows('The call has ended')
  await sees(page, 'You called Lena')

  await page.getByRole('main').getByRole('button', { name: 'Text', exact: true }).click()
  await page.getByRole('textbox', { name: 'Message', exact: true }).fill('Good to talk with you, Lena.')
  await page.keyboard.press('Enter')
  await page.getByRole('textbox', { name: 'Text Lena Ortega' }).waitFor()

  await openFromSidebar(page, 'Schedule')
  await page.getByRole('complementary').getByRole('button', { name: 'Book a visit' }).click()
  const visit = page.getByRole('dialog', { name: 'New appointment' })
  await visit.getByRole('combobox', { name: 'Client' }).fill('Lena')
  await page.getByTitle(`Lena Ortega · ${LENA.shown}`).click()
  await visit.getByRole('radiogroup', { name: 'Day' }).getByRole('radio', { disabled: false }).nth(1).check()
  await visit
    .getByRole('radio', { name: /^\d+:\d\d [ap]m$/, disabled: false })
    .first()
    .check()
  await visit.getByRole('button', { name: 'Book', exact: true }).click()

  await press(page, 'Send forms')
  const forms = page.getByRole('dialog', { name: 'Send forms to a client' })
  // Enter must not press the close button.
  await forms.locator('input:focus').waitFor()
  await forms.getByRole('combobox').first().click()
  await page.getByTitle(/^Consent forms/).click()
  await forms.getByRole('button', { name: 'Send', exact: true }).click()
  await page.getByRole('heading', { name: 'Lena Ortega' }).waitFor()
  // The button that sent them is gone, and the keyboard goes on from the page.
  expect(await page.evaluate('document.activeElement.tagName')).toBe('MAIN')

  const invitation = invitations(world).find(({ to }) => to === LENA.email)
  const client = await clientBrowser(world.origin() + invitation?.path)
  await client.getByRole('link', { name: 'Consent to treatment' }).click()
  await signForm(client)
  await client.getByText('Next form').click()
  await signForm(client)

  await openFromSidebar(page, /^Inbox/)
  await page.getByRole('button', { name: /^Lena Ortega, New · Consent forms · 2 of 2/ }).click()
  await sees(page, 'At home')
  const pdf = join(kivo.userData(), '..', 'lena.pdf')
  await kivo.desk.answer('savePath', pdf)
  await press(page, 'Download PDF')
  await sees(page, 'PDF saved.')
  expect(existsSync(pdf)).toBe(true)

  await press(page, 'Fax this')
  const fax = page.getByRole('dialog').filter({ hasText: 'Lena Ortega - Consent forms' })
  await fax.getByLabel('To', { exact: true }).fill('cedar')
  await page.getByRole('option', { name: new RegExp(OFFICES.doctor.name) }).click()
  await fax.getByRole('button', { name: 'Send fax' }).click()
  await sees(page, `Fax delivered to ${OFFICES.doctor.name}`)

  await openFromSidebar(page, /^Team chat/)
  await page.getByRole('textbox', { name: /^Message #General/ }).fill('Please welcome her.')
  await press(page, 'Contact')
  await page.getByRole('searchbox', { name: 'Find a contact' }).fill('Lena Ortega')
  await page.getByRole('option', { name: 'Lena Ortega' }).waitFor()
  await page.keyboard.press('Enter')
  await page.keyboard.press('Enter')
  const conversation = page.getByRole('log')
  await conversation.getByText('Please welcome her.').waitFor()
  await conversation.getByText(LENA.shown).waitFor()

  await kivo.desk.tell('lock-screen')
  await unlock(page)
  await conversation.getByRole('button', { name: 'Open', exact: true }).click()
  await sees(page, /^Next visit · /)
  await sees(page, 'Visit booked')

  // For the keyboard the contacts are one stop, however many they are.
  await page.getByRole('button', { name: /^Lena Ortega, / }).focus()
  await page.keyboard.press('Tab')
  expect(await page.locator(':focus').getAttribute('aria-label')).toMatch(/^Status: /)
})
