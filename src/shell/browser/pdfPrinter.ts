/*
 * Turns HTML into PDF bytes through one headless browser that is launched on demand and ended
 * after 30 seconds without work. Jobs may overlap: they share the browser, but each prints in a
 * browser context of its own. The job count decides when the idle timer starts, and the promise of
 * the last ending holds back the next launch.
 */
import { setTimeout as wait } from 'node:timers/promises'

import { launchBrowser, type BrowserOptions, type RunningBrowser } from './launchBrowser.ts'
import { whenLoaded } from './page.ts'
import { fulfil } from './requests.ts'
import { wholeDocument } from './wholeDocument.ts'

const IDLE_MS = 30_000
const LONGEST_MS = 60_000
const ORIGIN = 'https://document.invalid'

/**
 * Prints HTML to PDF. Only a headless browser can, so a second one runs while there is work; its pages run no scripts
 * and have no network.
 */
export function createPdfPrinter(options: BrowserOptions, launch = launchBrowser) {
  let running: Promise<RunningBrowser> | null = null
  let ended: Promise<unknown> = Promise.resolve()
  let jobs = 0
  let idle: NodeJS.Timeout | undefined

  async function htmlToPdf(html: string): Promise<Uint8Array> {
    clearTimeout(idle)
    jobs += 1
    try {
      // The minute also covers waiting for an old browser to end and a new one to launch.
      const late = wait(LONGEST_MS, null, { ref: false }).then(() => Promise.reject(new Error('PDF_TIMEOUT')))
      return await Promise.race([start().then((browser) => print(browser, html)), late])
    } finally {
      jobs -= 1
      // Of two overlapping jobs, the first to finish leaves the count at 1 and sets no timer; the
      // second sets it.
      if (jobs === 0) idle = setTimeout(() => void end(), IDLE_MS).unref()
    }
  }

  function start(): Promise<RunningBrowser> {
    if (running) return running
    // A browser that is still ending holds the profile, and a second one would refuse to start on it.
    const starting = ended.then(() => launch({ ...options, headless: true, reachableHosts: [] }, 'about:blank'))
    running = starting
    const forget = () => {
      // By the time an old browser is gone, a newer one may have taken its place, which must stay.
      if (running === starting) running = null
    }
    // A failed launch is forgotten too, so the next job tries again.
    starting.then(({ connection }) => connection.gone.then(forget), forget)
    return starting
  }

  async function end(): Promise<void> {
    // The catch keeps a failed ending from blocking every later launch.
    if (running) ended = running.then((browser) => browser.end()).catch(() => {})
    running = null
    await ended
  }

  return { htmlToPdf, end }
}

async function print({ connection }: RunningBrowser, html: string): Promise<Uint8Array> {
  const { browserContextId } = await connection.send('Target.createBrowserContext', { disposeOnDetach: true })
  try {
    const { targetId } = await connection.send('Target.createTarget', { url: 'about:blank', browserContextId })
    const page = await connection.attach(targetId)
    const document = wholeDocument(ORIGIN, html)
    page.on('Fetch.requestPaused', ({ requestId, request }) => fulfil(page, requestId, document.answer(request.url)))
    // Must be on before navigating: the made-up host exists only in the handler's answers.
    await Promise.all([page.send('Page.enable'), page.send('Fetch.enable', { patterns: [{ urlPattern: '*' }] })])
    await page.send('Page.navigate', { url: document.url })
    await whenLoaded(page)
    const { data } = await page.send('Page.printToPDF', {
      printBackground: true,
      preferCSSPageSize: true,
      paperWidth: 8.5,
      paperHeight: 11,
    })
    return Buffer.from(data, 'base64')
  } finally {
    connection.tell('Target.disposeBrowserContext', { browserContextId })
  }
}
