/*
 * Drives the contacts screens by mouse and keyboard while the service's world changes underneath,
 * as it would through colleagues, clients and calls. Most tests start from withMaya, which signs
 * in, stores one contact and opens it. They then write to the world directly, wait until the
 * screen shows the effect, and act on it. Those waits carry the tests: they prove that news
 * arrived before the next click. The last test runs the line-only build, where contacts are cards
 * of a line instead of records of the practice.
 */
import type { Page } from 'playwright-core'
import { expect, test, vi } from 'vitest'

import type { ContactPayload } from '#shared/clients/contacts.ts'
import { logCall } from '#standin/calls/history/callLogs.ts'
import { clientSettings } from '#standin/contacts/clientSettings.ts'
import { savePerson } from '#standin/contacts/people.ts'
import { replyYes } from '#standin/contacts/textingConsent.ts'
import { contactOf } from '#standin/demo/contactsDemo.ts'
import { CLIENTS, DEMO } from '#standin/demo/demoPractice.ts'
import { keyOf } from '#standin/keyRecords.ts'
import { textFromClient } from '#standin/messages.ts'
import { refusing } from '#standin/router.ts'

import { atTheDesk, readFeeds } from './support/atTheDesk.ts'
import { accessibilityFaults } from './support/axe.ts'
import { launchKivo } from './support/launch.ts'
import { confirm } from './support/settled.ts'
import { signIn } from './support/signIn.ts'
import { run, serve, soon } from './support/steps.ts'

const { maya, jordan } = CLIENTS
const CREATED = '2026-01-05T17:00:00Z'

/**
 * Changes only the hash, so the application moves to another screen without being loaded again and
 * keeps its state.
 */
const open = (page: Page, path: string) => page.evaluate(`location.hash = ${JSON.stringify(path)}`)
/**
 * exact applies to names given as strings. A regular expression matches as written, so anchor it
 * where a longer name could match as well.
 */
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true })

/** The contacts page, open on Maya. */
async function withMaya(more?: Partial<ContactPayload>) {
  const { service, page } = await atTheDesk()
  const { world } = service
  // The contact is stored for the practice only once the world holds a key for that practice.
  await vi.waitUntil(() => keyOf(world, { scope_type: 'practice', scope_id: DEMO.practiceId }), soon)
  // Handed back so that a test can pass it to savePerson again and replace this record instead of
  // adding a second one.
  const stored = savePerson(world, DEMO.practiceId, contactOf(maya, CREATED, more))
  await page.setViewportSize({ width: 1440, height: 900 })
  await open(page, '/contacts')
  await button(page, /^Maya Chen, /).click()
  return { service, world, page, stored }
}

