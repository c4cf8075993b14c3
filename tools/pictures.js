// Makes the pictures that the screens load from the drawings in tools/pictures, in both schemes and densities, and takes
// the one in README. Run it after a change to a drawing, the palette or the first page. With names, it makes only these
// pictures: that of README is "today".
import { spawnSync } from 'node:child_process'
import { readdirSync, readFileSync, writeFileSync } from 'node:fs'

import { chromium } from 'playwright-core'
import sharp from 'sharp'

const DRAWINGS = 'tools/pictures'
const PICTURES = 'src/renderer/ui/pictures'

const asked = process.argv.slice(2)
const names = readdirSync(DRAWINGS)
  .filter((file) => file.endsWith('.svg'))
  .map((file) => file.replace('.svg', ''))
  .filter((name) => asked.length === 0 || asked.includes(name))
const styles = ['src/renderer/ui/theme/tokens.css', `${DRAWINGS}/tones.css`].map((file) => readFileSync(file, 'utf8'))

// Of flat colours a palette loses nothing that can be seen, and it makes the files eight times smaller.
const PALETTE = { palette: true, colours: 96, dither: 0 }
const WEBP = { lossless: true, effort: 6 }

const browser = await chromium.launch({ executablePath: '/usr/bin/chromium' })
for (const density of [2, 3]) {
  const page = await browser.newPage({ deviceScaleFactor: density })
  for (const scheme of ['light', 'dark'])
    for (const name of names) {
      const drawing = readFileSync(`${DRAWINGS}/${name}.svg`, 'utf8')
      const [width, height] = /viewBox="0 0 (\d+) (\d+)"/.exec(drawing).slice(1)
      const size = `svg{position:absolute;inset:0;width:${width}px;height:${height}px}`
      await page.setContent(`<html data-kivo-scheme="${scheme}"><style>${styles.join('')}${size}</style>${drawing}`)
      const shot = await page.locator('svg').screenshot({ omitBackground: true })
      const flat = await sharp(shot).png(PALETTE).toBuffer()
      await sharp(flat).webp(WEBP).toFile(`${PICTURES}/moment-${name}-${scheme}@${density}x.webp`)
    }
}
await browser.close()

if (asked.length === 0 || asked.includes('today')) {
  const file = 'docs/today.png'
  const env = { ...process.env, FIRST_PAGE_PICTURE: file }
  const { status } = spawnSync('npx', ['vitest', 'run', '--project=e2e', 'e2e/tour.test.ts', '-t', 'README'], {
    stdio: 'inherit',
    env,
  })
  if (status === 0) writeFileSync(file, await sharp(readFileSync(file)).png(PALETTE).toBuffer())
  process.exitCode = status ?? 1
}
