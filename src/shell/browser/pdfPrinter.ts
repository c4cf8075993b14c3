import { launchBrowser, type BrowserOptions, type RunningBrowser } from './launchBrowser.ts'

const IDLE_MS = 30_000
const ADDRESS = 'https://document.invalid/'
const POLICY = "default-src 'none'; img-src data:; font-src data:; style-src 'unsafe-inline'"

/**
 * Turns documents into PDF files. Only a browser without a screen can, so a second one runs while there is something to
 * do; its pages run no scripts and reach nothing.
 */
export function createPdfPrinter(options: BrowserOptions) {
  let running: Promise<RunningBrowser> | null = null
  let jobs = 0
  let idle: NodeJS.Timeout | undefined

  async function htmlToPdf(html: string): Promise<Uint8Array> {
    clearTimeout(idle)
    jobs += 1
    try {
      return await print(await start(), html)
    } finally {
      jobs -= 1
      if (jobs === 0) idle = setTimeout(() => void end(), IDLE_MS).unref()
    }
  }

  function start(): Promise<RunningBrowser> {
    if (running) return running
    const starting = launchBrowser({ ...options, headless: true, reachableHosts: [] }, 'about:blank')
    running = starting
    const forget = () => {
      if (running === starting) running = null
    }
    starting.then(({ connection }) => connection.gone.then(forget), forget)
    return starting
  }

  async function end(): Promise<void> {
    const ending = running
    running = null
    await ending?.then((browser) => browser.end()).catch(() => {})
  }

  return { htmlToPdf, end }
}

async function print({ connection }: RunningBrowser, html: string): Promise<Uint8Array> {
  const { browserContextId } = await connection.send('Target.createBrowserContext', { disposeOnDetach: true })
  try {
    const { targetId } = await connection.send('Target.createTarget', { url: 'about:blank', browserContextId })
    const page = await connection.attach(targetId)
    page.on('Fetch.requestPaused', ({ requestId, request }) => {
      const found = request.url === ADDRESS
      page.tell('Fetch.fulfillRequest', {
        requestId,
        responseCode: found ? 200 : 404,
        responseHeaders: [
          { name: 'Content-Type', value: 'text/html; charset=utf-8' },
          { name: 'Content-Security-Policy', value: POLICY },
        ],
        body: Buffer.from(found ? html : '').toString('base64'),
      })
    })
    await Promise.all([
      page.send('Page.enable'),
      page.send('Fetch.enable', { patterns: [{ urlPattern: '*' }] }),
      page.send('Emulation.setScriptExecutionDisabled', { value: true }),
    ])
    const loaded = new Promise((resolve) => page.on('Page.loadEventFired', resolve))
    await page.send('Page.navigate', { url: ADDRESS })
    await loaded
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
