import { readdirSync } from 'node:fs'
import { setTimeout as wait } from 'node:timers/promises'

import { DEMO } from '#standin/demo/demoPractice.ts'
import { addFax } from '#standin/fax/carrier.ts'
import { pdfOf } from '#standin/fax/faxPdfs.ts'
import { addFaxNumber, keyVersionOf } from '#standin/fax/faxRecords.ts'

import { figuresOf, median, type Ratio, sideBySide } from './measure.ts'
import { UNLOCK, UNTIL } from './pageSteps.ts'
import { withSignedIn } from './startedKivo.ts'

const PAGES = 40
const BUDGET_MS = 50
const { practiceId } = DEMO

/**
 * The button helper finds enabled buttons only, by their exact text, so a click waits until it can
 * work. In the canvas label the space after the page number keeps page 1 from matching page 10.
 */
const inSteps = (steps: string) => `(async () => {
  ${UNTIL}
  const button = (name) => until(() => [...document.querySelectorAll('button:enabled')].find((one) => one.textContent === name))
  const drawn = (page) => until(() => document.querySelector('canvas[aria-label^="Page ' + page + ' "][aria-busy="false"]'))
  ;${steps}
})()`

/** The longest that the steps kept a timer of the page waiting, in milliseconds. */
const longestBlock = (steps: string) =>
  inSteps(`let [longest, last] = [0, performance.now()]
  const timer = setInterval(() => { longest = Math.max(longest, performance.now() - last); last = performance.now() })
  ;${steps}
  clearInterval(timer)
  return longest`)

/**
 * The pause lets the work of the page just left die down before the next job begins.
 */
const LEAVE = inSteps(`location.hash = '/faxes'; await new Promise((later) => setTimeout(later, 500))`)

/** The library as the build ships it, with the bytes already in the page. */
function bare(): string {
  // Built files have a changing part in their names, so they are found by their beginning. The
  // renderer must have been built, or reading the folder throws.
  const asset = (name: RegExp) => `/assets/${readdirSync('dist/renderer/assets').find((file) => name.test(file))}`
  // The bytes are copied for each run because pdf.js may hand their buffer to its worker, which
  // would leave nothing for the next one. The scale makes a page 612 units wide 520 pixels wide.
  return inSteps(`const { getDocument, GlobalWorkerOptions } = await import('${asset(/^pdf\.min-/)}')
  GlobalWorkerOptions.workerSrc = '${asset(/^pdf\.worker\.min-/)}'
  const task = getDocument({ data: window.benchPdf.slice(), useWasm: false, verbosity: 0 })
  const page = await (await task.promise).getPage(1)
  const canvas = document.body.appendChild(document.createElement('canvas'))
  const viewport = page.getViewport({ scale: 520 / 612 })
  Object.assign(canvas, { width: viewport.width, height: viewport.height })
  await page.render({ canvas, viewport }).promise
  await new Promise(requestAnimationFrame)
  canvas.remove()
  void task.destroy()`)
}

const measureAll = () =>
  withSignedIn(async (start, _folder, { world }) => {
    const { inPage, end } = start()
    try {
      await inPage(UNLOCK)
      while (!keyVersionOf(world, practiceId)) await wait(50)
      addFaxNumber(world, practiceId, '+15035550109', 'Main fax')
      const pdf = await pdfOf(Array.from({ length: PAGES }, () => 'scan'))
      const sent = { direction: 'outbound', status: 'delivered', cover_page: true, page_count: PAGES } as const
      const { id } = addFax(world, practiceId, { number: '+15035550111', pdf, ...sent }).row
      // Sent once, outside the timed jobs, so the bare library does not pay for the transfer. The
      // void keeps the array from being the script's result.
      await inPage(`void (window.benchPdf = Uint8Array.fromBase64('${pdf.toString('base64')}'))`)
      const open = `location.hash = '/faxes/${id}'; await drawn(1)`
      // Leaving is handed back as a function instead of being done in the job, so that it can be
      // kept apart from the work that is compared.
      const timed = (script: string) => async () => {
        await inPage(script)
        return () => inPage<void>(LEAVE)
      }
      await inPage(LEAVE)
      const [ours, library] = await sideBySide(25, timed(inSteps(open)), timed(bare()))
      // Opens the fax and turns to pages 2 to 10, each click waiting until the page before is
      // drawn. The fax stays open, which the first round of sending relies on.
      const drawing = await inPage<number>(
        longestBlock(`${open}
        for (let page = 2; page <= 10; page++) { document.querySelector('[aria-label="Next page"]').click(); await drawn(page) }`),
      )
      const sending: number[] = []
      // The dialog gets 1.5 seconds to prepare before the measuring starts, so the figure covers
      // only the time from the click on sending until the closing button can be used. Leaving and
      // opening again gives the next round a fresh dialog.
      for (let round = 0; round < 3; round += 1) {
        await inPage(
          inSteps(
            `(await button('Send again…')).click(); await button('Send fax'); await new Promise((later) => setTimeout(later, 1500))`,
          ),
        )
        sending.push(
          await inPage<number>(
            longestBlock(`(await button('Send fax')).click(); const close = await button('Close'); close.click()`),
          ),
        )
        await inPage(LEAVE)
        await inPage(inSteps(open))
      }
      // The first page is already a quotient of two times, while the other two are milliseconds
      // and become shares of the budget: a block of 60 ms gives 1.2 and fails.
      return { firstPage: ours / library, drawing: drawing / BUDGET_MS, sending: median(sending) / BUDGET_MS }
    } finally {
      await end()
    }
  })

const figure = figuresOf(measureAll)

export const ratios: Ratio[] = [
  { what: 'first page of a 40-page fax, against bare pdf.js', atMost: 1.3, measure: figure('firstPage') },
  { what: 'longest block of the page while drawing a fax, against 50 ms', atMost: 1, measure: figure('drawing') },
  {
    what: 'longest block of the page while sending 39 pages again, against 50 ms',
    atMost: 1,
    measure: figure('sending'),
  },
]
