/*
 * Builds the gallery, serves it locally and scrolls the same long list in two browser pages, one
 * with 10,000 rows and one with 100. A round divides the longest frame of the first by that of the
 * second, so the computer's own speed largely cancels out. The build has to finish before the
 * preview starts, because the preview serves what the build left in outDir.
 */
import { execFile } from 'node:child_process'
import { resolve } from 'node:path'
import { promisify } from 'node:util'

import { chromium, type Page } from 'playwright-core'
import { preview } from 'vite'

import type { Ratio } from './measure.ts'

const ROUNDS = 5
const configFile = resolve('tools/gallery/vite.config.ts')
const outDir = resolve('dist/gallery')

/** Scrolls a screenful for each frame and gives the longest frame, in milliseconds. */
const SCROLL = `(async () => {
  const box = document.querySelector('.gallery-long')
  let [longest, last, step] = [0, performance.now(), box.clientHeight]
  for (let frame = 0; frame < 60; frame++) {
    box.scrollTop += step
    if (box.scrollTop === 0 || box.scrollTop + box.clientHeight >= box.scrollHeight - 1) step = -step
    await new Promise(requestAnimationFrame)
    const now = performance.now()
    longest = Math.max(longest, now - last)
    last = now
  }
  return longest
})()`

async function scrolling(): Promise<number> {
  const args = ['vite', 'build', '--config', configFile, '--outDir', outDir, '--emptyOutDir', '--logLevel', 'error']
  await promisify(execFile)('npx', args)
  const server = await preview({ configFile, build: { outDir }, preview: { port: 0, host: '127.0.0.1' } })
  const browser = await chromium.launch({ executablePath: '/usr/bin/chromium', args: ['--no-sandbox'] })
  try {
    const pages: Page[] = []
    // The order matters: longest[0] belongs to 10,000 rows and longest[1] to 100.
    for (const rows of [10_000, 100]) {
      const page = await browser.newPage({ viewport: { width: 1400, height: 900 } })
      await page.goto(`${server.resolvedUrls?.local[0]}?only=long&rows=${rows}`)
      await page.getByRole('list', { name: 'Calls' }).first().waitFor()
      pages.push(page)
    }
    const ratios: number[] = []
    // Six rounds run, 0 to 5, and five ratios remain.
    for (let round = 0; round <= ROUNDS; round++) {
      const longest: number[] = []
      for (const page of pages) {
        // A page in the background gets few animation frames or none, and SCROLL waits for one in
        // each step.
        await page.bringToFront()
        longest.push(await page.evaluate<number>(SCROLL))
      }
      // The first round only warms up.
      if (round > 0) ratios.push((longest[0] ?? 0) / (longest[1] ?? 1))
    }
    // Of five sorted ratios, index 2 is the median.
    return ratios.toSorted((a, b) => a - b)[Math.floor(ROUNDS / 2)] ?? 0
  } finally {
    await browser.close()
    await server.close()
  }
}

export const ratios: Ratio[] = [
  { what: 'longest frame while scrolling 10,000 rows, against 100 rows', atMost: 4, measure: scrolling },
]
