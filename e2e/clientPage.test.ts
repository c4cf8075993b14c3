// The page that clients fill in, in a browser of a phone's size.
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'

import { chromium, type Browser, type Page } from 'playwright-core'
import sodium from 'sodium-native'
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest'

import { buildElement, elementCatalog } from '#shared/formspec/elementTypes.ts'
import type { FormElement } from '#shared/formspec/formSpec.ts'
import { insuranceCard } from '#standin/demo/demoPictures.ts'
import { DEMO } from '#standin/demo/demoPractice.ts'
import { inboxKeysOf } from '#standin/forms/formRecords.ts'
import { inboxEnvelopes } from '#standin/forms/submissions.ts'
import { keyRecords } from '#standin/keyRecords.ts'
import { pageBookings } from '#standin/schedule/records.ts'

import { atTheDesk } from './support/atTheDesk.ts'
import { accessibilityFaults } from './support/axe.ts'
import { drawSignature, publish } from './support/clientForms.ts'
import { filesWith } from './support/filesWith.ts'
import { button, go, serve, soon } from './support/steps.ts'

/**
 * Used as the browser's zone in openPage and as the zone of scheduling elements in openForm, so
 * the page and the practice agree on the current day.
 */
const ZONE = 'America/New_York'

let browser: Browser
beforeAll(async () => {
  browser = await chromium.launch({ executablePath: '/usr/bin/chromium', args: ['--no-sandbox'] })
})
// When the launch failed, browser is still unset. The optional call keeps the teardown from adding
// a second error to the one that matters.
afterAll(() => browser?.close())

/**
 * Key pair of the inbox in these tests. openForm publishes the public half and unseal uses the
 * private one. crypto_box_keypair writes into the buffers it is given, so they need their 32 bytes
 * beforehand.
 */
const [publicKey, privateKey] = [Buffer.alloc(32), Buffer.alloc(32)]
sodium.crypto_box_keypair(publicKey, privateKey)

/**
 * Opens one base64 sealed box. A sealed box is crypto_box_SEALBYTES (48) longer than its content,
 * so a box of 100 bytes gives 52. Content sealed to another key makes the call return false, and
 * the throw then fails the test.
 */
function unseal(sealed: string): Buffer {
  const box = Buffer.from(sealed, 'base64')
  const opened = Buffer.alloc(box.length - sodium.crypto_box_SEALBYTES)
  if (!sodium.crypto_box_seal_open(opened, box, publicKey, privateKey)) throw new Error('Not sealed to the inbox')
  return opened
}

/**
 * Call it only while a test runs, because it registers its own cleanup with that test.
 * browser.newPage gives each page a context of its own, so two pages in one test share no cookies
 * or storage and count as two visitors.
 */
async function openPage(url: string): Promise<Page> {
  const page = await browser.newPage({ viewport: { width: 360, height: 740 }, timezoneId: ZONE })
  const errors: Error[] = []
  // Attached before goto so that errors thrown during the first load count too. The cleanup
  // compares the list with an empty one, so a script error fails a test whose own checks all
  // passed.
  page.on('pageerror', (error) => errors.push(error))
  onTestFinished(async () => {
    await page.close()
    expect(errors).toEqual([])
  })
  await page.goto(url)
  return page
}

async function openForm(elements: FormElement[], look: 'hosted' | 'embedded' = 'hosted') {
  const service = await serve()
  const versions = [{ key_version: 1, public_key_b64: publicKey.toString('base64') }]
  // Both scopes get the same public key, so the one private key here opens what is sealed to
  // either.
  for (const [scope_type, scope_id] of [
    ['inbox', DEMO.owner],
    ['line', DEMO.frontDesk],
  ] as const) {
    keyRecords(service.world).keys.push({ scope_type, scope_id, versions, createdAt: '', rotationRequired: false })
  }
  // In another zone than the client's, the client's tomorrow could be the practice's today, which has no times.
  for (const element of elements) if (element.type === 'scheduling') element.scheduling_config.timezone = ZONE
  const page = await openPage(publish(service.world, elements)[look])
  // A function rather than a value: it reads and decrypts the inbox anew at each call, so call it
  // after the page has confirmed the submission.
  const received = () =>
    inboxEnvelopes(service.world).map(({ ciphertext_b64 }) => JSON.parse(unseal(ciphertext_b64).toString()).fields)
  return { service, page, received }
}

const heading = (page: Page, name: string) => page.getByRole('heading', { name }).waitFor()
/**
 * Matches radios whose name starts with a time such as "9:30 am", which keeps the radios of other
 * elements out. Waiting for it shows that the offered times have loaded.
 */
const firstTime = (page: Page) => page.getByRole('radio', { name: /^\d+:\d\d [ap]m/ }).first()

