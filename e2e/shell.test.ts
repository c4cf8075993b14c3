import { randomBytes } from 'node:crypto'
import { symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'

import { expect, test, vi } from 'vitest'

import { filesWith } from './support/filesWith.ts'
import { launch } from './support/launch.ts'
import type { ProbeOperations } from './support/probe.ts'
import { soon } from './support/steps.ts'

const launchProbe = () => launch<ProbeOperations>('probe')

test('a closed window only hides: its page runs on at full rate and is there again', async () => {
  const { desk, screen } = await launchProbe()
  await desk.load('<title>Kivo</title><script>ticks = 0; setInterval(() => ticks++, 10)</script>')
  const page = await screen()
  void page.close({ runBeforeUnload: true })
  await vi.waitFor(async () => expect(await desk.windows()).toMatchObject([{ role: 'main', visible: false }]), soon)

  // A browser slows the timers of hidden pages down to one tick a second.
  const before = await page.evaluate<number>('ticks')
  await expect.poll(() => page.evaluate<number>('ticks'), { timeout: 30_000 }).toBeGreaterThan(before + 80)
  await desk.show('main')
  expect(await desk.windows()).toMatchObject([{ visible: true }])
})

test('a killed browser restarts with its page, storage and bridge', async () => {
  const { desk, screen, killBrowser } = await launchProbe()
  await desk.load(
    `<title>Kivo</title><script>
    probe.send('tell', localStorage.getItem('kivo.kept'))
    localStorage.setItem('kivo.kept', 'a draft')
    sessionStorage.setItem('kivo.passing', 'a word')
    probe.on('hello', (name) => probe.send('tell', 'heard', name))
  </script>`,
    '/index.html#/faxes',
  )
  await vi.waitFor(async () => expect(await desk.stored()).toEqual({ 'kivo.kept': 'a draft' }), soon)
  killBrowser()
  const route = 'https://kivo.invalid/index.html#/faxes'
  await vi.waitFor(
    async () =>
      expect(await desk.heard()).toEqual([
        [route, null],
        [route, 'a draft'],
      ]),
    soon,
  )
  await desk.push('hello', 'Ada')
  await vi.waitFor(async () => expect(await desk.heard()).toContainEqual([route, 'heard', 'Ada']), soon)
  expect(await (await screen()).title()).toBe('Kivo')
})

test('no browser process outlives the application, which restarts even after the host name changed', async () => {
  const { desk, killApplication, startAgain, browserProcesses, userData } = await launchProbe()
  await desk.load('<title>Kivo</title>')
  await desk.pdf('<p>A fax')
  expect(browserProcesses().length).toBeGreaterThan(3)
  await killApplication()
  await vi.waitFor(() => expect(browserProcesses()).toEqual([]), soon)

  // A stale profile lock, as left by a power cut.
  symlinkSync('old-name-4242', join(userData(), 'browser', 'SingletonLock'))
  await startAgain()
})

test('only the top frame reaches a channel: no iframe, foreign page or popup', async () => {
  const { desk, screen } = await launchProbe()
  await desk.load(
    '<title>Kivo</title><iframe srcdoc="<p>A form"></iframe><a href="https://elsewhere.invalid/" target="_blank">Site</a>',
  )
  const page = await screen()
  const reach = 'typeof probe + typeof __shellPost + typeof __shellNotice'
  expect(await page.evaluate(reach)).toBe('objectundefinedundefined')
  expect(await page.frames()[1]?.evaluate(reach)).toBe('undefinedundefinedundefined')
  expect(await page.evaluate(`probe.invoke('echo', 'ü', new Uint8Array([7]), undefined)`)).toEqual([
    'ü',
    new Uint8Array([7]),
    undefined,
  ])

  await page.getByRole('link', { name: 'Site' }).click()
  // With an opener, both windows share a thread, which Playwright leaves paused if the popup is closed too soon.
  await page.evaluate(`void open('https://popup.invalid/', '', 'noopener')`)
  await page.evaluate(`void (location.href = 'https://foreign.invalid/')`)
  await vi.waitFor(async () => {
    const events = ['open https://elsewhere.invalid/', 'open https://popup.invalid/', 'leave https://foreign.invalid/']
    expect(await desk.events()).toEqual(events)
  }, soon)
  await vi.waitFor(() => expect(page.context().pages()).toHaveLength(1), soon)
  expect(page.url()).toBe('https://kivo.invalid/index.html')
  expect(await page.evaluate(`probe.invoke('echo', 1)`)).toEqual([1])
})

test('the browser keeps nothing on the disk of what was typed, shown or opened, and reports no crash', async () => {
  const { desk, screen, userData, browserProcesses } = await launchProbe()
  await desk.load('<title>Quetzalcoatl Jones</title><input aria-label="Note">', '/index.html#/contact/%2B15551234567')
  const page = await screen()
  await page.getByLabel('Note').fill('Feels Nebuchadnezzar')
  await page.evaluate(
    `localStorage.setItem('kivo.draft', 'Feels Nebuchadnezzar'); location.hash = '#/contact/Xochipilli'`,
  )
  await wait(2_000)
  // A crash report would hold parts of the page's memory.
  const crashed = browserProcesses()
  for (const pid of crashed) process.kill(pid, 'SIGSEGV')
  await vi.waitUntil(() => !browserProcesses().some((pid) => crashed.includes(pid)), soon)
  await desk.quit()
  expect(filesWith('credentials_enable_service', userData()), 'the browser’s own settings').not.toEqual([])
  const words = ['Quetzalcoatl', '15551234567', 'Nebuchadnezzar', 'Xochipilli', '.dmp']
  expect(words.flatMap((word) => filesWith(word, userData()))).toEqual([])
})

test('what the browser has reported about an element does not keep it in memory, with all that was typed', async () => {
  const { desk, screen } = await launchProbe()
  await desk.load('<title>Kivo</title><form><input type="password"></form>')
  const page = await screen()
  await page.evaluate(`{
    const form = document.querySelector('form')
    console.warn(form)
    form.remove()
    globalThis.removed = new WeakRef(form)
  }`)
  const tools = await page.context().newCDPSession(page)
  await vi.waitFor(async () => {
    await tools.send('HeapProfiler.collectGarbage')
    expect(await page.evaluate('removed.deref() === undefined')).toBe(true)
  }, soon)
})

test('HTML prints to PDF with its pictures, and runs no script', async () => {
  const { desk } = await launchProbe()
  const picture = `data:image/bmp;base64,${bitmap(200, 200).toString('base64')}`
  const pdf = Buffer.from(
    await desk.pdf(`<meta http-equiv="Content-Security-Policy" content="default-src 'none'; img-src data:">
      <title>Fax</title><img src="${picture}" alt=""><p style="break-before: page">2<script>document.title = 'Ran'</script>`),
  ).toString('latin1')
  expect(pdf.match(/\/Type\s*\/Page\b/g)).toHaveLength(2)
  expect(pdf).toMatch(/\/Subtype\s*\/Image/)
  expect(pdf).toContain('/Title (Fax)')
})

/** Grey noise, which doesn't compress. */
function bitmap(width: number, height: number): Buffer {
  const head = Buffer.alloc(54)
  head.write('BM')
  head.writeUInt32LE(54 + width * height * 3, 2)
  head.writeUInt32LE(54, 10)
  head.writeUInt32LE(40, 14)
  head.writeInt32LE(width, 18)
  head.writeInt32LE(height, 22)
  head.writeUInt16LE(1, 26)
  head.writeUInt16LE(24, 28)
  return Buffer.concat([head, randomBytes(width * height * 3)])
}
