/*
 * Changes settings on an open page while a second save alters other fields of the same record,
 * then checks that the stored record has both changes. The rounds share one order: open the
 * editor, wait until it shows the old values, save through colleague, edit on screen, and let
 * holds poll the stored result. That wait matters, since an editor opened after the colleague's
 * save would have nothing to reconcile. The mailing address differs: it counts as one value, so
 * the first save is refused and a second one is needed.
 */
import { expect, test, vi } from 'vitest'

import { lineRecords } from '#standin/lines.ts'

import { atTheDesk } from './support/atTheDesk.ts'
import { button, go, run, soon } from './support/steps.ts'

/**
 * Two people, so that the colleague can remove the first and the result still shows who is left.
 */
const ON_CALL = [
  { name: 'Ines Moreau', number: '+15035550188' },
  { name: 'Ruth Amsel', number: '+15035550189' },
]

test('two colleagues who change different fields of a record both find their change', async () => {
  const { service, page } = await atTheDesk(undefined, ({ world }) => {
    const line = lineRecords(world).find(({ id }) => id === 'willow-front')
    const ai_assistant_config = { enabled: true, greeting: 'Hi.', system_prompt: 'Old rules.' }
    const crisis_config = { mode: 'oncall_then_988', oncall: ON_CALL, ring_secs: 25 }
    if (line) line.fields = { ...line.fields, ai_assistant_config, crisis_config }
  })
  const settings = (name: string) => lineRecords(service.world).find(({ id }) => id === 'willow-front')?.fields?.[name]
  // Polls, because a save finishes some time after the click. Fields not named in the expected
  // value are ignored, but an array must match in length, so a removed person who came back would
  // fail it.
  const holds = (read: () => unknown, stored: unknown) =>
    vi.waitFor(async () => expect(await read()).toMatchObject(stored as object), soon)
  /** Another computer saves while this page is open. */
  const colleague = (call: string) => run(page, call)
  const choose = async (field: string, option: string) => {
    await page.getByRole('combobox', { name: field }).click(soon)
    await page.getByTitle(option).click(soon)
  }

  await go(page, '/lines/willow-front/ai')
  await button(page, 'Change: How it sounds').click(soon)
  const greeting = page.getByRole('textbox', { name: 'First thing it says' })
  await greeting.waitFor(soon)
  // Sends the old greeting along with two changed fields. The merged result must take the greeting
  // from the page and the rest from here.
  await colleague(`aiPanel.save('willow-front', { enabled: false, greeting: 'Hi.', system_prompt: 'New rules.' })`)
  await greeting.fill('Good day.')
  await button(page, 'Done').click(soon)
  await holds(() => settings('ai_assistant_config'), {
    enabled: false,
    greeting: 'Good day.',
    system_prompt: 'New rules.',
  })

  await button(page, 'Change: Crisis calls').click(soon)
  await button(page, /^On call: /).click(soon)
  await page.getByText('Ring each person for').waitFor(soon)
  const others = JSON.stringify({ mode: 'oncall_then_988', oncall: ON_CALL.slice(1), ring_secs: 25 })
  await colleague(`lines.updateCrisis('willow-front', ${others})`)
  // Choosing an option saves at once, so the result is checked before Done is clicked.
  await choose('Ring each person for', '45 seconds')
  await holds(() => settings('crisis_config'), { oncall: [{ name: 'Ruth Amsel' }], ring_secs: 45 })
  await button(page, 'Done').click(soon)

  await go(page, '/lines/willow-front/calls')
  await button(page, /^Screen unknown callers…/).click(soon)
  await page.getByText('Say your name', { exact: true }).waitFor(soon)
  await colleague(
    `callScreening.get('willow-front').then(({ config }) => kivo.callScreening.save('willow-front', { ...config, enabled: true }))`,
  )
  await page.getByText('Say your name', { exact: true }).click()
  await holds(async () => (await run<{ config: unknown }>(page, `callScreening.get('willow-front')`)).config, {
    enabled: true,
    basic: { method: 'say_name' },
  })
  await button(page, 'Done').click(soon)

  await go(page, '/settings?tab=messaging')
  await page.getByRole('combobox', { name: 'From' }).waitFor(soon)
  await colleague(`messaging.save({ quiet_hours: { start: '08:00', end: '18:00', enabled: true } })`)
  await choose('From', '9:00 am')
  await holds(() => run(page, 'messaging.get()'), { quiet_hours: { start: '09:00', end: '18:00' } })

  // Half of an address means nothing by itself, so the person looks at the colleague's first.
  const address = { line1: 'PO Box 11', line2: '', city: 'Portland', state: 'OR', postal_code: '97208' }
  await colleague(`lines.saveMailingAddress(${JSON.stringify(address)})`)
  await go(page, '/settings?tab=practice-details')
  const second = page.getByRole('textbox', { name: 'Address line 2' })
  await second.waitFor(soon)
  await colleague(`lines.saveMailingAddress(${JSON.stringify({ ...address, line1: 'PO Box 77' })})`)
  await second.fill('Desk 4')
  await second.press('Enter')
  await page.getByText('The mailing address has been changed elsewhere. Check it and save again.').waitFor(soon)
  // After the notice, the same Enter goes through: line1 is the colleague's "PO Box 77" and line2
  // the "Desk 4" still in the field.
  await second.press('Enter')
  await holds(() => run(page, 'lines.getMailingAddress()'), { address: { line1: 'PO Box 77', line2: 'Desk 4' } })
})
