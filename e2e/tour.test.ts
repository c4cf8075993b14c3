// Opens every page and settings section of the lived-in practice. `npm run tour` keeps a picture of each.
import { writeFileSync } from 'node:fs'

import type { Page } from 'playwright-core'
import { expect, onTestFinished, test, vi } from 'vitest'

import { ITEMS, settingsPath } from '#renderer/account/settings/settingsCatalogue.ts'
import { visibleRoutes } from '#renderer/frame/shell/navRoutes.ts'
import { demoForm } from '#standin/demo/demoForms.ts'
import { DEMO } from '#standin/demo/demoPractice.ts'
import { DEMO_HOURS } from '#standin/demo/linesDemo.ts'
import { controlRecords } from '#standin/lineControls.ts'
import { addOddRecords } from '#standin/past/oddRecords.ts'
import { practiceDetailsOf } from '#standin/practice/practiceDetails.ts'

import { atTheDesk, readFeeds } from './support/atTheDesk.ts'
import { accessibilityFaults } from './support/axe.ts'
import { launchKivo } from './support/launch.ts'
import { nonsenseIn, settled } from './support/settled.ts'
import { signIn, unlock } from './support/signIn.ts'
import { run, serve, soon } from './support/steps.ts'

/**
 * Without this variable the pages are still opened and checked, and only the screenshots are left
 * out.
 */
const PICTURES = process.env.TOUR_PICTURES
/** The file of the picture in README. */
const FIRST_PAGE = process.env.FIRST_PAGE_PICTURE

/**
 * The line-only build gets neither the settings sections nor the pages of a line. The empty tab
 * stands for the line's own page, so the five tabs give `/lines/willow-dana`,
 * `/lines/willow-dana/texts` and so on. The Set drops a path that both the routes and the settings
 * catalogue give, which would otherwise be opened twice.
 */
function pathsOf(practiceBuild: boolean): string[] {
  const sections = practiceBuild ? ITEMS.map(({ key }) => settingsPath(key)) : []
  const tabs = ['', '/texts', '/ai', '/details', '/move']
  const line = practiceBuild ? tabs.map((tab) => `/lines/willow-dana${tab}`) : []
  return [...new Set([...visibleRoutes(true, practiceBuild).map(({ path }) => path), ...line, ...sections])]
}

/** Looks twice before it tells: a button that has just become usable is pale while its colour changes. */
async function lastingFaults(page: Page): Promise<string[]> {
  // A clean first look ends the check at once. Otherwise only the second look counts, so a fault
  // that is gone once the page has settled is not reported.
  if ((await accessibilityFaults(page)).length === 0) return []
  await settled(page)
  return accessibilityFaults(page)
}

