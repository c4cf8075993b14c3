/*
 * Runs the application's windows on a desktop that `startScreen` provides, and works them with
 * real keys. `desk` gives the application orders, `windows` tells what the desktop shows, and
 * `screen` reaches the page inside a window, so a result can be compared from both sides. Each
 * test starts its own screen and hands its environment to the launch, and loads the main window
 * before anything else. Windows and keys take effect with a delay, so most checks are repeated
 * until they hold. Where something must not happen, the test waits for a fixed time first.
 */
import { setTimeout as wait } from 'node:timers/promises'

import { expect, test, vi } from 'vitest'

import { launch } from './support/launch.ts'
import type { ProbeOperations } from './support/probe.ts'
import { startScreen } from './support/screen.ts'
import { soon } from './support/steps.ts'

test('on a real desktop the window hides and returns, the card floats, and a question waits, whatever happens', async () => {
  const { environment, windows, close } = await startScreen()
  const { desk, screen, killBrowser } = await launch<ProbeOperations>('probe', environment)
  await desk.load('<title>Kivo</title>')
  // The list must match in length and order as well. `shows()` without an argument therefore means
  // that the desktop shows no window at all.
  const shows = (...expected: object[]) => vi.waitFor(async () => expect(await windows()).toMatchObject(expected), soon)
  const main = { title: 'Kivo', states: [], framed: true }
  await shows(main)

  await vi.waitFor(async () => expect(await desk.windows()).toMatchObject([{ focused: true }]), soon)
  // Kept from before the window is hidden and maximized. After the loop the application must
  // report exactly this again.
  const [place] = await desk.windows()
  for (const state of ['normal', 'maximized', 'normal'] as const) {
    await desk.setState('main', state)
    const inPlace = { ...main, states: state === 'normal' ? [] : ['MAXIMIZED_VERT'] }
    await shows(inPlace)
    // Closing only hides the window: `show` brings it back in the same state, maximized or not.
    await close('Kivo')
    await shows()
    await desk.show('main')
    await shows(inPlace)
  }
  await vi.waitFor(async () => expect(await desk.windows()).toEqual([place]), soon)

  await close('Kivo')
  await shows()
  // The card opens while the main window is hidden. The desktop then shows the card alone, though
  // the application still lists both.
  await desk.openCard('<title>Call</title><script>probe.send("tell", "ringing")</script>')
  await shows({ title: 'Call', states: ['ABOVE', 'SKIP_TASKBAR'], framed: false })
  await expect.poll(() => desk.heard()).toContainEqual(['https://card.kivo.invalid/ringing', 'ringing'])
  expect(await desk.windows()).toMatchObject([
    { role: 'main' },
    { bounds: { x: 700, y: 500, width: 408, height: 132 } },
  ])
  await close('Call')
  await shows()

  await desk.show('main')
  // Not awaited here, because the question has to stay open while the browser is killed below. The
  // same promise must later give the answer from the window that replaces it.
  const answered = desk.ask('Delete this fax?', 'Delete', 'Keep it')
  const question = { title: 'Delete this fax?', states: ['SKIP_TASKBAR', 'MODAL'] }
  await shows(main, question)
  const killed = await screen('https://question.invalid')
  killBrowser()
  // The old page must be closed before the question is looked up again, or the search could return
  // the dead one.
  await vi.waitUntil(() => killed.isClosed(), soon)
  const askedAgain = await screen('https://question.invalid')
  await shows(main, question)
  await askedAgain.getByRole('button', { name: 'Keep it' }).click()
  // The answer is the position of the button: 0 for “Delete” and 1 for “Keep it”.
  expect(await answered).toBe(1)
  await shows(main)
})

