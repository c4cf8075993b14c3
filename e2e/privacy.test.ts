// A day in the lived-in practice. What the screens show, write and announce must not be readable on the computer.
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import type { Page } from 'playwright-core'
import { expect, onTestFinished, test, vi } from 'vitest'

import { CLIENTS, DEMO } from '#standin/demo/demoPractice.ts'
import { OFFICES } from '#standin/demo/faxDemo.ts'
import { currentVersion, keyOf } from '#standin/keyRecords.ts'
import { textFromClient } from '#standin/messages.ts'

import { readFeeds } from './support/atTheDesk.ts'
import { filesWith, tracesOf } from './support/filesWith.ts'
import { launchKivo } from './support/launch.ts'
import { PASSWORD } from './support/portal.ts'
import { signIn, type Kivo } from './support/signIn.ts'
import { button, go, run, serve, soon, type Service } from './support/steps.ts'

/**
 * Playwright matches a plain string anywhere in an accessible name and ignores case. A regular
 * expression is the way to pin the start, so /^Maya Chen/ skips a button that only mentions her
 * further on.
 */
type Name = string | RegExp

/** A page, what is pressed there one after the other, and private words that then show. */
const SHOWN: [path: string, press: Name[], words: string][] = [
  ['/contacts', [/^Maya Chen/], 'Fine to leave a voicemail'],
  ['/contacts', [/^Theo Alvarez/], 'Marisol Alvarez'],
  ['/calls', [/^Maya Chen/], 'Maya Chen'],
  ['/calls', [/^\(541\) 555-0139/], 'Asks whether you take new clients'],
  ['/messages', [/^Theo Alvarez, Dana/], 'I tried it on the bus'],
  ['/messages', [/^Theo Alvarez, Front desk/], 'a note from Willow'],
  ['/messages', [/^Priya Natarajan/, /^Open photo/], 'photo of your new insurance card'],
  ['/messages', [/^Secure chat .* Joined/], 'It starts on the 1st'],
  ['/messages', [/^Lena Okoro/], 'do you see couples?'],
  ['/schedule', [/^Noah Bergström/], 'Noah Bergström'],
  ['/payments', [/^Jordan Ellis/], 'Jordan Ellis'],
  ['/forms/inbox', [/^Priya Natarajan/], 'slept well since'],
  ['/forms/sent', [], 'Theo Alvarez'],
  ['/forms/newsletters/lists', [/^Evening groups/], 'omar.haddad@example.com'],
  ['/faxes', [new RegExp(`^${OFFICES.insurer.name}`)], 'Owen Castellano'],
  ['/team-chat', [/^Sam Okafor/], 'Jordan asked for a later time'],
  ['/lines', [/^Billing/], 'T-58A41C'],
]

/**
 * Kept out of PRIVATE because six digits in a row can also turn up inside a longer number.
 * filesWithPin looks for it instead and wants no digit on either side.
 */
const PIN = '739164'

/** Likewise, but the words are typed into a field and left there. */
const TYPED: [path: string, press: Name[], field: Name, words: string][] = [
  ['/messages', [/^Maya Chen/], 'Text Maya Chen', 'Quillfeather'],
  ['/messages', [/^Secure chat .* Joined/], 'Secure message', 'Marzipan'],
  ['/team-chat', [/^Sam Okafor/], /^Message /, 'Thistledown'],
  ['/contacts', ['New contact'], 'Last name', 'Wobblethorpe'],
  ['/lines/willow-dana/move', ['Set a PIN'], 'Transfer PIN', PIN],
]

/** What happens while the window is closed, as the card and the button on the stand-in's page, and the notice of it. */
const ANNOUNCED: [card: string, action: string, values: Record<string, string>, notice: string][] = [
  ['Texts', 'A client texts', { from: CLIENTS.maya.phone, body: 'Lavender at noon' }, 'New message'],
  ['Calls nobody answered', 'Leave a voicemail', { from: CLIENTS.maya.phone }, 'New voicemail or missed call'],
  ['Forms', 'Send a signed intake', { from: CLIENTS.jordan.phone }, 'New form submission'],
  ['Fax', 'Fax the practice', { number: OFFICES.doctor.fax_number, pages: '1' }, 'New fax'],
  ['Team chat', 'Sam writes to Dana', { body: 'Maya brings Lavender' }, 'New message in Team chat'],
]

