import type { Page } from 'playwright-core'
import { onTestFinished } from 'vitest'

import { startStandin, type StandinOptions } from '#standin/standin.ts'

export type Service = Awaited<ReturnType<typeof startStandin>>

/** For what happens by itself. Only a failing test waits this long: on a busy machine a page alone can take 20 seconds. */
export const soon = { timeout: 120_000, interval: 50 }

/** A service of the test's own. */
export async function serve(options?: StandinOptions): Promise<Service> {
  const service = await startStandin({ tidy: false, ...options })
  onTestFinished(service.stop)
  return service
}

/** What comes into a list of the stand-in from now on. */
export function newIn<T>(list: () => readonly T[]): () => T[] {
  const before = new Set(list())
  return () => list().filter((one) => !before.has(one))
}

/** Calls the bridge as the screens do: `run(page, 'people.list()')`. */
export const run = <T>(page: Page, call: string): Promise<T> => page.evaluate<T>(`kivo.${call}`)

/** Opens a path, as a link or a notice does. */
export async function go(page: Page, path: string): Promise<void> {
  // The first page may still be loading, and would then be taken for the one that was asked for.
  const shown = '.kivo-shell__main > :not(.kivo-shell__waiting)'
  const before = await page.waitForSelector(shown, { state: 'attached', timeout: 10_000 }).catch(() => null)
  const addresses = await page.evaluate<string[]>(`(async () => {
    const from = location.hash
    dispatchEvent(new CustomEvent('kivo-navigate', { detail: '${path}' }))
    await new Promise((done) => setTimeout(done))
    return [from, location.hash]
  })()`)
  const [from, to] = addresses.map((hash) => /^#\/(forms\/[\w-]+|[\w-]+)/.exec(hash)?.[1] ?? 'dashboard')
  // The page before stays until the next one has loaded, and a click on what both have would be lost with it.
  if (from !== to) await before?.waitForElementState('hidden')
}

export const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true })

/** Tab must lead to the control in at most so many steps. */
export async function tabTo(page: Page, name: string | RegExp, most: number) {
  const reached = page.getByRole('button', { name }).and(page.locator(':focus'))
  for (let steps = 0; steps < most; steps += 1) {
    await page.keyboard.press('Tab')
    if ((await reached.count()) > 0) return
  }
  throw new Error(`${most} steps don’t lead to ${name}`)
}
