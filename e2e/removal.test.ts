// What still needs a colleague or a line is named before they are removed, and goes on.
import { expect, test } from 'vitest'

import { DAY_MS } from '#shared/time/day.ts'
import { flowMail, flows } from '#standin/automations/flows.ts'
import { journeySettings } from '#standin/automations/journeys.ts'
import { demoForm } from '#standin/demo/demoForms.ts'
import { CLIENTS, DEMO } from '#standin/demo/demoPractice.ts'
import { recipientsOf } from '#standin/forms/formRecords.ts'
import { playSubmission } from '#standin/forms/playSubmission.ts'
import { lineById } from '#standin/schedule/records.ts'

import { atTheDesk } from './support/atTheDesk.ts'
import { button, go, run } from './support/steps.ts'

/**
 * Some records name a colleague by account and others by e-mail address, so a removal has to find
 * both.
 */
const SAM = { sub: DEMO.colleague, email: 'sam@example.com' }

// Sam is first put into each place that can name a colleague. The dialog must list these, and
// after the handover each record is checked for Dana. The second half removes the front desk's
// line, which other things still rely on.
test('a colleague who holds one of everything leaves, then a line with visits goes, and no client is lost', async () => {
  const { service, page } = await atTheDesk({ livedIn: true })
  const { world } = service
  const form = demoForm(world, 'contact-us')
  Object.assign(form, { recipientIds: [SAM.sub], notifyEmails: [SAM.email] })
  journeySettings(world, DEMO.practiceId).assignee_sub = SAM.sub
  const flow = flows(world).find(({ trigger_form_id }) => trigger_form_id === form.form_id)
  const notify = flow?.graph.nodes.find(({ type }) => type === 'action.email_notify')
  // Were the step not found, nothing would be set here, and the wait for the dialog's sentence
  // about the automation would run out.
  if (notify) notify.data.to = [SAM.email]
  const reply = flow?.graph.nodes.find(({ type }) => type === 'action.email_autoreply')
  if (reply) reply.data.reply_to = SAM.email
  const line = lineById(world, DEMO.frontDesk)
  const others = { name: 'Dr. Ines Moreau', number: '+15035550188' }
  const crisis = { mode: 'oncall_then_988', ring_secs: 25 }
  // Sam is listed by account with no number, Ines by number alone. Only the first entry may change
  // when Sam leaves.
  const oncall = [{ name: 'Sam Okafor', number: '', user_id: SAM.sub }, others]
  if (line) line.fields = { ...line.fields, crisis_config: { ...crisis, oncall } }

  const tomorrow = new Date(Date.now() + DAY_MS).toISOString()
  // Gives the front desk a text that is still to go out, which the dialog has to mention.
  await run(page, `messages.send('${DEMO.frontDesk}', '${CLIENTS.maya.phone}', 'See you at 3.', [], '${tomorrow}')`)

  await go(page, '/settings?tab=team')
  const row = page.getByRole('row', { name: /Sam Okafor/ })
  await row.getByRole('button').last().click()
  await page.getByRole('menuitem', { name: /^Remove/ }).click()
  const dialog = page.getByRole('dialog')
  // Sentences with a fixed content are matched as they stand; where a number depends on the visits
  // or texts on record, \d+ leaves it open.
  for (const named of [
    '“Contact us” goes only to Sam.',
    /^Only Sam can open what clients have sent with “Contact us”/,
    'Sam gets the new client inquiries that need a person.',
    `The automation “${flow?.name}” emails Sam about new submissions and asks clients to reply to Sam.`,
    'Callers in crisis on Front desk are put through to Sam first.',
    'Sam is the clinician of 2 clients: Jordan Ellis and Theo Alvarez.',
    /^Sam has \d+ upcoming visit/,
    /^\d+ scheduled texts? from Front desk will still go out\. Check that none promises a time with Sam/,
  ])
    await dialog.getByText(named).waitFor()
  await dialog.getByLabel('Who takes it over?').click()
  await page.getByTitle('Dana Reyes').click()
  await button(page, 'Remove Sam').click()
  await dialog.waitFor({ state: 'hidden' })

  // One recipient exactly: Dana has taken Sam's place and was not added beside him.
  expect(recipientsOf(world, form).map(({ recipient_key_id }) => recipient_key_id)).toEqual([DEMO.owner])
  expect(journeySettings(world, DEMO.practiceId).assignee_sub).toBe(DEMO.owner)
  expect(JSON.stringify(flows(world))).not.toContain(SAM.email)
  // Arrays must agree in length and order here, so Dana stands first, where Sam was, and Ines
  // follows unchanged.
  expect(line?.fields?.crisis_config).toMatchObject({ oncall: [{ user_id: DEMO.owner }, others] })
  const { name, email } = CLIENTS.theo
  playSubmission(world, form.form_id, { name, email, message: 'Hello' }, { contact: CLIENTS.theo })
  // A new submission shows that the automation still runs: the last two mails are the notice, now
  // to Dana, and then the reply to the client.
  expect(
    flowMail(world)
      .slice(-2)
      .map(({ to }) => to),
  ).toEqual(['dana@example.com', email])

  const other = lineById(world, DEMO.ownersLine)
  const url = `${service.origin}/f/willow/contact-us`
  // Makes the owner's line depend on what goes next: it forwards to the front desk's number when
  // closed, and its AI offers the link to the form.
  if (other)
    other.fields = {
      ...other.fields,
      forwarding_rule: { closed_mode: 'forward', hours: 'practice', closed_forward_to: line?.number },
      ai_assistant_config: { actions: [{ id: 'contact', type: 'link', name: 'Contact', url, enabled: true }] },
    }
  await go(page, '/forms/my-forms')
  await page
    .getByRole('row', { name: /Contact us/ })
    .getByRole('button')
    .last()
    .click()
  await page.getByRole('menuitem', { name: 'Unpublish' }).click()
  await dialog.getByText('The AI on Dana texts callers its link.').waitFor()
  // Only the warning is wanted, so the form stays published.
  await button(page, 'Cancel').click()

  await go(page, `/lines/${DEMO.frontDesk}`)
  await page.getByRole('main').getByRole('button', { name: /^More/ }).first().click()
  await page.getByRole('menuitem', { name: /^Remove line/ }).click()
  await dialog.getByText(/^Its calendar has \d+ upcoming visit/).waitFor()
  await dialog.getByText('Clients book on its calendar with the form “Request a visit”.').waitFor()
  await dialog.getByText('Dana forwards calls to it.').waitFor()
  // The removal asks for the line's name to be typed, unlike the removal of a colleague above.
  await page.getByLabel('Type Front desk to confirm').fill('Front desk')
  await button(page, 'Remove Front desk').click()
  await dialog.waitFor({ state: 'hidden' })
  await go(page, '/schedule')
  // The visit outlives its line: it is still in the schedule, and its details say that the line
  // was removed.
  await page.getByText('Noah Bergström').first().click()
  await page
    .getByText(/A line that was removed/)
    .first()
    .waitFor()
})
