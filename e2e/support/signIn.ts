/*
 * Takes a person through the sign-in, from starting the flow over the bridge and posting the form
 * to the portal until the application reports success, and types the password at the lock screen.
 */
import type { Page } from 'playwright-core'
import { vi } from 'vitest'

import type { launchKivo } from './launch.ts'
import { onPortal, PASSWORD } from './portal.ts'
import { run, soon } from './steps.ts'

export type Kivo = Awaited<ReturnType<typeof launchKivo>>

export interface WhoSignsIn {
  email?: string
  password?: string
  practice?: string
}

/** Signs a person in as the start page does, over the bridge. */
export async function signIn(
  { desk, screen }: Pick<Kivo, 'screen'> & { desk: Pick<Kivo['desk'], 'recorded'> },
  { email = 'dana@example.com', password = PASSWORD, practice = 'willow' }: WhoSignsIn = {},
): Promise<Page> {
  const page = await screen()
  const { opened } = await desk.recorded()
  await run(page, 'auth.startFlow()')
  // The list from before the start tells where the new address must be: after two earlier ones, it
  // is at index 2.
  const portal = (await desk.recorded()).opened[opened.length]
  if (!portal) throw new Error('Kivo opened no portal')
  await onPortal(portal, { email, password, practice })
  await vi.waitFor(async () => {
    const { status, error } = await run<{ status: string; error?: string }>(page, 'auth.getFlowStatus()')
    // Throwing makes waitFor ask again; the last status and error show up if time runs out.
    if (status !== 'authorized') throw new Error(`The sign-in is ${status} ${error ?? ''}`)
  }, soon)
  return screen()
}

/** At the lock screen, as a person does. */
export async function unlock(page: Page, password = PASSWORD): Promise<void> {
  await page.getByPlaceholder('Password').fill(password, soon)
  await page.keyboard.press('Enter')
}
