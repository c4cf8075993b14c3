import type { Page } from 'playwright-core'
import { expect, vi } from 'vitest'

import { currentVersion, keyOf } from '#standin/keyRecords.ts'
import type { StandinOptions } from '#standin/standin.ts'

import { launchKivo, launchMainProcess } from './launch.ts'
import { signIn, type Kivo } from './signIn.ts'
import { run, serve, soon, type Service } from './steps.ts'

/**
 * A computer at the front desk that knows its lines and has read their feeds once. `prepare` runs before the sign-in.
 * A test that looks at no page needs no screens, and starts in a third of the time.
 */
export async function atTheDesk(
  { hasScreens = true, ...options }: StandinOptions & { hasScreens?: boolean } = {},
  prepare: (service: Service) => void = () => {},
): Promise<{ service: Service; kivo: Kivo; page: Page }> {
  const service = await serve(options)
  prepare(service)
  const kivo = await (hasScreens ? launchKivo : launchMainProcess)({ service })
  const page = await signIn(kivo)
  await vi.waitFor(() => {
    const lines = ['willow-front', 'willow-dana'].map((scope_id) =>
      keyOf(service.world, { scope_type: 'line', scope_id }),
    )
    expect(lines.map(currentVersion)).not.toContain(undefined)
  }, soon)
  await vi.waitUntil(service.hasPast, soon)
  await readFeeds(page)
  await vi.waitFor(() => expect(service.signal.listening()).toBe(1), soon)
  return { service, kivo, page }
}

/** As the screens do after each unlock. */
export async function readFeeds(page: Page): Promise<void> {
  await run(page, 'lines.refresh()')
  await run(page, 'lineSync.syncAll()')
}