test('an edit keeps what is being typed, whatever a colleague does to the contact meanwhile', async () => {
  const { world, page, stored } = await withMaya({ notes: 'Old note', tags: ['One', 'Two', 'Three'] })
  await button(page, 'More actions').click()
  await page.getByRole('menuitem', { name: 'Edit details' }).click()
  await page.getByLabel('Last name').fill('Chen-Park')
  // The colleague's version has the old last name and a new note. The edit under way must keep its
  // typed name and still take over the note.
  const colleagues = contactOf(maya, CREATED, { notes: 'Call after 3', tags: ['One', 'Two', 'Three'] })
  savePerson(world, DEMO.practiceId, colleagues, stored)
  // Proves that the colleague's change has reached this page while the form is open. Without it,
  // the next check could pass before anything had happened.
  await page.getByText('Call after 3').waitFor()
  expect(await page.getByLabel('Last name').inputValue()).toBe('Chen-Park')
  await page.getByLabel('Last name').press('Enter')
  await page.getByRole('heading', { name: 'Maya Chen-Park' }).waitFor()

  // Both removals are under way at once.
  await page.evaluate(
    `['One', 'Two'].forEach((tag) => document.querySelector('[aria-label="Remove tag ' + tag + '"]').click())`,
  )
  await button(page, 'Add a tag').click()
  await page.keyboard.type('Evenings\n')
  // With both removals and the new tag in place, neither removal has written back the tag that the
  // other took away. The colleague's note has survived as well.
  const saved = { last_name: 'Chen-Park', notes: 'Call after 3', tags: ['Three', 'Evenings'] }
  await vi.waitFor(
    async () => expect(await run(page, 'people.list()')).toContainEqual(expect.objectContaining(saved)),
    soon,
  )

  // A link to an unknown number offers a new contact, and a number from abroad never becomes another.
  await open(page, `/contacts/${encodeURIComponent(jordan.phone)}`)
  await page.getByLabel('First name').fill('Jordan')
  expect(await page.getByLabel('Mobile phone').inputValue()).toBe('(503) 555-0157')
  // Has twelve digits. Keeping just the last ten would give 2079460958, which looks like a
  // domestic number, so the form has to refuse it and keep the button disabled.
  await page.getByLabel('Mobile phone').fill('+44 20 7946 0958')
  await page.getByText('Enter a 10-digit number.').waitFor()
  expect(await button(page, 'Save contact').isDisabled()).toBe(true)
  await page.getByLabel('Mobile phone').fill(jordan.phone)
  await button(page, 'Save contact').click()
  await page.getByRole('heading', { name: 'Jordan' }).waitFor()

  // A colleague deletes the contact whose note is being written.
  await button(page, 'Add a note everyone on the team can see.').click()
  await page.keyboard.type('Comes with a friend')
  // Runs inside the page, which still has the note open. The contact is looked up by first name
  // because the test never learned its id.
  await page.evaluate(`kivo.people.list().then((people) =>
    kivo.people.remove(people.find(({ first_name }) => first_name === 'Jordan').person_id))`)
  await page.getByText('A colleague just deleted this contact').waitFor()
  // The text stays in the field after the contact is gone, so the writer can still copy it. Cancel
  // then leaves no contact selected.
  expect(await page.getByLabel('Note for the team').inputValue()).toBe('Comes with a friend')
  await button(page, 'Cancel').click()
  await page.getByText('Pick a contact').waitFor()

  // The next person doesn't land on this page.
  await button(page, /Dana Reyes/).click()
  await button(page, 'Sign out').click()
  await vi.waitFor(() => expect(page.url()).not.toContain('contacts'), soon)
})

test('"No texts" reaches the service for a merged number after an outage, and consent is asked for and recorded', async () => {
  const { service, world, page } = await withMaya()
  await button(page, 'Ask for texting consent').click()
  await page.getByText('Asked. When they reply YES').waitFor()
  // The client's answer comes in through the world, and the page has to notice it without being
  // reloaded.
  replyYes(world, maya.phone)
  await button(page, 'See the reply').waitFor()

  await page.getByRole('combobox', { name: 'How this client wants to hear from us' }).click()
  await page.getByTitle('No texts').click()
  await page.getByText('This client asked for no texts.').first().waitFor()

  // A second Maya under Jordan's number, for which no preference is stored. After the merge, the
  // choice of no texts has to be passed on to this number too.
  savePerson(world, DEMO.practiceId, contactOf({ ...maya, phone: jordan.phone }, CREATED))
  // A client with a new number is easily added twice, and has visits although this contact has none.
  await page.getByText('Another Maya Chen in Contacts may have one.').waitFor()
  // Refuses the write of the preference but not the merge. The contacts become one while the
  // service still knows nothing about the new number, so its settings are empty below.
  service.router.fail('PUT /contacts/channel-prefs', refusing(503, 'UNAVAILABLE'))
  await button(page, 'Merge').click()
  await button(page, 'Merge').click()
  await button(page, 'Send again').waitFor()
  expect(clientSettings(world, DEMO.practiceId, jordan.phone)).toEqual({})

  // The reminder outlasts a visit to another page.
  await open(page, '/help')
  // Makes sure that the contacts page has really gone before it is opened again. Otherwise the
  // reminder might simply never have left the screen.
  await page.getByRole('heading', { name: 'Contacts' }).waitFor({ state: 'detached' })
  await open(page, `/contacts/${encodeURIComponent(jordan.phone)}`)
  await button(page, 'Send again').click()
  // The button disappears when the write has succeeded, so the settings can be read once below,
  // without polling.
  await button(page, 'Send again').waitFor({ state: 'detached' })
  expect(clientSettings(world, DEMO.practiceId, jordan.phone)).toEqual({ no_texts: true })

  await button(page, 'Record consent').click()
  await page.getByLabel('I read this to the client and they agreed.').check()
  await confirm(page, 'Record consent')
  await page.getByText('Dana Reyes read script verbal_script_v1').waitFor()
})

