import { execFileSync } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { PDFDocument } from '@cantoo/pdf-lib'
import type { Page } from 'playwright-core'
import { expect, onTestFinished, test, vi } from 'vitest'

import { MAX_FAX_BYTES } from '#shared/practice/fax.ts'
import { recordOf, textOf } from '#shared/values/read.ts'
import { savePerson } from '#standin/contacts/people.ts'
import { contactOf } from '#standin/demo/contactsDemo.ts'
import { CLIENTS, DEMO } from '#standin/demo/demoPractice.ts'
import { OFFICES } from '#standin/demo/faxDemo.ts'
import { addFax } from '#standin/fax/carrier.ts'
import { pdfOf } from '#standin/fax/faxPdfs.ts'
import { addFaxNumber, addOffice, faxOf, keyVersionOf } from '#standin/fax/faxRecords.ts'
import { refuse } from '#standin/router.ts'

import { atTheDesk } from './support/atTheDesk.ts'
import { accessibilityFaults } from './support/axe.ts'
import { launchKivo } from './support/launch.ts'
import { PASSWORD } from './support/portal.ts'
import { settled } from './support/settled.ts'
import { signIn } from './support/signIn.ts'
import { button, run, soon, type Service } from './support/steps.ts'

const { practiceId } = DEMO
const { doctor } = OFFICES

/**
 * Goes to a route by its hash, without a reload. JSON.stringify turns the path into a quoted
 * literal for the evaluated source. This returns before the new page is drawn, so callers wait for
 * something on it.
 */
const open = (page: Page, path: string) => page.evaluate(`location.hash = ${JSON.stringify(path)}`)

/**
 * Gives the page's first file input a real file on disk. The folder is removed only when the test
 * finishes, because the app may read the file after this returns.
 */