test.each(['hosted', 'embedded'] as const)(
  '%s, all 29 element types fit the screen and pass axe, also with errors',
  async (look) => {
    const { page } = await openForm(
      elementCatalog.map(({ type }) => ({ ...buildElement(type), required: true })),
      look,
    )
    // The count below doesn't wait, and axe should judge the form with its times in place.
    await firstTime(page).waitFor()
    expect(await page.locator('[data-element-id]').count()).toBe(29)
    expect(await page.getByText('Unsupported element').count()).toBe(0)
    expect(await accessibilityFaults(page)).toEqual([])

    await button(page, 'Submit').click()
    await page.getByText('This field is required.').first().waitFor()
    expect(await accessibilityFaults(page)).toEqual([])
    // The viewport is 360 wide. An element sticking out sideways would make scrollWidth larger,
    // and here the error messages are on the page as well.
    expect(await page.evaluate('document.documentElement.scrollWidth')).toBe(360)
  },
)

test('a signed form with a photo arrives sealed and once, without hidden answers, although a response was lost and the client changed an answer', async () => {
  // Shows an element once the named field has an answer. The test chains two of these: insured
  // reveals insurer, and insurer reveals office.
  const after = (field: string) => ({ visibility: { when: { field, op: 'exists' as const } } })
  const { service, page, received } = await openForm([
    buildElement('name', { id: 'name' }),
    buildElement('checkbox', { id: 'insured', label: 'Insured' }),
    buildElement('text', { id: 'insurer', label: 'Insurer', ...after('insured') }),
    buildElement('address', { id: 'office', ...after('insurer') }),
    buildElement('file', { id: 'card' }),
    buildElement('signature', { id: 'signature' }),
  ])
  // Nine in the evening in New York, and already tomorrow in UTC.
  await page.clock.setFixedTime('2026-03-05T02:00:00Z')
  // The form starts over under the fixed clock, before anything is typed that a reload would lose.
  await page.reload()
  await page.getByLabel('First').fill('Maya')
  await page.getByLabel('Last').fill('Quillfeather')
  await page.getByLabel('Insured').check()
  await page.getByLabel('Insurer').fill('Acme')
  await page.getByLabel('City').fill('Salem')
  // Hides insurer, and through it office, after both were filled in. Neither "Acme" nor "Salem"
  // may be sent.
  await page.getByLabel('Insured').uncheck()
  await page
    .locator('[type="file"]')
    .setInputFiles({ name: 'card.png', mimeType: 'image/png', buffer: Buffer.from('front of the card') })
  await drawSignature(page)

  // The browser itself repeats a request whose connection was dropped.
  service.router.fail('POST /client/:id/submissions', { kind: 'lost-answer' }, Infinity)
  await button(page, 'Submit').click()
  await heading(page, 'Submission failed')
  service.router.heal()
  await button(page, 'Try again').click()
  // An untouched canvas reads as zeros, so one non-zero byte proves that something is drawn. It is
  // polled because the form comes back after the failure screen and has to show the signature
  // again.
  const hasInk = "document.querySelector('canvas').getContext('2d').getImageData(0, 0, 600, 200).data.some(Boolean)"
  await expect.poll(() => page.evaluate(hasInk), soon).toBe(true)
  // Changed after the first attempt had already reached the service. The page therefore has to
  // report both that the answers were sent and that this change wasn't.
  await page.getByLabel('First').fill('May')
  await button(page, 'Submit').click()
  await page.getByText('Your answers were sent to Willow Counseling.').waitFor()
  await page.getByText(/your latest changes weren’t sent/).waitFor()

  // One entry means the repeated requests were stored once, and "Maya" instead of "May" means the
  // first attempt counts. "front of the card" has 17 bytes. 02:00 UTC on 5 March is 21:00 on 4
  // March in New York, hence the signed date.
  expect(received()).toEqual([
    {
      name: { first: 'Maya', last: 'Quillfeather', full_name: 'Maya Quillfeather' },
      insured: false,
      card: [expect.objectContaining({ __kivo_file: true, file_name: 'card.png', size_bytes: 17 })],
      signature: expect.objectContaining({
        signed_date: '2026-03-04',
        drawn_signature: expect.stringMatching(/^data:image\/png/),
      }),
    },
  ])
  expect(JSON.stringify(service.router.seen)).not.toMatch(/Quillfeather|card\.png/)

  const [{ blob_id, sealed_keys }] = received()[0].card
  const box = Buffer.from(await (await fetch(`${service.origin}/form-files/${blob_id}`)).arrayBuffer())
  // The sealed key opens to 32 bytes of secret key followed by the nonce, which is why the
  // arguments take the buffer's two parts in reverse. The photo was 17 bytes long, so the output
  // buffer is too.
  const [secret, photo] = [unseal(sealed_keys[0].sealed_key_b64), Buffer.alloc(17)]
  sodium.crypto_secretbox_open_easy(photo, box, secret.subarray(32), secret.subarray(0, 32))
  expect(photo.toString()).toBe('front of the card')
})

