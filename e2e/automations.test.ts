import { expect, test, vi } from 'vitest'

import { addFlow, flowMail, flows } from '#standin/automations/flows.ts'
import { journeys, journeySettings, stallJourney } from '#standin/automations/journeys.ts'
import { demoForm } from '#standin/demo/demoForms.ts'
import { inboxKeysOf } from '#standin/forms/formRecords.ts'
import { playSubmission } from '#standin/forms/playSubmission.ts'

import { atTheDesk } from './support/atTheDesk.ts'
import { accessibilityFaults } from './support/axe.ts'
import { button, go, newIn, soon } from './support/steps.ts'

const ELENA = { name: 'Elena Marsh', email: 'elena@example.com' }

async function atTheForms() {
  const desk = await atTheDesk()
  const { world } = desk.service
  // The practice needs an inbox key before a form is played in, so nobody may call writeIn
  // earlier.
  await vi.waitUntil(() => inboxKeysOf(world, 'willow').length > 0, soon)
  const { form_id } = demoForm(world, 'contact-us')
  const writeIn = () => playSubmission(world, form_id, { name: ELENA.name, message: 'Hello' }, { contact: ELENA })
  return { ...desk, world, formId: form_id, writeIn }
}

test('a new automation runs when its form comes in, and what was typed just before leaving is stored', async () => {
  const { page, world, writeIn } = await atTheForms()
  // Taken before the button is pressed, so that added() gives only flows made by this test.
  const added = newIn(() => flows(world))
  await go(page, '/forms/automations')
  await button(page, 'New automation').click()
  await page.getByLabel('Form', { exact: true }).click()
  await page.getByTitle('Contact us').click()
  for (const step of ['Email them back', 'Add a tag']) {
    await button(page, 'Add step').click()
    await page.getByRole('menuitem', { name: step }).click()
  }
  // No field is clicked first: the step just added must have put the focus in its tag field.
  await page.keyboard.type('New client')
  await page.getByText('Saved', { exact: true }).waitFor()
  await page.getByRole('switch', { name: 'Automation is off' }).click()
  await page.getByRole('switch', { name: 'Automation is on' }).waitFor()
  expect(await accessibilityFaults(page)).toEqual([])

  writeIn()
  // Checked without waiting, because the submission runs the flow before writeIn returns.
  expect(flowMail(world)).toEqual([{ to: ELENA.email, subject: 'Thanks for your inquiry' }])
  await page.getByLabel('Subject').fill('Thanks from {practice}')
  // Leaves right after typing, without waiting for “Saved”. The new subject must still reach
  // nodes[1], the mail step.
  await page.getByRole('main').getByRole('button', { name: 'Automations', exact: true }).click()
  await vi.waitFor(() => expect(added()[0]?.graph.nodes[1]?.data.subject).toBe('Thanks from {practice}'), soon)
  await button(page, 'New automation').first().waitFor()
  await page.getByRole('table').getByRole('button', { name: 'New automation', exact: true }).click()
  await page.getByText('Elena Marsh').waitFor()
  await page.getByText('Both steps done').waitFor()
})

test('an automation that fails to load isn’t overwritten, and Off wins over a slower save', async () => {
  const { page, world, service, formId } = await atTheForms()
  const steps = [{ type: 'action.tag', data: { tag: 'New' } }]
  const flow = addFlow(world, { practiceId: 'willow', name: 'Tags', trigger_form_id: formId, steps })
  // With 99 failures, Kivo's own retries can't load the flow before heal() is called.
  service.router.fail('GET /flows/:id', { kind: 'answer', answer: { status: 503 } }, 99)
  await go(page, `/forms/automations/${flow.flow_id}`)
  await page.getByText('It can’t be changed until it loads.').waitFor()
  service.router.heal()
  const tag = page.getByLabel('Tag', { exact: true })
  await vi.waitFor(async () => {
    // Kivo also tries by itself, and takes the button away as soon as that succeeds.
    await button(page, 'Try again')
      .click({ timeout: 500 })
      .catch(() => {})
    expect(await tag.count()).toBe(1)
  }, soon)

  // The save is slowed by 1500 ms, so switching off and typing “Family” can overlap with it. In
  // the end the flow must be off and hold the last tag, so neither change may undo the other.
  service.router.fail('PUT /flows/:id', { kind: 'late', ms: 1500 })
  await tag.fill('Couples')
  await vi.waitFor(() => expect(flow.graph.nodes[1]?.data.tag).toBe('Couples'), soon)
  await page.getByRole('switch', { name: 'Automation is on' }).click()
  await tag.fill('Family')
  await page.getByRole('switch', { name: 'Automation is off' }).waitFor()
  await vi.waitFor(
    () => expect(flow).toMatchObject({ enabled: false, graph: { nodes: [{}, { data: { tag: 'Family' } }] } }),
    soon,
  )
})

test('an inquiry that stalls waits on Today, and ends there or once it is done in the inbox', async () => {
  const { page, world, writeIn } = await atTheForms()
  await go(page, '/forms/automations/journey')
  await page.getByRole('switch', { name: 'New client journey is off' }).click()
  await page.getByText('Pick the booking page to send, then turn it on.').waitFor()
  expect(await accessibilityFaults(page)).toEqual([])

  // Switched on in the record, because the screen asks for a booking page first.
  Object.assign(journeySettings(world, 'willow'), { enabled: true })
  // One entry per journey: the first inquiry gives [true] once it is ticked off on Today, and the
  // second makes it [true, true] from the inbox.
  const ended = () => journeys(world).map(({ state }) => state === 'ended')
  writeIn()
  stallJourney(world, 'willow')
  await go(page, '/dashboard')
  const stalled = page.getByRole('listitem').filter({ hasText: ELENA.name })
  await stalled.getByRole('checkbox', { name: 'Done' }).click()
  await vi.waitFor(() => expect(ended()).toEqual([true]), soon)

  const submissionId = writeIn()
  await go(page, `/forms/inbox/${submissionId}`)
  await button(page, 'Done').click()
  await vi.waitFor(() => expect(ended()).toEqual([true, true]), soon)
})