async function choose(page: Page, name: string, bytes: Buffer) {
  const folder = mkdtempSync(join(tmpdir(), 'kivo-fax-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  writeFileSync(join(folder, name), bytes)
  const session = await page.context().newCDPSession(page)
  // The query below doesn't wait, and would find null before the dialog has drawn its input. Being
  // attached is enough, since the input need not be visible.
  await page.locator('input[type=file]').waitFor({ state: 'attached' })
  // Playwright would pass the bytes through the page, which takes half a minute for 10 MB.
  const { result } = await session.send('Runtime.evaluate', {
    expression: `document.querySelector('input[type=file]')`,
  })
  // The evaluation returned a handle to the element and not its value, and this handle tells the
  // protocol which input gets the file.
  await session.send('DOM.setFileInputFiles', { objectId: result.objectId ?? '', files: [join(folder, name)] })
}

/**
 * The bodies in the order they arrived. A request whose answer was lost is listed too, so a second
 * attempt would show up as a second entry.
 */
const sends = ({ router }: Service) =>
  router.seen.filter(({ method, path }) => method === 'POST' && path === '/faxes').map(({ body }) => recordOf(body))
const pdfIn = (body: Record<string, unknown> | undefined) => Buffer.from(textOf(body?.pdf_b64), 'base64')

/** The text of each page, as a reader that isn't ours finds it. */
const textsOf = (input: Buffer) =>
  execFileSync('pdftotext', ['-', '-'], { input, encoding: 'utf8' })
    .split('\f')
    .slice(0, -1)
    .map((text) => text.trim())

/** The share of dark values on a page of the open fax. */
async function inkOn(page: Page, pageNumber: number) {
  await button(page, `Page ${pageNumber}`).click()
  // Until the canvas is no longer busy, its pixels say nothing about the page that was asked for.
  await page.locator(`canvas[aria-label^="Page ${pageNumber} of"][aria-busy="false"]`).waitFor()
  // The pixels are read from a copy, because getContext('2d') gives null on a canvas that already
  // has another kind of context.
  return page.evaluate<number>(`(() => {
    const canvas = document.querySelector('canvas[role=img]')
    const copy = new OffscreenCanvas(canvas.width, canvas.height).getContext('2d')
    copy.drawImage(canvas, 0, 0)
    const { data } = copy.getImageData(0, 0, canvas.width, canvas.height)
    return data.filter((value) => value < 128).length / data.length
  })()`)
}

/** Adds a page filled with black, of which a soft mask lets a quarter through. */
async function withMaskedPage(bytes: Buffer) {
  const pdf = await PDFDocument.load(bytes)
  const { context } = pdf
  const form = { Subtype: 'Form', BBox: [0, 0, 100, 100], Group: { S: 'Transparency', CS: 'DeviceGray' } }
  // The mask is painted black over 100 × 100 and then white over 50 × 50. In a luminosity mask
  // black hides and white shows, so 2,500 of 10,000 units let the fill through.
  const G = context.register(context.stream('0 g 0 0 100 100 re f 1 g 0 0 50 50 re f', form))
  const { node } = pdf.addPage([100, 100])
  const mask = node.newExtGState('Mask', context.obj({ SMask: { S: 'Luminosity', G } }))
  // The mask must be set before the fill it applies to. If it were ignored, the whole page would
  // be black and about 0.75 of its values dark, far from the 0.1875 that the test expects.
  node.addContentStream(context.register(context.stream(`${mask.asString()} gs 0 g 0 0 100 100 re f`)))
  return Buffer.from(await pdf.save())
}

async function withFax() {
  const desk = await atTheDesk()
  const { world } = desk.service
  // Nothing is added until the service holds a key version for the practice, which only comes some
  // time after the desk is ready.
  await vi.waitUntil(() => keyVersionOf(world, practiceId), soon)
  addFaxNumber(world, practiceId, '+15035550109', 'Main fax')
  addOffice(world, practiceId, doctor)
  const maya = savePerson(world, practiceId, contactOf(CLIENTS.maya, '2026-01-05T17:00:00Z')).person_id
  await desk.page.setViewportSize({ width: 1440, height: 900 })
  // The list is taken before anything is sent, and the sending test later finds its fax in it. It
  // therefore has to stay the record's own list, not a copy.
  return { ...desk, world, maya, faxes: faxOf(world, practiceId).faxes }
}

test('a received scan is drawn, labelled, attached, printed and saved, and a second computer follows', async () => {
  const { service, kivo, page, world, maya } = await withFax()
  const other = await signIn(await launchKivo({ service }))
  // The first entry is undefined while no request is pending, which keeps the wait going until the
  // second computer has asked to be let in.
  const request = await vi.waitUntil(
    async () => (await run<{ request_id: string }[]>(page, 'deviceLinks.listPending()'))[0],
    soon,
  )
  await run(page, `deviceLinks.approve('${request.request_id}', ['willow-front', 'willow-dana'])`)
  // One scanned page and the masked one make the two pages given as page_count below.
  const pdf = await withMaskedPage(await pdfOf(['scan']))
  const fax = addFax(world, practiceId, { number: doctor.fax_number, pdf, page_count: 2 })
  await other.getByRole('navigation').first().waitFor()
  await Promise.all([page, other].map((one) => open(one, '/faxes')))
  await button(other, `${doctor.name}, New · 2 pages`).waitFor()
  await button(page, `${doctor.name}, New · 2 pages`).click()

  const inked = await inkOn(page, 1)
  // The lower bound rules out a blank page, the upper one a page that is drawn mostly black or
  // inverted.
  expect(inked).toBeGreaterThan(0.002)
  expect(inked).toBeLessThan(0.1)
  // Three of a pixel's four values are colours.
  expect(await inkOn(page, 2)).toBeCloseTo(0.25 * 0.75, 1)
  expect(await accessibilityFaults(page)).toEqual([])

  await button(page, 'Other…').click()
  await page.keyboard.type('Court order\n')
  // The label was typed on the first computer, so finding it here shows that it reached the second
  // one.
  await button(other, `${doctor.name}, New · Court order · 2 pages`).waitFor()
  await button(page, 'Attach to client').click()
  await button(page, /^Maya Chen/).click()
  await page.getByText('Attached to Maya Chen').waitFor()
  await button(page, 'Print').click()
  // Each page is printed as an image of its own, so two pages make two img tags.
  await vi.waitFor(async () => expect((await kivo.desk.recorded()).printed[0]?.match(/<img/g)).toHaveLength(2), soon)
  const path = join(kivo.userData(), 'saved.pdf')
  // The answer to the save dialog has to be in place before Download asks for it.
  await kivo.desk.answer('savePath', path)
  await button(page, 'Download').click()
  await page.getByText('Fax downloaded').waitFor()
  expect(readFileSync(path).equals(pdf)).toBe(true)

  // Leaving the page commits a Done that could still be undone.
  await button(page, 'Done').click()
  await open(page, `/contacts/person:${maya}`)
  await page.getByText(`Court order from ${doctor.name}`).waitFor()
  await button(other, `${doctor.name}, Court order · Maya Chen · 2 pages`).waitFor()
  // Both computers show the label, yet the service's record of the fax must not hold it as
  // readable text.
  expect(JSON.stringify(fax)).not.toContain('Court order')

  // The second fax has the same sender and the same PDF, and then gets the first one's stored
  // file. Only the fax that the file belongs to differs, and that alone must keep it from opening.
  const mixedUp = addFax(world, practiceId, { number: doctor.fax_number, pdf })
  Object.assign(mixedUp, { file: fax.file })
  await open(page, `/faxes/${mixedUp.row.id}`)
  await page.getByText('This fax couldn’t be opened.').waitFor()
})

test('bad files and foreign numbers are refused; a good PDF goes byte for byte and once, although the answer is lost', async () => {
  const { service, page, maya, faxes } = await withFax()
  await open(page, `/contacts/person:${maya}`)
  await button(page, 'Send fax').click()
  const dialog = page.getByRole('dialog')
  const pdf = await pdfOf([['Summary'], 'scan'])
  const encrypted = await PDFDocument.load(pdf)
  encrypted.encrypt({ userPassword: 'secret', ownerPassword: 'secret' })
  // A PDF cut off after 300 bytes, one padded with zeros to a single byte over the limit, and one
  // that needs a password. They go through the same dialog in turn, which must still take the good
  // file afterwards.
  const refused: [Buffer, string][] = [
    [pdf.subarray(0, 300), 'That file isn’t a PDF Kivo can fax.'],
    [Buffer.concat([pdf], MAX_FAX_BYTES + 1), 'The PDF is too large to fax.'],
    [Buffer.from(await encrypted.save()), 'That file isn’t a PDF Kivo can fax.'],
  ]
  for (const [bytes, words] of refused) {
    await choose(page, 'Bad.pdf', bytes)
    await dialog.getByText(words).waitFor()
  }
  await choose(page, 'Summary.pdf', pdf)
  await dialog.getByLabel('To', { exact: true }).pressSequentially('+47 22 33 44 55')
  await dialog.getByText('Enter a 10-digit US or Canadian fax number.').waitFor()
  await dialog.getByLabel('To', { exact: true }).fill('1 541 555 0115')

  // Both failures are set before the press. The app must find out that the fax went without
  // posting it again, and that it was attached to the client although that answer is lost too.
  service.router.fail('POST /faxes', { kind: 'lost-answer' })
  service.router.fail('PATCH /faxes/:fax', { kind: 'lost-answer' })
  await dialog.getByRole('button', { name: 'Send fax' }).click()
  // The question is still opening, and would move away under the press.
  await settled(page)
  await button(page, 'Yes, send').click()
  // The PDF has two pages, and the cover makes the third.
  await page.getByText('Fax delivered to (541) 555-0115 · 3 pages').waitFor()
  await page.getByText('Faxed to (541) 555-0115').waitFor()
  expect(await page.getByText(/couldn’t be attached/).count()).toBe(0)
  // An array only matches one of equal length, so this also proves that the fax was posted once.
  expect(sends(service)).toMatchObject([{ to: '+15415550115', cover: { to_name: '(541) 555-0115' } }])
  expect(pdfIn(sends(service)[0]).equals(pdf)).toBe(true)
  expect(faxes).toMatchObject([{ row: { contact_id: maya, cover_page: true } }])

  // Sent again: without the old cover, reordered, and with a filled-in form, which can only go as an image.
  const form = await PDFDocument.load(await pdfOf([['Release form']]))
  form.getForm().createTextField('name').addToPage(form.getPage(0))
  await open(page, `/faxes/sent/${faxes[0]?.row.id}`)
  await button(page, 'Send again…').click()
  // Enter must not press the close button.
  await page.locator('[role="dialog"] input:focus').waitFor()
  // Moves the summary behind the scan, so the order becomes scan, summary and then the form added
  // next.
  await dialog.getByRole('img', { name: /page 1 of 2/ }).press('Alt+ArrowRight')
  await choose(page, 'Form.pdf', Buffer.from(await form.save()))
  // The scan, the summary and the form are three pages, and the cover is counted on top. The cover
  // isn't in the PDF itself, which has three pages below.
  await dialog.getByText('4 pages · cover + 3').waitFor()
  await dialog.getByRole('button', { name: 'Send fax' }).click()
  await vi.waitUntil(() => sends(service).length === 2, soon)
  const composed = pdfIn(sends(service)[1])
  // The scan has no text to find, the summary keeps its own, and the form has lost its text by
  // becoming an image.
  expect(textsOf(composed)).toEqual(['', 'Summary', ''])
  // The row for page 1 is followed directly by one for page 3, so the summary contains no image.
  // The scan is still CCITT and the form is a JPEG.
  expect(execFileSync('pdfimages', ['-list', '-'], { input: composed, encoding: 'utf8' })).toMatch(
    / 1 .*ccitt.*\n +3 .*jpeg/,
  )
})

test('nothing of a closed dialog reaches the next one, and its refusal is still shown after a lock', async () => {
  const { service, kivo, page, maya } = await withFax()
  await open(page, `/contacts/person:${maya}`)
  await button(page, 'Send fax').click()
  const dialog = page.getByRole('dialog')
  // Reading Maya.pdf hangs until releaseFile is called, while files of other names are read at
  // once. This has to be installed before the file is chosen.
  await page.evaluate(`{
    const read = File.prototype.arrayBuffer
    const held = new Promise((release) => (window.releaseFile = release))
    File.prototype.arrayBuffer = async function () { if (this.name === 'Maya.pdf') await held; return read.call(this) }
  }`)
  await choose(page, 'Maya.pdf', await pdfOf([['About Maya']]))
  await dialog.getByText('Opening the pages…').waitFor()
  await open(page, '/faxes/send')
  await dialog.getByText('Choose the PDF to fax.').waitFor()
  // The old file finishes loading only now, when the next dialog is already open and could wrongly
  // receive it.
  await page.evaluate('releaseFile()')

  await choose(page, 'Jordan.pdf', await pdfOf([['About Jordan']]))
  await dialog.getByLabel('To', { exact: true }).fill('cedar')
  await page.getByRole('option', { name: /Cedar Hills/ }).click()
  // The refusal is held back until answer() is called, so that the lock can come between the
  // request and its answer.
  const answer = service.router.hold('POST /faxes', refuse(429, 'FAX_DAILY_LIMIT_REACHED'))
  await dialog.getByRole('button', { name: 'Send fax' }).click()
  await settled(page)
  await button(page, 'Yes, send').click()
  // Locking earlier could stop the request from being sent at all.
  await vi.waitUntil(() => sends(service).length > 0, soon)
  await kivo.desk.tell('lock-screen')
  await page.getByPlaceholder('Enter your password').waitFor()
  answer()
  const refusal = page.getByText('Your practice has sent the most faxes allowed today.')
  // The toast behind the lock screen comes and goes unseen.
  await refusal.waitFor({ state: 'attached' })
  await refusal.waitFor({ state: 'detached' })
  await page.getByPlaceholder('Enter your password').fill(PASSWORD)
  await page.keyboard.press('Enter')
  await refusal.waitFor()
  // One fax with one page went out, so nothing of the first dialog's file was in it.
  expect(sends(service).map((body) => textsOf(pdfIn(body)))).toEqual([['About Jordan']])
})