/**
 * Gathered from the tables above, so a new row in SHOWN or TYPED is searched for without further
 * work. "Lavender" covers both the text and the team message in ANNOUNCED. The phone number is
 * listed only as it is written on screen, (503) 555-0142, because its bare digits stay in the
 * database until the sign-out and belong to READABLE.
 */
const PRIVATE = [
  ...SHOWN.map(([, , words]) => words),
  ...TYPED.map(([, , , words]) => words).filter((words) => words !== PIN),
  ...Object.values(CLIENTS).flatMap(({ name, email }) => [name, email]),
  'Lavender',
  'Umbrella',
  '(503) 555-0142',
  'insurance-card',
  // A fax or an export, photos, and the voicemail by their first bytes.
  '%PDF-1',
  'JFIF\0',
  'PNG\r\n\u001A',
  'V *`D',
]

/** What the database keeps readable until the sign-out, to find, count and sort by it. */
const READABLE = {
  'a phone number of a call, a text or a contact': '5035550142',
  'when a caller wants to be called back': 'after 4 pm',
  'the title of a form that was filled in': 'New client intake',
  'a tag that an automation gave a submission': 'Evenings',
  'the practice’s quick replies': 'Parking is behind the building',
  'the colleague who answered a call': 'Sam Okafor',
  'the name of a team channel': 'Supervision',
  'who is signed in': 'dana@example.com',
}

/**
 * Presses each name in turn inside the main area, so an entry of the same name in the navigation
 * is left alone. A name may belong to a button or a table row, and the first match is taken. The
 * locator is looked up again for every press, so a later name such as /^Open photo/ may appear
 * only after the press before it.
 */
async function open(page: Page, path: string, press: Name[]) {
  // Several paths lead to the same page, which starts anew after another one.
  await go(page, '/settings?tab=shortcuts')
  await go(page, path)
  const main = page.getByRole('main')
  for (const name of press) await main.getByRole('button', { name }).or(main.getByRole('row', { name })).first().click()
}

async function closeWindow({ desk }: Kivo, page: Page) {
  // With runBeforeUnload, close() does not wait until the page is gone, so the end is read from
  // the desk's own window state. The old page is of no use afterwards: callers show the window
  // again and take a new page from kivo.screen().
  void page.close({ runBeforeUnload: true })
  await vi.waitUntil(async () => !(await desk.isVisible('main')), soon)
}

/**
 * Posts what the button on the service's page would post: the card and the action in the query,
 * the values in the body. The front desk's line is the default, and a `line` among the values
 * would replace it. fetch does not reject on an error status, so an action that was refused shows
 * only when a later wait runs out.
 */
const play = ({ origin }: Service, demo: string, action: string, values: Record<string, string>) =>
  fetch(`${origin}/?${new URLSearchParams({ demo, action }).toString()}`, {
    method: 'POST',
    body: new URLSearchParams({ line: DEMO.frontDesk, ...values }),
    redirect: 'manual',
  })

/** A long number, such as a time, may contain the PIN by chance. */
const filesWithPin = (folder: string) =>
  filesWith(PIN, folder).filter((name) =>
    new RegExp(`(?<!\\d)${PIN}(?!\\d)`).test(readFileSync(join(folder, name), 'latin1').replaceAll('\0', '')),
  )