test('a card that appears takes no key from what is being typed', async () => {
  const { environment, press, pressUntil } = await startScreen()
  const { desk, screen } = await launch<ProbeOperations>('probe', environment)
  await desk.load('<title>Kivo</title><input autofocus>')
  const page = await screen()
  const field = page.getByRole('textbox')
  // Keys are pressed until one arrives, which shows that the field has the keyboard. It is then
  // emptied, so that only the counted keys remain.
  await pressUntil(['f'], async () => expect(await field.inputValue()).not.toBe(''))
  await field.fill('')
  // The card's window opens once nobody has typed for a while.
  await vi.waitFor(() => expect(page.context().pages()).toHaveLength(2), soon)
  await wait(1000)
  let typed = 0
  // Becomes true 300 ms after the card has opened, so typing goes on before, during and after its
  // appearance.
  const opened = desk.openCard('<title>Call</title>').then(() => wait(300, true))
  // The short wait gives false after 20 ms, and each such round presses one more key. The loop
  // ends in the round that `opened` wins.
  while (!(await Promise.race([opened, wait(20, false)]))) {
    press('f')
    typed += 1
  }
  // One key lost to the card would leave the field shorter than the count. The check is repeated
  // because the last keys may still be on their way.
  await vi.waitFor(async () => expect(await field.inputValue()).toBe('f'.repeat(typed)), soon)
})

test('no key and no menu of the browser leads off the page or into it, also not from a frame', async () => {
  const { environment, windows, press, pressUntil } = await startScreen()
  const { desk, screen, browserProcesses } = await launch<ProbeOperations>('probe', environment)
  // The script reports each time the document loads. A single report at the end therefore shows
  // that no key reloaded the page or went back to it.
  await desk.load(
    '<title>Kivo</title><script>probe.send("tell", "loaded")</script><iframe sandbox srcdoc="<input>"></iframe><input>',
  )
  const page = await screen()
  // The frame has its own document, and a key pressed there doesn't reach the page's listeners. So
  // the same keys are tried from both fields.
  for (const field of [page.frameLocator('iframe').getByRole('textbox'), page.getByRole('textbox')]) {
    await field.click()
    for (const keys of [
      ['ctrl', 'r'],
      ['ctrl', 'f5'],
      ['alt', 'left'],
      ['ctrl', 'n'],
      ['ctrl', 'f'],
      ['f12'],
    ] as const) {
      press(...keys)
      // Gives each shortcut time to act before the next one, which could otherwise hide its
      // effect.
      await wait(200)
    }
    expect(await windows()).toMatchObject([{ title: 'Kivo' }])
    // The last item shows the browser's tools.
    for (const key of ['menu', 'up', 'enter'] as const) {
      press(key)
      await wait(500)
    }
    // They are closed as soon as they open.
    await vi.waitFor(async () => expect(await windows()).toMatchObject([{ title: 'Kivo' }]), soon)
  }
  expect(await desk.heard()).toHaveLength(1)
  // The two keys differ: after Ctrl+W the window can be shown again, while Ctrl+Q ends the
  // browser's processes.
  await pressUntil(['ctrl', 'w'], async () => expect(await windows()).toEqual([]))
  await desk.show('main')
  await vi.waitFor(async () => expect(await windows()).toHaveLength(1), soon)
  await pressUntil(['ctrl', 'q'], () => expect(browserProcesses()).toEqual([]))
})