test('a crisis call stands first in the story until it is handled, and shows in the activity log', async () => {
  const { world, page } = await withMaya()
  const details = { crisis: { status: 'lifeline' } }
  logCall(world, DEMO.frontDesk, { phone: maya.phone, outcome: 'crisis_escalated', duration_s: 200, details })
  // Newer than the crisis call. Waiting for the text first shows that the crisis heading holds its
  // place although something came after it.
  textFromClient(world, DEMO.frontDesk, { from: maya.phone, body: 'Please call me' })
  await page.getByText('“Please call me”').waitFor()
  await page.getByRole('heading', { name: 'Maya may be in crisis' }).waitFor()
  expect(await accessibilityFaults(page)).toEqual([])

  // Her brother shares the phone, so it may have been him.
  savePerson(world, DEMO.practiceId, contactOf({ name: 'Adam Chen', phone: maya.phone }, CREATED))
  await page.getByRole('heading', { name: 'Maya or Adam may be in crisis' }).waitFor()
  await open(page, '/')
  await button(page, 'Maya Chen or Adam Chen').click()
  // Two contacts share the number, so the home page's button leads to a list where both are marked
  // and either can be opened.
  await button(page, /^Adam Chen, possible crisis/).waitFor()
  await button(page, /^Maya Chen, possible crisis/).click()

  await button(page, 'Mark handled').click()
  await page.getByRole('menuitem', { name: 'Called back' }).click()
  const handled = page.getByRole('region', { name: 'Crisis handled' })
  await handled.getByText('Handled by Dana Reyes · called back').waitFor()
  // Undo makes the crisis open again, which shows in the return of the button for calling back.
  await handled.getByRole('button', { name: 'Undo' }).click()
  await button(page, 'Call Maya or Adam back').waitFor()

  await open(page, '/activity')
  await page.getByText('Crisis call: Transferred to 988 — Maya Chen').waitFor()
})

test('in the line-only build the drawer and the page change the same card', async () => {
  const service = await serve()
  const page = await signIn(await launchKivo({ service, build: 'line-only' }))
  // The text below is written for this line, so the line's key has to be there first.
  await vi.waitUntil(() => keyOf(service.world, { scope_type: 'line', scope_id: DEMO.frontDesk }), soon)
  textFromClient(service.world, DEMO.frontDesk, { from: maya.phone, body: 'Running late' })
  await readFeeds(page)
  await open(page, '/contacts')
  await page.getByText('No contacts yet').waitFor()

  // Opens the drawer by an event, with the number as ten bare digits. The card saved from it must
  // still end up under maya.phone, as the check further down shows.
  await page.evaluate(`dispatchEvent(new CustomEvent('kivo-navigate', { detail: '/contact/5035550142' }))`)
  const drawer = page.getByRole('dialog')
  await drawer.getByText('Running late').waitFor()
  await button(page, 'Save Contact').click()
  // Goes to whatever has the focus after the click, so the name field must take it by itself. The
  // line break presses Enter.
  await page.keyboard.type('Maya Chen\n')
  await drawer.getByRole('heading', { name: 'Maya Chen' }).waitFor()
  await drawer.getByRole('button', { name: 'Close' }).click()

  await button(page, /^Maya Chen/).click()
  await button(page, 'Edit contact').click()
  await page.getByLabel('Type').fill('VIP')
  await page.getByTitle('VIP').click()
  await button(page, 'Save Changes').click()
  await page.getByText('Contact updated').waitFor()
  // An array with one item matches only a list of one. The drawer and the page have therefore
  // changed a single card, whose type is stored in lower case.
  expect(await run(page, 'contacts.listAll()')).toMatchObject([{ phone_norm: maya.phone, label: 'vip' }])

  await button(page, 'Remove contact').click()
  await confirm(page, 'Remove')
  await page.getByText('No contacts yet').waitFor()
})
