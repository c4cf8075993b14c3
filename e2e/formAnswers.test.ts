/*
 * Changes a published form while one client is filling it in, and checks that each client's
 * answers are read against the questions that client saw. Ana opens the form before the change and
 * Ben after it, and both submit afterwards. The inbox and the downloaded PDF must then show Ana's
 * own version.
 */
import { execFileSync } from 'node:child_process'
import { statSync } from 'node:fs'
import { join } from 'node:path'

import { expect, test, vi } from 'vitest'

import { buildElement } from '#shared/formspec/elementTypes.ts'
import { hostedForms, inboxKeysOf } from '#standin/forms/formRecords.ts'

import { atTheDesk } from './support/atTheDesk.ts'
import { clientBrowser } from './support/clientBrowser.ts'
import { publish } from './support/clientForms.ts'
import { button, go, soon } from './support/steps.ts'

/**
 * Gives choice_1 for Yes and choice_2 for No.
 */
const choices = ['Yes', 'No'].map((label, index) => ({ value: `choice_${index + 1}`, label }))

test('the practice reads what each client saw and chose, although the form was changed while they filled it in', async () => {
  const { service, kivo, page } = await atTheDesk()
  const { world } = service
  await vi.waitUntil(() => inboxKeysOf(world, 'willow').length > 0, soon)
  const { hosted } = publish(world, [
    buildElement('text', { id: 'name', label: 'Name' }),
    buildElement('radio', { id: 'safe', label: 'Do you feel safe at home?', options: choices }),
    buildElement('number', { id: 'drinks', label: 'Drinks a week' }),
  ])
  const ana = await clientBrowser(hosted)
  await ana.getByLabel('No', { exact: true }).check()
  await ana.getByLabel('Drinks a week').fill('20')
  // Turning the wheel over a focused number field can change its value, and the inbox must still
  // show 20.
  await ana.getByLabel('Drinks a week').hover()
  await ana.mouse.wheel(0, 100)
  await ana.getByLabel('Name').fill('Ana')
  // Enter in a text field would normally submit the form, but Ana has yet to press Submit.
  await ana.getByLabel('Name').press('Enter')

  await go(page, `/forms/my-forms/${hostedForms(world).at(-1)?.form_id}`)
  await page.getByRole('group', { name: 'One choice: Do you feel safe at home?' }).click()
  // The new choice takes the place of No. Ana's answer must not turn into it.
  await button(page, 'Remove No').click()
  await button(page, 'Add a choice').last().click()
  await page.getByLabel(/^Choice 2\./).fill('Most of the time')
  await page.getByRole('group', { name: 'Number: Drinks a week' }).click()
  await button(page, 'Delete').last().click()
  await button(page, 'Publish changes').click()
  await page.getByText('Changes published').waitFor()

  const ben = await clientBrowser(hosted)
  await ben.getByLabel('Name').fill('Ben')
  await ben.getByLabel('Most of the time').check()
  for (const client of [ana, ben]) {
    await button(client, 'Submit').click()
    await client.getByText('Thank you').waitFor()
  }

  await go(page, '/forms/inbox')
  const answers = page.getByRole('group', { name: 'Intake' }).getByRole('definition')
  await button(page, /^Ben/).click()
  // Ben's version has no question about drinks, so he has two answers and Ana three.
  await expect.poll(() => answers.allInnerTexts(), soon).toEqual(['Ben', 'Most of the time'])
  await button(page, /^Ana/).click()
  await expect.poll(() => answers.allInnerTexts(), soon).toEqual(['Ana', 'No', '20'])

  const pdf = join(kivo.userData(), '..', 'ana.pdf')
  await kivo.desk.answer('savePath', pdf)
  await button(page, 'Download PDF').click()
  // statSync throws until the file exists, which counts as another failed try.
  await vi.waitFor(() => expect(statSync(pdf).size).toBeGreaterThan(0), soon)
  expect(execFileSync('pdftotext', ['-layout', pdf, '-'], { encoding: 'utf8' })).toMatch(
    /safe at home\? +No\s+Drinks a week +20/,
  )
})