test('the system’s own dialog says where to save, and a page can’t save by itself', async () => {
  const { environment, windows, pressUntil } = await startScreen()
  const { desk, screen } = await launch<ProbeOperations>('probe', environment)
  await desk.load('<title>Kivo</title><a href="data:text/csv,secret" download="clients.csv">Export</a>')
  // The first round accepts the suggested name, whose two kinds of apostrophe must both survive.
  // The second gives the dialog up, which counts as null.
  for (const [keys, path] of [
    [['alt', 's'], expect.stringMatching(/O'Brien’s fax\.pdf$/)],
    [['escape'], null],
  ] as const) {
    const chosen = desk.savePath("O'Brien’s fax.pdf")
    await vi.waitFor(async () => expect(await windows()).toHaveLength(2), soon)
    await pressUntil(keys, async () => expect(await windows()).toHaveLength(1))
    expect(await chosen).toEqual(path)
  }
  await (await screen()).getByRole('link').click()
  // A dialog that must not appear can't be waited for, so the test looks once after half a second.
  await wait(500)
  expect(await windows()).toHaveLength(1)
})

test('a lock can close a print window, a question and a save dialog, which then count as cancelled', async () => {
  const { environment, windows } = await startScreen()
  const { desk } = await launch<ProbeOperations>('probe', environment)
  await desk.load('<title>Kivo</title>')
  for (const open of [
    () => desk.savePath('Maya Chen.pdf'),
    () => desk.ask('Open it?'),
    () => desk.print('Maya Chen'),
  ]) {
    const answered = open()
    await vi.waitFor(async () => expect((await windows()).length).toBeGreaterThan(1), soon)
    await wait(1000)
    await desk.closeDialogs()
    // Ends only if closing the dialogs has settled the promise. A question left hanging would stop
    // the test here.
    await answered
    await vi.waitFor(async () => expect(await windows()).toMatchObject([{ title: 'Kivo' }]), soon)
  }
})

test('the browser’s own menu prints marked text, comes nowhere else, and a lock closes it and its preview', async () => {
  const { environment, press, pressUntil, holdsMarkedText } = await startScreen()
  const { desk, screen } = await launch<ProbeOperations>('probe', environment)
  await desk.load(
    '<title>Kivo</title><p style="margin: 9.4px">Maya Chen can’t sleep</p><button>Call</button>',
    '/index.html#/messages/5550142',
  )
  const page = await screen()
  const browser = await page.context().newCDPSession(page)
  // The print preview is a target of the browser and not a window of the page, so the browser's
  // own list of targets is searched.
  const isPrinting = async () =>
    (await browser.send('Target.getTargets')).targetInfos.some(({ url }) => url === 'chrome://print/')
  await page.evaluate(`getSelection().selectAllChildren(document.querySelector('p'))`)
  /** "P" chooses "Print…". */
  async function print(beforeChoosing = () => wait(1000)) {
    press('menu')
    await wait(1000)
    await beforeChoosing()
    press('p')
    return vi.waitUntil(isPrinting, { timeout: 5000 }).catch(() => false)
  }
  await vi.waitFor(async () => expect(await print()).toBe(true), soon)
  // The address is printed too.
  expect(page.url()).not.toContain('5550142')
  await desk.closeDialogs()
  // The address and the preview are checked together: the number must be back in the address once
  // the preview is gone.
  await vi.waitFor(
    async () => expect([await isPrinting(), page.url()]).toEqual([false, expect.stringContaining('5550142')]),
    soon,
  )

  const call = page.getByRole('button')
  await call.focus()
  // With the button focused the menu offers no printing, although the paragraph was marked before.
  expect(await print()).toBe(false)
  await call.blur()
  // Closing the dialogs while the menu is open takes the menu away, so the “P” that follows
  // chooses nothing.
  expect(await print(desk.closeDialogs)).toBe(false)
  // The window has the keyboard back.
  expect(await print()).toBe(true)
  await desk.closeDialogs()

  // What was marked could be pasted into the lock screen's field.
  await pressUntil(['ctrl', 'a'], async () => expect(await holdsMarkedText()).toBe(true))
  await desk.closeDialogs()
  expect(await holdsMarkedText()).toBe(false)
})

test('the application ends with its desktop, so that the next one can show it', async () => {
  const { environment, end } = await startScreen()
  const { desk, browserProcesses, applicationProcess } = await launch<ProbeOperations>('probe', environment)
  await desk.load('<title>Kivo</title>')
  end()
  // Signal 0 is not delivered and only asks whether the process exists. `ESRCH` is the answer once
  // it is gone.
  await vi.waitFor(() => expect(() => process.kill(applicationProcess(), 0)).toThrow('ESRCH'), soon)
  await vi.waitFor(() => expect(browserProcesses()).toEqual([]), soon)
})
