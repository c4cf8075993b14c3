/*
 * Builds the component gallery once, serves it from a temporary folder and checks its chapters in
 * Chromium for accessibility, overflow and keyboard focus. beforeAll sets up folder, server and
 * browser in that order, since each step needs the one before, and the tests share them. Each test
 * opens pages of its own through open and closes them, so no focus or state carries over.
 */
import { execFile } from 'node:child_process'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'

import { type Browser, chromium, type Page } from 'playwright-core'
import { preview, type PreviewServer } from 'vite'
import { afterAll, beforeAll, expect, test } from 'vitest'

import { accessibilityFaults } from './support/axe.ts'

const configFile = join(import.meta.dirname, '../tools/gallery/vite.config.ts')

let outDir: string
let server: PreviewServer
let browser: Browser

beforeAll(async () => {
  outDir = await mkdtemp(join(tmpdir(), 'kivo-gallery-'))
  // In a process of its own, since the framework behaves differently under a test runner.
  const args = ['vite', 'build', '--config', configFile, '--outDir', outDir, '--logLevel', 'error']
  // The environment is passed on except for NODE_ENV, which the test runner has set to its own
  // value. A build that fails rejects here and stops the tests.
  await promisify(execFile)('npx', args, { env: { ...process.env, NODE_ENV: 'production' } })
  // Port 0 asks the system for a free port, which is why open reads the address from resolvedUrls.
  server = await preview({ configFile, build: { outDir }, preview: { port: 0, host: '127.0.0.1' } })
  browser = await chromium.launch({ executablePath: '/usr/bin/chromium', args: ['--no-sandbox'] })
})
afterAll(async () => {
  // When the setup fails halfway, server or browser may never have been set, and the folder still
  // has to go.
  await browser?.close()
  await server?.close()
  await rm(outDir, { recursive: true, force: true })
})

/**
 * Options come last in newPage, so a test can replace the default viewport. The wait for a heading
 * makes sure that the chapter has been drawn, not just loaded.
 */
async function open(chapter: string, options = {}): Promise<Page> {
  const page = await browser.newPage({ viewport: { width: 1400, height: 900 }, reducedMotion: 'reduce', ...options })
  await page.goto(`${server.resolvedUrls?.local[0]}?only=${chapter}`, { waitUntil: 'networkidle' })
  await page.getByRole('heading', { level: 2 }).first().waitFor()
  return page
}

const CHAPTERS = ['buttons', 'controls', 'pages', 'spine', 'states', 'icons', 'loaders']

test.each(CHAPTERS)('%s: everyone can read and reach it, in both schemes', async (chapter) => {
  const page = await open(chapter)
  expect(await accessibilityFaults(page)).toEqual([])
  await page.close()
})

test.each([
  { why: 'a small window', viewport: { width: 800, height: 600 } },
  { why: 'twice the size in a small window', viewport: { width: 512, height: 360 }, deviceScaleFactor: 2 },
])('nothing overflows horizontally in $why', async ({ viewport, deviceScaleFactor = 1 }) => {
  for (const chapter of CHAPTERS) {
    const page = await open(chapter, { viewport, deviceScaleFactor })
    // Content 840 pixels wide in a window of 800 would give 40. The chapter is part of the
    // comparison so that a failure names it.
    expect([chapter, await page.evaluate('document.documentElement.scrollWidth - innerWidth')]).toEqual([chapter, 0])
    await page.close()
  }
})

