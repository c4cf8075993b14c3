// The e-mail editor in the real application, with an e-mail of 60 blocks that is as long as the service takes.
import { DEMO } from '#standin/demo/demoPractice.ts'
import { emailContentOf } from '#standin/email/emailContentRecords.ts'
import { emailOf } from '#standin/email/emailRecords.ts'

import { FRAME_MS, type Ratio } from './measure.ts'
import { UNLOCK, UNTIL } from './pageSteps.ts'
import { withSignedIn } from './startedKivo.ts'

/**
 * The text comes to 4,900 characters in the first block and 900 in each of the other 59, 58,000 in
 * all; the structure around it adds the rest of the size.
 */
const BLOCKS = 60
/** One block is full; with it the e-mail has just under 64 KB. */
const wordsOf = (place: number) => 'word '.repeat(place === 0 ? 980 : 180)

/**
 * The lines that begin with a bracket need their leading semicolon, or they would be read as a
 * call on the line before. The two seconds at the end keep the work of opening the editor out of
 * the first letters measured.
 */
const OPEN = `(async () => {
  ${UNTIL}
  dispatchEvent(new CustomEvent('kivo-navigate', { detail: '/settings?tab=email-templates' }))
  const named = (name) => [...document.querySelectorAll('button')].find(({ textContent }) => textContent === name)
  ;(await until(() => named('After your session'))).click()
  ;(await until(() => document.querySelector('.kivo-block-item'))).click()
  await until(() => document.querySelector('.kivo-marks-box textarea'))
  await new Promise((later) => setTimeout(later, 2000))
})()`

/** How much longer a letter takes to show in the open block than in a bare field, in milliseconds. */
const TYPING = `(async () => {
  const own = document.querySelector('.kivo-marks-box textarea')
  const bare = document.body.appendChild(document.createElement('textarea'))
  bare.style.cssText = 'position: fixed; top: 0'
  bare.value = own.value
  const extra = []
  for (let round = 0; round < 41; round++) {
    const times = []
    for (const field of [own, bare]) {
      field.focus()
      await new Promise(requestAnimationFrame)
      await new Promise(requestAnimationFrame)
      const start = performance.now()
      document.execCommand('insertText', false, 'a')
      // Resolves once the frame that is being prepared has been laid out and painted.
      await new Promise((done) => setTimeout(done))
      times.push(performance.now() - start)
    }
    extra.push(times[0] - times[1])
  }
  bare.remove()
  return extra.toSorted((a, b) => a - b)[20]
})()`

const typing = () =>
  withSignedIn(async (start, _folder, { world }) => {
    // Offered and given an address before the start, so the application meets the e-mail settings
    // in this state from its first request.
    Object.assign(emailOf(world, DEMO.practiceId), { offered: true, address: 'willow@mail.kivo.example' })
    const template = emailContentOf(world, DEMO.practiceId).templates.find(({ id }) => id === 'after_session')
    const blocks = Array.from({ length: BLOCKS }, (_, place) => ({
      type: 'text',
      text: [{ t: 'text', value: wordsOf(place) }],
    }))
    // Replaces the whole spec, so that these blocks are the template's only content and the size
    // does not depend on what the demo practice had in it.
    Object.assign(template ?? {}, { spec: { v: 1, style: { font: 'sans', logo: true }, blocks } })
    const { inPage, end } = start()
    try {
      await inPage(UNLOCK)
      // Has to finish first, since TYPING takes the textarea at once without waiting for it. It
      // also copies that textarea's text into the bare field, so both fields lay out the same
      // amount.
      await inPage(OPEN)
      // The script gives the median of 41 differences. A result of 0.5 is a letter that shows half
      // a frame later than in the bare field, and a negative one means it came sooner.
      return (await inPage<number>(TYPING)) / FRAME_MS
    } finally {
      await end()
    }
  })

export const ratios: Ratio[] = [
  {
    what: 'frames by which a letter shows later than in a bare field, in an email at its limit',
    atMost: 1,
    measure: typing,
  },
]
