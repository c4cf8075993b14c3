// The desktop shell alone, around a page that the test writes: for guarantees that don't depend on the screens.
import { source as imageRebuild } from '#bridge/imageRebuild.ts?script'
import type { ImageRebuildJob, ImageRebuildResult } from '#shared/files/imageRebuild.ts'
import { createDesktopShell } from '#shell/desktopShell.ts'
import { createRecordingDesk } from '#shell/recordingDesk.ts'

import { deskOperations } from './desk.ts'
import { source as bridge } from './probeBridge.ts?script'
import { answerTest } from './remote.ts'

const ORIGIN = 'https://kivo.invalid'
const PAGE = { 'Content-Type': 'text/html; charset=utf-8' }

const userData = process.env.HOME ?? ''
const desk = createRecordingDesk()

async function createOperations() {
  const shell = await createDesktopShell({
    app: { name: 'Kivo', id: 'kivo', icon: '', command: [] },
    platform: process.platform,
    userData,
    args: [],
    origin: ORIGIN,
    reachableHosts: [],
    development: false,
    log: () => {},
    // On a screen of its own, the real desktop is under test.
    ...(process.env.DISPLAY ? {} : { desk }),
    browserFlags: ['--remote-debugging-port=0'],
  })

  // The document that the main window is served. load replaces it and the window's answer reads it
  // at each request, so both must share this variable.
  let html = ''
  const stored: Record<string, string> = {}
  const heard: unknown[][] = []
  const events: string[] = []
  shell.handle('echo', (_from, ...values) => values)
  // Each entry starts with the sender's address: a tell with 1 and 2 is kept as [url, 1, 2].
  shell.listen('tell', (from, ...values) => void heard.push([from.url, ...values]))

  await shell.start()
  const window = await shell.openWindow({
    role: 'main',
    origin: ORIGIN,
    bounds: { x: 0, y: 0, width: 1200, height: 800 },
    bridge,
    storage: {
      read: () => stored,
      write: (key, value) => {
        // null removes the key, so that stored shows it as absent; an empty string stays as a
        // value.
        if (value === null) delete stored[key]
        else stored[key] = value
      },
    },
    // The path isn't looked at: whichever one is asked for, the latest html comes back.
    answer: () => ({ headers: PAGE, body: html }),
  })
  window.on('open-window', (url) => events.push(`open ${url}`))
  window.on('navigate-refused', (url) => events.push(`leave ${url}`))

  async function rebuildImage(job: ImageRebuildJob): Promise<ImageRebuildResult> {
    const origin = 'https://images.kivo.invalid'
    const headers = { ...PAGE, 'Content-Security-Policy': "default-src 'none'" }
    const page = await shell.openHidden({ origin, bridge: imageRebuild, answer: () => ({ headers, body: '' }) })
    await page.load(`${origin}/`)
    // The listener has to be in place before the job is sent, or a quick answer could be missed.
    // It removes itself at the first result, so that listeners don't pile up from job to job.
    const rebuilt = new Promise<ImageRebuildResult>((done) => {
      const off = shell.listen('image-rebuild:result', (_from, result) => {
        off()
        done(result as ImageRebuildResult)
      })
    })
    page.send('image-rebuild:job', job)
    // Hands the result on unchanged, and destroys the hidden page only then, because that page
    // does the work.
    return rebuilt.finally(page.destroy)
  }

  async function openCard(written: string) {
    const card = await shell.openWindow({
      role: 'card',
      origin: 'https://card.kivo.invalid',
      bounds: { x: 700, y: 500, width: 408, height: 132 },
      bridge,
      // Keeps the text of this one card, so a later load or openCard doesn't change what it is
      // served.
      answer: () => ({ headers: PAGE, body: written }),
    })
    await card.load('https://card.kivo.invalid/ringing')
    card.show()
  }

  const operations = {
    ...deskOperations(desk, shell),
    // The text has to be in html before the window asks for the address, as the answer is made
    // from it. The path is appended to the origin as it stands, so it has to begin with a slash.
    load: async (written: string, path = '/index.html') => {
      html = written
      await window.load(ORIGIN + path)
      window.show()
    },
    openCard,
    ask: (message: string, ...buttons: string[]) => shell.ask({ message, buttons }),
    print: shell.printHtml,
    closeDialogs: shell.closeDialogs,
    savePath: (name: string) => shell.chooseSavePath({ title: 'Save', name, neutralName: 'File.pdf', filters: [] }),
    push: (channel: string, ...values: unknown[]) => window.send(channel, ...values),
    // The test runs in another process and gets a copy of the list as it is at that moment.
    heard: () => heard,
    events: () => events,
    stored: () => stored,
    rebuildImage,
    pdf: (document: string) => shell.htmlToPdf(document),
  }

  // The shell gets to quit before the process ends; exiting at once would cut that off.
  process.on('disconnect', () => void shell.quit().then(() => process.exit()))
  return operations
}

export type ProbeOperations = Awaited<ReturnType<typeof createOperations>>

void createOperations().then((operations) => answerTest(operations, userData))