test('by keyboard alone a client books a time, signs and sends; nobody else is offered that time', async () => {
  const { service, page, received } = await openForm([
    buildElement('phone', { id: 'phone', required: true }),
    buildElement('scheduling', { id: 'visit', required: true }),
    buildElement('signature', { id: 'signature' }),
  ])
  // Presses the keys one after another. The sequences below follow the page's focus order, so
  // adding or moving a focusable control changes what they reach.
  const press = async (...keys: string[]) => {
    for (const key of keys) await page.keyboard.press(key)
  }
  await firstTime(page).waitFor()
  await press('Tab', 'Enter')
  await page.keyboard.type('5035550111')
  await press('Tab', 'Tab', 'ArrowRight', 'Space')
  await page.getByText(/^We hold .* for 10 minutes/).waitFor()
  // Read while the radio is checked. The other visitor's list is then searched for exactly this
  // name.
  const time = await page.getByRole('radio', { name: /m$/, checked: true }).innerText()

  const other = await openPage(page.url())
  // count() doesn't wait, so without this line a list that is still loading would pass as one
  // without the held time.
  await firstTime(other).waitFor()
  expect(await other.getByRole('radio', { name: time, exact: true }).count()).toBe(0)

  await press('Tab', 'ArrowRight', 'ArrowUp', 'Tab', 'Tab', 'Enter')
  await heading(page, 'You’re booked')
  expect(await accessibilityFaults(page)).toEqual([])
  const [{ phone, visit }] = received()
  expect(phone).toBe('(503) 555-0111')
  expect(pageBookings(service.world)).toMatchObject([{ slot_start: visit.slot_start }])

  // Starts listening before the keys are pressed, since the download could otherwise begin
  // unnoticed.
  const [download] = await Promise.all([page.waitForEvent('download'), press('Tab', 'Enter')])
  // Calendar files write UTC times without punctuation: 2026-03-05T14:00:00.000Z becomes
  // 20260305T140000Z. The line breaks around it prove that it is a whole line.
  expect(await readFile(await download.path(), 'utf8')).toContain(
    `\r\nDTSTART:${visit.slot_start.replace(/[-:]|\.000/g, '')}\r\n`,
  )
})

test('nothing active survives in a form’s markup or in a document’s address', async () => {
  const html = `<p onclick="alert(1)" style="position:fixed">A <a href="jav&#x61;script:alert(1)">trap</a>, a <a href="https://example.com">link</a></p>
    <script>alert(1)</script><img src=x onerror=alert(1)><svg onload=alert(1)></svg><form><input name=x></form><iframe srcdoc="x"></iframe>`
  const { page } = await openForm([
    buildElement('html_sanitized', { html }),
    buildElement('paragraph', { text: html }),
    buildElement('pdf_document', { url: 'javascript:alert(1)' }),
  ])
  const cleaned = await Promise.all(
    (await page.locator('.kivo-html').all()).map(async (block) => (await block.innerHTML()).trim()),
  )
  // The first link loses its tag but keeps its text, while the ordinary link stays, with a
  // normalized address and a new target and rel. Both elements that take this text must give the
  // same result.
  const expected = '<p>A trap, a <a href="https://example.com/" target="_blank" rel="noopener noreferrer">link</a></p>'
  expect(cleaned).toEqual([expected, expected])
  expect(await page.content()).not.toMatch(/(href|src)="javascript/)
})

test('what a client signs in the browser is read at the desk, and no file there holds a word of it', async () => {
  const { service, kivo, page: desk } = await atTheDesk()
  // This test uses the desk's own inbox keys instead of the pair above, so they must exist before
  // a client opens the form.
  await vi.waitUntil(() => inboxKeysOf(service.world, 'willow').length > 0, soon)
  await go(desk, '/forms/inbox')
  await desk.getByText('No submissions yet').waitFor()
  const elements = [
    buildElement('name'),
    buildElement('checkbox_group', { allow_other: true }),
    buildElement('file'),
    buildElement('signature'),
  ]
  const page = await openPage(publish(service.world, elements).hosted)
  await page.getByLabel('First').fill('Maya')
  await page.getByLabel('Last').fill('Quillfeather')
  await page.getByRole('textbox', { name: 'Other' }).fill('Sleeplessness')
  await page
    .locator('[type="file"]')
    .setInputFiles({ name: 'card.png', mimeType: 'image/png', buffer: insuranceCard() })
  await drawSignature(page)
  // No notice shows while Kivo has the focus.
  void desk.close({ runBeforeUnload: true })
  await vi.waitUntil(async () => !(await kivo.desk.isVisible('main')), soon)
  // Read before the submission, so the check below expects one more than whatever the badge
  // showed.
  const { badge } = await kivo.desk.recorded()
  await button(page, 'Submit').click()
  await expect
    .poll(() => kivo.desk.recorded(), soon)
    .toMatchObject({ badge: badge + 1, notices: [{ body: 'New form submission' }] })
  await kivo.desk.show('main')
  const again = await kivo.screen()
  await button(again, /^Maya Quillfeather/).click()
  await again.getByText('Sleeplessness').waitFor()
  // Lies beside the user data folder, not in it, because the last step searches that folder for
  // the client's words.
  const saved = join(kivo.userData(), '..', 'card.png')
  await kivo.desk.answer('savePath', saved)
  await button(again, 'Save card.png').click()
  await vi.waitFor(async () => expect(await readFile(saved)).toEqual(insuranceCard()), soon)
  for (const word of ['Quillfeather', 'Sleeplessness', 'card.png']) expect(filesWith(word, kivo.userData())).toEqual([])
})
