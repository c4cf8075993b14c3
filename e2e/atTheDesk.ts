import type { Page } from 'playwright-core'
import { expect, onTestFinished, vi } from 'vitest'

import { currentVersion, keyOf } from '#standin/keyRecords.ts'
import { startStandin } from '#standin/standin.ts'

import { launchKivo } from './launch.ts'
import { signIn, type Kivo, type Service } from './signIn.ts'

const soon = { timeout: 15_000, interval: 50 }

/** A computer at the front desk that knows its lines and has read their feeds once. */
export async function atTheDesk(): Promise<{ service: Service; kivo: Kivo; page: Page }> {
  const service = await startStandin()
  onTestFinished(service.stop)
  const kivo = await launchKivo({ service })
  const page = await signIn(kivo)
  await vi.waitFor(() => {
    const lines = ['willow-front', 'willow-dana'].map((scope_id) =>
      keyOf(service.world, { scope_type: 'line', scope_id }),
    )
    expect(lines.map(currentVersion)).not.toContain(undefined)
  }, soon)
  await readFeeds(page)
  await vi.waitFor(() => expect(service.signal.listening()).toBe(1), soon)
  return { service, kivo, page }
}

/** As the screens do after each unlock. */
export async function readFeeds(page: Page): Promise<void> {
  await page.evaluate('kivo.lines.refresh()')
  await page.evaluate('kivo.lineSync.syncAll()')
}