// Faults are gathered in one list and compared at the end, so a single run names each path and
// colour scheme that fails instead of stopping at the first.
test.each(['practice', 'line-only'] as const)(
  'every page of the %s build opens without an error, a policy violation or an accessibility fault',
  async (build) => {
    const service = await serve({ livedIn: build === 'practice' })
    const kivo = await launchKivo({ service, build })
    const page = await signIn(kivo)
    await page.setViewportSize({ width: 1440, height: 900 })
    await page.getByRole('navigation').first().waitFor()
    if (build === 'practice') {
      // The odd records are added only once the service reports its past, and the lock and unlock
      // come after both.
      await vi.waitUntil(service.hasPast, soon)
      addOddRecords(service.world)
      // The screens read faxes and payments before the practice had any.
      await run(page, 'session.lockNow()')
      await unlock(page)
      await page.getByRole('button', { name: 'Payments', exact: true }).waitFor(soon)
    }
    await readFeeds(page)

    const faults: string[] = []
    // The two listeners below read this when an event arrives, so an error is filed under the path
    // that is open at that moment. It has to be set before the address changes.
    let at = ''
    page.on('pageerror', (error) => faults.push(`${at}: ${error.message}`))
    page.on('console', (message) => {
      if (message.text().includes('Content Security Policy')) faults.push(`${at}: ${message.text()}`)
    })

    // The id of this form is known only once the service runs, so its path is added here and not
    // in `pathsOf`.
    const builder =
      build === 'practice' ? [`/forms/my-forms/${demoForm(service.world, 'new-client-intake').form_id}`] : []
    for (const path of [...pathsOf(build === 'practice'), ...builder]) {
      at = path
      // Changing only the hash keeps the document loaded, so the session lasts from path to path.
      // `JSON.stringify` turns the path into a quoted string for the evaluated script.
      await page.evaluate(`location.hash = ${JSON.stringify(path)}`)
      for (const colorScheme of ['light', 'dark'] as const) {
        await page.emulateMedia({ colorScheme, reducedMotion: 'reduce' })
        const nonsense = nonsenseIn(await settled(page))
        faults.push(
          ...[...nonsense, ...(await lastingFaults(page))].map((fault) => `${path} (${colorScheme}): ${fault}`),
        )
        // `/lines/willow-dana/texts` becomes `lines-willow-dana-texts`, which holds no slash and
        // so needs no folder of its own.
        const name = path.slice(1).replaceAll(/\W+/g, '-')
        if (PICTURES) await page.screenshot({ path: `${PICTURES}/${build}/${name}.${colorScheme}.png` })
      }
    }
    expect(faults).toEqual([])
    // Their sheets come with the build: the page would stand still while it generates them.
    const generated = await page.locator('style').evaluateAll((sheets) => sheets.map(({ textContent }) => textContent))
    // The sheets are joined with line breaks and the `m` flag lets `^` match after each of them,
    // so a sheet is found wherever it stands in the list.
    expect(generated.join('\n')).not.toMatch(/^@layer antd.*\.ant-(btn|input|select|modal|dropdown)\{/m)
  },
)

/** Where it is between ten and eleven. */
function morningZone(): string {
  // Gives the offset from UTC, between -12 and 11, at which the hour is ten. At 14 UTC it is 32 %
  // 24 - 12 = -4, and at 23 UTC it is 23 - 12 = 11. The signs of the `Etc/GMT` zones are reversed,
  // so -4 becomes `Etc/GMT+4`.
  const ahead = ((46 - new Date().getUTCHours()) % 24) - 12
  return `Etc/GMT${ahead < 0 ? '+' : '-'}${Math.abs(ahead)}`
}

test.runIf(FIRST_PAGE)('the picture in README shows a morning, and cuts no row', async () => {
  const timezone = morningZone()
  // The same zone goes to this process, to the practice's details and to its opening hours below.
  // If one differed, the hours and the clock would disagree about the morning.
  vi.stubEnv('TZ', timezone)
  onTestFinished(() => void vi.unstubAllEnvs())
  const { service, page } = await atTheDesk({ livedIn: true }, ({ world }) => {
    practiceDetailsOf(world, DEMO.practiceId).timezone = timezone
  })
  controlRecords(service.world).hours[DEMO.practiceId] = { ...DEMO_HOURS, timezone }
  await run(page, 'session.lockNow()')
  await unlock(page)
  await page.getByRole('button', { name: 'Payments', exact: true }).waitFor(soon)

  const session = await page.context().newCDPSession(page)
  await session.send('Emulation.setScrollbarsHidden', { hidden: true })
  // `show` reads this object each time it runs, so a new height takes effect with the next call.
  const size = { width: 1024, height: 900 }
  const show = async () => {
    await session.send('Emulation.setDeviceMetricsOverride', { ...size, deviceScaleFactor: 2, mobile: false })
    await settled(page)
  }
  await show()
  const rows = page.getByRole('list', { name: 'Today' }).getByRole('listitem')
  const bottoms = await rows.evaluateAll((all) => all.map((row) => row.getBoundingClientRect().bottom))
  // Shortens the picture to the last row that fits whole. With rows ending at 780.4, 860.4 and
  // 940.4 and a height of 900, the result is 861. Rounding up keeps the last fraction of the row.
  size.height = Math.ceil(Math.max(...bottoms.filter((bottom) => bottom <= size.height)))
  await show()
  expect(size.height).toBeGreaterThan(600)
  // The page's own screenshot would go back to one dot a pixel.
  const { data } = await session.send('Page.captureScreenshot')
  writeFileSync(FIRST_PAGE ?? '', data, 'base64')
})