test.each([
  { chapter: 'controls', opener: 'Delete contact', title: 'Delete Maria Lopez?' },
  { chapter: 'states', opener: 'Remove Ana', title: 'Remove Ana Reyes?' },
  { chapter: 'pages', opener: 'Open the drawer', title: 'New appointment' },
])('$opener: the dialog takes the focus and gives it back', async ({ chapter, opener, title }) => {
  const page = await open(chapter)
  const button = page.getByRole('button', { name: opener }).first()
  // Focus and Enter instead of a click, so that the opener demonstrably had the focus it must get
  // back.
  await button.focus()
  await page.keyboard.press('Enter')
  const dialog = page.getByRole('dialog', { name: title })
  await dialog.waitFor()
  expect(await accessibilityFaults(page)).toEqual([])
  // Polled, because the dialog can be visible a moment before the focus has moved into it.
  await expect.poll(() => dialog.evaluate((element) => element.matches(':focus-within'))).toBe(true)
  await page.keyboard.press('Escape')
  await dialog.waitFor({ state: 'hidden' })
  await expect.poll(() => button.evaluate((element) => element.matches(':focus'))).toBe(true)
  await page.close()
})

test('a row menu works by keyboard alone and gives the focus back', async () => {
  const page = await open('buttons')
  const button = page.getByRole('button', { name: 'Menu' }).first()
  await button.focus()
  await page.keyboard.press('Enter')
  await page.locator('[role="menu"]:focus-within').waitFor()
  await page.keyboard.press('Escape')
  await page.getByRole('menu').waitFor({ state: 'hidden' })
  expect(await button.evaluate((element) => element.matches(':focus'))).toBe(true)
  // Goes to whatever has the focus, so it reopens the menu thanks to the focus that Escape gave
  // back.
  await page.keyboard.press('Enter')
  await page.locator('[role="menu"]:focus-within').waitFor()
  await page.keyboard.press('ArrowDown')
  await page.locator('[role="menuitem"]:focus').waitFor()
  await page.keyboard.press('Enter')
  await page.getByText('Chosen').waitFor()
  await page.getByRole('menu').waitFor({ state: 'hidden' })
  await expect.poll(() => button.evaluate((element) => element.matches(':focus'))).toBe(true)
  await page.close()
})

test('a row is marked done and brought back by keyboard alone', async () => {
  const page = await open('spine')
  // includeHidden keeps the locator on the row even when it leaves the accessibility tree, so the
  // wait below is about being visible.
  const row = page.getByRole('listitem', { includeHidden: true }).filter({ hasText: 'Crisis call' }).first()
  await row.getByRole('button', { name: 'Call back' }).focus()
  // From "Call back", one Tab leads to the row's checkbox, which Space ticks.
  await page.keyboard.press('Tab')
  await page.keyboard.press('Space')
  await row.waitFor({ state: 'hidden' })
  // The focused checkbox vanished with its row; the focus must land elsewhere in the list instead
  // of being lost.
  await page.locator('.kivo-spine :focus').waitFor()
  await page.keyboard.press('Control+z')
  await row.waitFor()
  expect(await row.getByRole('checkbox', { name: 'Done' }).isChecked()).toBe(false)
  await page.close()
})

test('the caret stays where someone corrects a phone number', async () => {
  const page = await open('states')
  const field = page.getByRole('textbox', { name: 'Phone', exact: true }).first()
  await field.focus()
  await page.keyboard.press('Home')
  // Three steps right put the caret behind the second digit. Backspace removes that digit and 9
  // replaces it, giving "(59" before the caret, position 3. A caret thrown to the end by the
  // formatting would add the 9 there and report 14.
  for (const key of ['ArrowRight', 'ArrowRight', 'ArrowRight', 'Backspace', '9']) await page.keyboard.press(key)
  expect(await field.evaluate((input) => [input.value, input.selectionStart])).toEqual(['(595) 201-4477', 3])
  await page.close()
})

test('a button that is disabled while busy gets the focus back', async () => {
  const page = await open('states')
  const button = page.getByRole('button', { name: 'Try again' }).first()
  await button.focus()
  await page.keyboard.press('Enter')
  // The label changes while busy, so the locator for "Try again" finds the button again once it is
  // done.
  const busy = page.getByRole('button', { name: 'Trying…' })
  await busy.waitFor()
  await busy.waitFor({ state: 'detached' })
  await expect.poll(() => button.evaluate((element) => element.matches(':focus'))).toBe(true)
  await page.close()
})
