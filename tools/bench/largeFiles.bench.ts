// Files as large as people send them, in the page that also carries the calls.
import { randomBytes } from 'node:crypto'
import { setTimeout as wait } from 'node:timers/promises'

import sharp from 'sharp'

import { DEMO } from '#standin/demo/demoPractice.ts'
import { addFax } from '#standin/fax/carrier.ts'
import { addFaxNumber, keyVersionOf } from '#standin/fax/faxRecords.ts'
import { playSecureChat } from '#standin/messages/secureClient.ts'

import { figuresOf, median, type Ratio } from './measure.ts'
import { HELPERS } from './messagesPage.bench.ts'
import { UNLOCK } from './pageSteps.ts'
import { withSignedIn } from './startedKivo.ts'

const { practiceId } = DEMO
/**
 * One round more than this is run and the first is dropped, so the median is the fourth of seven
 * sorted figures.
 */
const ROUNDS = 7
const SCANS = 5
const PHOTO = { width: 2700, height: 2025 }

/** Noise hardly shrinks, so the file's size follows from the number of pixels. */
const noise = (width: number, height: number) =>
  sharp(randomBytes(width * height * 3), { raw: { width, height, channels: 3 } })
    .jpeg({ quality: 90 })
    .toBuffer()

/** Five colour scans, 9 MB together. */
async function largePdf(): Promise<Buffer> {
  // Each page gets freshly made noise, so no scan repeats another. The image is stretched to fill
  // the 612 by 792 points of the page.
  const { PDFDocument } = await import('@cantoo/pdf-lib')
  const pdf = await PDFDocument.create()
  for (let at = 0; at < SCANS; at += 1) {
    const scan = await pdf.embedJpg(await noise(1275, 1700))
    pdf.addPage([612, 792]).drawImage(scan, { x: 0, y: 0, width: 612, height: 792 })
  }
  return Buffer.from(await pdf.save())
}

/**
 * Gives one pair of figures from a single run of the application, with a fax and a photo opened in
 * turn in every round.
 */
const measureAll = () =>
  withSignedIn(async (start, _folder, { world }) => {
    const { inPage, end } = start()
    // The script in open is a comma expression: it changes the hash and yields the promise of
    // until, which is then awaited. The 300 ms afterwards let the page's timer run again, since it
    // notes a block only once the block is over.
    const longestBlock = (open: string) =>
      inPage<number>(`(async () => {
        longestBlock = 0
        await (${open})
        await new Promise((later) => setTimeout(later, 300))
        return longestBlock
      })()`)
    try {
      // Has to come first, because it puts until and longestBlock on window, where the scripts
      // below look for them. Later steps change only the hash, so both stay.
      await inPage(HELPERS)
      await inPage(UNLOCK)
      while (!keyVersionOf(world, practiceId)) await wait(50)
      addFaxNumber(world, practiceId, '+15035550109', 'Main fax')
      const pdf = await largePdf()
      const photo = await noise(PHOTO.width, PHOTO.height)

      const blocks: { fax: number; photo: number }[] = []
      // Round 0 is included, which makes eight rounds.
      for (let round = 0; round <= ROUNDS; round += 1) {
        // Every round opens a new fax and a new chat, so neither has been on screen before. The
        // round is the last digit of the chat's phone number, which keeps its length up to round
        // 9.
        const { id } = addFax(world, practiceId, { number: '+15035550111', pdf, page_count: SCANS }).row
        const chat = await inPage<{ session_id: string; invite_url: string }>(
          `kivo.secureChat.createSession('willow-front', '+1503555014${round}')`,
        )
        playSecureChat(world, chat.invite_url).sendPhoto(photo, PHOTO)
        await inPage(`void (location.hash = '/faxes')`)
        // What the arrival of the fax and the photo sets off in these two seconds happens before
        // longestBlock is set back to 0.
        await wait(2000)
        const ofFax = await longestBlock(`location.hash = '/faxes/${id}',
          until(() => document.querySelector('canvas[aria-label^="Page 1 "][aria-busy="false"]'))`)
        await inPage(`void (location.hash = '/messages')`)
        await wait(1000)
        const ofPhoto = await longestBlock(`location.hash = '/messages/secure/${chat.session_id}',
          until(() => document.querySelector('.kivo-secure-image--ready img')?.complete)`)
        // The first round also loads the pages.
        if (round > 0) blocks.push({ fax: ofFax, photo: ofPhoto })
      }
      // The two medians are taken separately and may come from different rounds.
      return { fax: median(blocks.map(({ fax }) => fax)), photo: median(blocks.map((one) => one.photo)) }
    } finally {
      await end()
    }
  })

/**
 * Both ratios draw on the same run, which starts when the first of them is measured.
 */
const figure = figuresOf(measureAll)

export const ratios: Ratio[] = [
  { what: 'longest block of the page while a fax of 9 MB opens, in ms', atMost: 50, measure: figure('fax') },
  {
    what: 'longest block of the page while a secure photo of 4.5 MB shows, in ms',
    atMost: 50,
    measure: figure('photo'),
  },
]