// The order matters. Everything is first shown, typed, announced and exported, so that there is
// something to find; then the disk is searched, once while signed in and once after the sign-out.
// A step that fails to bring its words to the screen stops the test early, instead of letting the
// search succeed for want of content.
test('what clients say and the practice writes is readable in no file and no notice, and a sign-out leaves nothing', async () => {
  const service = await serve({ livedIn: true })
  const kivo = await launchKivo({ service })
  const page = await signIn(kivo)
  await page.setViewportSize({ width: 1440, height: 900 })
  // The pages below need the practice's past, so nothing is opened until the service has it.
  await vi.waitUntil(service.hasPast, soon)
  // What was read before the records existed is read anew.
  await run(page, 'session.lockNow()')
  await page.getByPlaceholder('Enter your password').fill(PASSWORD)
  await page.keyboard.press('Enter')
  await page.getByRole('navigation').first().waitFor()
  await readFeeds(page)

  for (const [path, press, words] of SHOWN) {
    await open(page, path, press)
    // Proves that the words reached this computer. Without it, finding them in no file would mean
    // nothing.
    await page.getByText(words).first().waitFor()
    await page.keyboard.press('Escape')
  }
  for (const [path, press, name, words] of TYPED) {
    await open(page, path, press)
    await page.getByRole('textbox', { name }).click()
    // The keys go to whatever has the focus, hence the click before. Nothing is sent, so it is the
    // unsent drafts that are put to the test.
    await page.keyboard.type(words)
  }
  // Works without opening a page again because the PIN is the last row of TYPED, which leaves its
  // form on screen. A row added after it would break this step.
  await button(page, 'Save PIN').click()
  await page.getByText('PIN saved.').waitFor()
  await open(page, '/settings?tab=email-templates', [])
  await button(page, 'Directions and parking').click()
  await page.getByRole('group', { name: /^Text, 4 of 4/ }).click()
  await page.keyboard.type(' Umbrella')
  const draft = () => run(page, "emailDrafts.load('directions')").then((stored) => JSON.stringify(stored))
  // Waits until the draft is really stored. A search before that could miss "Umbrella" simply
  // because it had not been written yet.
  await expect.poll(draft, soon).toContain('Umbrella')

  await closeWindow(kivo, page)
  for (const [card, action, values] of ANNOUNCED) await play(service, card, action, values)
  const notices = async () => (await kivo.desk.recorded()).notices.flatMap(({ title, body }) => [title, body])
  // Other notices may be among them, in any order, but all five kinds must have come before the
  // next line looks for names. On an empty list that check would prove nothing.
  await expect.poll(notices, soon).toEqual(expect.arrayContaining(ANNOUNCED.map((row) => row[3])))
  expect((await notices()).filter((text) => /Maya|Jordan|Lavender|555/.test(text))).toEqual([])
  await kivo.desk.show('main')
  const again = await kivo.screen()

  const saved = mkdtempSync(join(tmpdir(), 'kivo-saved-'))
  // The PDF and the CSV are meant to be readable, so they go to a folder of their own, which is
  // deleted when the test ends.
  onTestFinished(() => rmSync(saved, { recursive: true }))
  // The answer is laid ready before the button is pressed, since the question for a path comes
  // with the press.
  await kivo.desk.answer('savePath', join(saved, 'intake.pdf'))
  await open(again, '/forms/inbox', [/^Priya Natarajan/, 'Download PDF'])
  await again.getByText('PDF saved.').waitFor()
  await kivo.desk.answer('savePath', join(saved, 'subscribers.csv'))
  await open(again, '/forms/newsletters/lists', [/^Evening groups/, 'Export CSV'])
  await again.getByText(/^Exported\./).waitFor()

  // With the browser's profile, the temporary files and the keychain.
  const computer = join(kivo.userData(), '..')
  // tracesOf gives the words it found, each with its files, so an empty object means that none was
  // found.
  expect(tracesOf(PRIVATE, computer)).toEqual({})
  expect(filesWithPin(computer)).toEqual([])
  const readable = tracesOf(Object.values(READABLE), computer)
  // The counterpart of the empty result above: the same search does find what is stored readably.
  // The lists must be equal, so a value that is no longer readable fails here too and has to leave
  // READABLE.
  expect(Object.keys(readable).sort()).toEqual(Object.values(READABLE).sort())
  // The readable values may sit in the database or its write-ahead log and nowhere else, such as a
  // log or a cache.
  for (const name of Object.values(readable).flat()) expect(name).toMatch(/\/kivo-line\.db(-wal)?$/)

  // Another program can only show a file that it can read, so there is a copy for a minute or two.
  const notes = { mime: 'text/plain', size: 10, data_b64: btoa('Bellflower'), filename: 'notes.txt' }
  // Notices name clients only for whoever wants that.
  await run(again, 'computerPrefs.update({ notifications: { show_names: true } })')
  await closeWindow(kivo, again)
  textFromClient(service.world, DEMO.frontDesk, { from: CLIENTS.noah.phone, body: 'My notes', media: [notes] })
  await expect.poll(notices, soon).toContain(CLIENTS.noah.name)
  await kivo.desk.show('main')
  const last = await kivo.screen()
  await open(last, '/messages', [/^Noah Bergström/, /^notes\.txt/])
  // Exactly one file may hold the text. "Bellflower" is not in PRIVATE, because until the sign-out
  // this copy has to exist.
  await expect.poll(() => filesWith('Bellflower', computer), soon).toEqual([expect.stringMatching('kivo-attachments')])
  const visit = { uid: 'visit', start: '2030-01-07T18:00:00Z', end: '2030-01-07T19:00:00Z', summary: 'Snapdragon' }
  await run(last, `schedule.openIcs(${JSON.stringify(visit)})`)
  expect(filesWith('Snapdragon', computer)).toEqual([expect.stringMatching('kivo-appointments')])

  await run(last, 'auth.logout()')
  // The record also keeps notices that were closed, so only those still open count.
  expect((await kivo.desk.recorded()).notices.filter((notice) => notice.open)).toEqual([])
  // Now the values of READABLE and both copies must be gone as well. Nothing is polled: the
  // cleaning has to be finished when logout() returns.
  expect(tracesOf([...PRIVATE, ...Object.values(READABLE), 'Bellflower', 'Snapdragon'], computer)).toEqual({})
  expect(filesWithPin(computer)).toEqual([])
})

