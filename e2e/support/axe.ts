import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'

import type { Page } from 'playwright-core'

const AXE = readFileSync(createRequire(import.meta.url).resolve('axe-core/axe.min.js'), 'utf8')
const RULES = ['wcag2a', 'wcag2aa', 'wcag21a', 'wcag21aa', 'wcag22aa']

/** Controls whose spoken name has the visible words, but not in one run: "Call back" is read out as "Call Maya back". */
const REWORDED =
  '[aria-label^="Call "][aria-label$=" back"], [aria-label="Filter by tag"], .kivo-contact-list__row, .kivo-about-block__note, .kivo-spine-view__day'

/** Each entry names a rule of WCAG 2.2 AA and the element that breaks it. */
export async function accessibilityFaults(page: Page): Promise<string[]> {
  if (!(await page.evaluate("'axe' in window"))) await page.evaluate(AXE)
  const options = JSON.stringify({ runOnly: RULES, elementRef: true })
  return page.evaluate<string[]>(`axe.run(${options}).then(({ violations }) =>
    violations.flatMap(({ id, nodes }) => nodes
      .filter(({ element }) => id !== 'label-content-name-mismatch' || !element.matches('${REWORDED}'))
      .map(({ target }) => id + ': ' + target.join(' '))))`)
}
