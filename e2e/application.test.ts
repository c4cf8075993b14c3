import { expect, test, vi } from 'vitest'

import { launchKivo } from './support/launch.ts'
import { signIn } from './support/signIn.ts'
import { serve, soon } from './support/steps.ts'

test('the application opens its window and its tray, and a closed window returns from there', async () => {
  const service = await serve()
  const { desk, screen } = await launchKivo({ service })
  const page = await screen()
  expect(await page.evaluate('Object.keys(kivo).length')).toBeGreaterThan(70)

  // The close isn't awaited, since the window only hides. The page object stays usable, and the
  // next test even waits on it for the new address.
  void page.close({ runBeforeUnload: true })
  await vi.waitFor(async () => expect(await desk.windows()).toMatchObject([{ role: 'main', visible: false }]), soon)
  await desk.clickTray('Open Kivo')
  expect(await desk.windows()).toMatchObject([{ role: 'main', visible: true }])
})

test('a link opens its page in the application that runs, hidden or not', async () => {
  const service = await serve()
  const kivo = await launchKivo({ service })
  const page = await signIn(kivo)
  await page.getByRole('complementary', { name: 'Main' }).waitFor()
  void page.close({ runBeforeUnload: true })
  await vi.waitFor(async () => expect(await kivo.desk.windows()).toMatchObject([{ visible: false }]), soon)

  // The second start ends with exit code 0, while the first one shows the page.
  expect(await kivo.launchBeside('kivo://settings/team')).toBe(0)
  await page.waitForURL(/#\/settings$/)
  expect(await kivo.desk.windows()).toMatchObject([{ role: 'main', visible: true }])
})