// This service has no lived-in past, so the test makes its own text, voicemail, team message and
// contact before it searches.
test('the line-only build keeps texts, voicemails, contacts and the team’s messages as private', async () => {
  const service = await serve()
  const kivo = await launchKivo({ service, build: 'line-only' })
  const page = await signIn(kivo)
  const hasKey = () => currentVersion(keyOf(service.world, { scope_type: 'line', scope_id: DEMO.frontDesk }))
  // Nothing is played before the front desk's line has a current key.
  await vi.waitFor(() => expect(hasKey()).toBeDefined(), soon)

  const { name, phone, email } = CLIENTS.maya
  await play(service, 'Texts', 'A client texts', { from: phone, body: 'Lavender at noon' })
  await play(service, 'Calls nobody answered', 'Leave a voicemail', { from: phone })
  await run(page, `teamMessages.send('${DEMO.frontDesk}', 'Thistledown')`)
  await run(page, `contacts.create(${JSON.stringify({ phoneNorm: phone, displayName: name, email })})`)
  await readFeeds(page)
  await go(page, '/messages')
  await page.getByRole('button', { name: /^Maya Chen, Front desk/ }).click()
  await page.getByText('Lavender at noon').last().waitFor()
  await page.getByRole('textbox', { name: 'Text Maya Chen' }).fill('Quillfeather')
  // Makes sure that the voicemail has arrived, so that the search below covers it.
  expect(JSON.stringify(await run(page, 'voicemails.listAll()'))).toContain(phone)

  const computer = join(kivo.userData(), '..')
  expect(tracesOf(PRIVATE, computer)).toEqual({})
  // Shows that the search reaches the stored data, before the same digits must be gone after the
  // sign-out.
  expect(filesWith('5035550142', computer)).not.toEqual([])
  await run(page, 'auth.logout()')
  expect(tracesOf([...PRIVATE, '5035550142'], computer)).toEqual({})
})
