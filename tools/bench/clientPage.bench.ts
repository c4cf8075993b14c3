import { execFileSync } from 'node:child_process'

import { chromium } from 'playwright-core'

import { publish } from '#e2e/support/clientForms.ts'
import { buildElement } from '#shared/formspec/elementTypes.ts'
import { startStandin } from '#standin/standin.ts'

import type { Ratio } from './measure.ts'

const TYPES = ['text', 'radio', 'email', 'checkbox_group', 'address', 'textarea'] as const

/** Types into the focused box, and gives the median time until each letter has been painted. */
const TYPE = `(async () => {
  const times = []
  for (const letter of 'a longer answer, typed letter by letter') {
    const start = performance.now()
    document.execCommand('insertText', false, letter)
    await new Promise((painted) => requestAnimationFrame(() => setTimeout(painted)))
    times.push(performance.now() - start)
  }
  return times.toSorted((a, b) => a - b)[times.length >> 1]
})()`

/** The worst case: every other question has a rule on the box typed into, and the messages follow each letter. */
async function typing(): Promise<number> {
  // Runs to its end first and throws if the build fails, before there is a service or browser to
  // close.
  execFileSync(process.execPath, ['tools/build.js', 'clientPage'])
  const service = await startStandin()
  const browser = await chromium.launch({ executablePath: '/usr/bin/chromium', args: ['--no-sandbox'] })
  try {
    const visibility = { when: { field: 'q0', op: 'not_equals', value: 'none' } } as const
    // The types repeat every six, so q0 is a text box. The odd questions, 150 of them, depend on
    // its value.
    const questions = Array.from({ length: 300 }, (_, index) => ({
      ...buildElement(TYPES[index % TYPES.length] ?? 'text', { id: `q${index}`, required: true }),
      ...(index % 2 === 1 && { visibility }),
    }))
    const page = await browser.newPage({ viewport: { width: 360, height: 740 } })
    await page.goto(publish(service.world, questions).hosted)
    // Submitting the empty form brings out the messages of the required questions, which then
    // stand while the letters are typed.
    await page.getByRole('button', { name: 'Submit' }).click()
    await page.getByText('This field is required.').first().waitFor()
    await page.getByRole('textbox').first().focus()
    return await page.evaluate<number>(TYPE)
  } finally {
    await browser.close()
    await service.stop()
  }
}

export const ratios: Ratio[] = [
  { what: 'milliseconds until a letter shows in a form of 300 questions', atMost: 50, measure: typing },
]
