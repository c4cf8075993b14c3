// Saves a picture of every page, light and dark, in dist/tour, and one contact sheet for each build.
import { spawnSync } from 'node:child_process'
import { existsSync, readdirSync, rmSync } from 'node:fs'
import { join } from 'node:path'

import { setUp } from './setUp.js'

const FOLDER = 'dist/tour'
const COLUMNS = 4
const CELL = { width: 720, height: 450 }
const GAP = 16

setUp(['chromium', 'dbus', 'gnome-keyring'])
/**
 * Imported here because a static import would load before setUp has run.
 */
const { default: sharp } = await import('sharp')

// Pictures left from an earlier run would otherwise end up in the new contact sheets.
rmSync(FOLDER, { recursive: true, force: true })
const { status } = spawnSync('npx', ['vitest', 'run', '--project=e2e', 'e2e/tour.test.ts', ...process.argv.slice(2)], {
  stdio: 'inherit',
  // In the zone of the demo practice, as its computers are.
  env: { TZ: 'America/Los_Angeles', ...process.env, TOUR_PICTURES: FOLDER },
})
// The folder is listed once, before the first sheet is saved into it, so no sheet is taken for a
// build. A failed run still gets sheets of what it saved.
for (const build of existsSync(FOLDER) ? readdirSync(FOLDER) : []) await writeContactSheet(join(FOLDER, build))
// The status is null if the run was killed or couldn't start, which counts as failure.
process.exitCode = status ?? 1

async function writeContactSheet(folder) {
  // Cells fill row by row: index 5 is column 1 of row 1, at left 16 + 736 = 752 and top 16 + 466 =
  // 482.
  const cells = await Promise.all(
    readdirSync(folder).map(async (name, index) => ({
      input: await sharp(join(folder, name)).resize(CELL).toBuffer(),
      left: GAP + (index % COLUMNS) * (CELL.width + GAP),
      top: GAP + Math.floor(index / COLUMNS) * (CELL.height + GAP),
    })),
  )
  const width = GAP + COLUMNS * (CELL.width + GAP)
  const height = GAP + Math.ceil(cells.length / COLUMNS) * (CELL.height + GAP)
  await sharp({ create: { width, height, channels: 3, background: '#808a89' } })
    .composite(cells)
    .toFile(`${folder}.png`)
  console.log(`${folder}.png shows the ${cells.length} pictures in ${folder}.`)
}
