/*
 * Drives the real screens from a fresh computer to the open shell, and then through restarts, an
 * outage, locks and the linking of further computers. `start` launches the computers on one shared
 * service, `signInByHand` takes one through the browser sign-in and hands back its page, and
 * `shell` finds the element that shows the application is open. After a restart the page has to be
 * fetched anew with `screen()`, because the old one went with the killed browser.
 */
import { execFileSync } from 'node:child_process'

import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'

import type { PendingLinkRequest } from '#shared/account/deviceLinks.ts'

import { launchKivo } from './support/launch.ts'
import { onPortal, PASSWORD } from './support/portal.ts'
import { type Kivo, unlock } from './support/signIn.ts'
import { run, serve } from './support/steps.ts'

/** The sidebar shows the person's name at the bottom. */
const shell = (page: Page) => page.getByRole('button', { name: 'Dana Reyes' })

async function start(computers = 1) {
  const service = await serve()
  const started = await Promise.all(Array.from({ length: computers }, () => launchKivo({ service })))
  return { service, started, kivo: started[0] as Kivo }
}

/** Signs in as a person does: by the button, and in the browser that it opens. */
async function signInByHand({ desk, screen }: Kivo): Promise<Page> {
  const page = await screen()
  await page.getByRole('button', { name: 'I already have an account' }).click()
  await page.getByText('Waiting for your browser…').waitFor()
  // Read only after the waiting text shows, when the address has been opened; the last entry
  // belongs to this sign-in.
  const portal = (await desk.recorded()).opened.at(-1) ?? ''
  await onPortal(portal, { email: 'dana@example.com', password: PASSWORD, practice: 'willow' })
  return page
}

/** The page's accessibility tree as a screen reader sees it. */
async function spokenIn(page: Page): Promise<string> {
  const client = await page.context().newCDPSession(page)
  const { nodes } = await client.send('Accessibility.getFullAXTree')
  // Ignored nodes are in the protocol's answer although a screen reader skips them, so they are
  // dropped. A node without a name adds just a blank line.
  return nodes.flatMap((node) => (node.ignored ? [] : String(node.name?.value ?? ''))).join('\n')
}

test('a browser sign-in opens the shell; later the password does, also after an outage, but not after the session ended', async () => {
  const { service, kivo } = await start()
  await shell(await signInByHand(kivo)).waitFor()

  await kivo.killApplication()
  // Noted before the service closes, since the application goes on calling the same origin and the
  // service must return on that port.
  const port = Number(new URL(service.origin).port)
  await service.router.close()
  await kivo.startAgain()
  const page = await kivo.screen()
  await page.getByText('Service temporarily unavailable').waitFor()
  await service.router.listen(port)
  // Only the server went away, not the network, so the browser fires no such event by itself.
  await page.evaluate(`dispatchEvent(new Event('online'))`)

  await unlock(page, 'not my password')
  await page.getByText('(4 tries left)').waitFor()
  await unlock(page)
  await shell(page).waitFor()
  expect(await run(page, 'lineKeys.isUnlocked()')).toBe(true)

  await kivo.killApplication()
  await kivo.startAgain()
  const morning = await kivo.screen()
  await morning.getByPlaceholder('Password').fill(PASSWORD)
  // The sessions end after the password is typed but before it is sent, so the unlock itself has
  // to discover it. Even the right password then leads back to the first screen.
  for (const session of service.world.records.sessions) session.ended = { code: 'AUTH_EXPIRED' }
  await morning.keyboard.press('Enter')
  await morning.getByText('Get started with Kivo').waitFor()
})

test('a new computer waits for another one’s approval, or takes the recovery code', async () => {
  const { started } = await start(3)
  const [first, second, third] = started as [Kivo, Kivo, Kivo]
  const one = await signInByHand(first)
  await shell(one).waitFor()
  const { codes } = await one.evaluate<{ codes: [string] }>('kivo.recoveryCodes.regenerate()')

  const two = await signInByHand(second)
  // The request has to exist before the first computer lists what is pending.
  await two.getByText('Waiting for approval…').waitFor()
  const [asking] = await one.evaluate<PendingLinkRequest[]>('kivo.deviceLinks.listPending()')
  // The screen shows the code in two groups: 482913 would read "482 913".
  const code = `${asking?.verification_code.slice(0, 3)} ${asking?.verification_code.slice(3)}`
  await two.getByText(code).waitFor()
  await one.evaluate(`kivo.deviceLinks.approve('${asking?.request_id}', ['willow-front', 'willow-dana'])`)
  await shell(two).waitFor()

  const three = await signInByHand(third)
  await three.getByRole('button', { name: 'I don’t have my other device' }).click()
  // Typed in small letters, so the field must not depend on the case.
  await three.getByLabel('Recovery code').fill(codes[0].toLowerCase())
  await three.getByRole('button', { name: 'Link this computer' }).click()
  await three.getByText('stay linked and keep working').waitFor()
  // The first press only brings up the notice about what stays linked; this second one confirms.
  await three.getByRole('button', { name: 'Link this computer' }).click()
  await shell(three).waitFor()
  expect(await three.evaluate('kivo.deviceLinks.approvalStatus()')).toMatchObject({ required: false })
})

test('a locked computer gives nothing to the keyboard, a screen reader or a printer, and drafts stay only for an ended sign-in', async () => {
  const { kivo } = await start()
  const page = await signInByHand(kivo)
  await shell(page).waitFor()
  const drafts = () =>
    page.evaluate<number>(`Object.keys(sessionStorage).filter((key) => key.startsWith('draft::')).length`)
  const write = () => page.evaluate(`sessionStorage.setItem('draft::sms::1', 'Hello')`)
  const open = async () => {
    await page.getByPlaceholder('Enter your password').fill(PASSWORD)
    await page.keyboard.press('Enter')
    // Waits until the lock screen has left the page, so the next step can't act on a page that is
    // still covered.
    await page.getByText('Kivo is locked').waitFor({ state: 'detached' })
  }

  await page.getByRole('button', { name: 'Help' }).click()
  await page.getByRole('button', { name: 'Write email' }).click()
  await page.getByRole('dialog').waitFor()
  await write()
  await kivo.desk.tell('lock-screen')
  await page.getByText('Kivo is locked').waitFor()
  // A lock that comes from the desktop discards the draft, whereas the one by `session.lockNow()`
  // below keeps it.
  expect(await drafts()).toBe(0)
  for (let presses = 0; presses < 12; presses += 1) {
    await page.keyboard.press('Tab')
    // The dialog opened before the lock lives outside the lock screen, and repeated Tab presses
    // must not carry the focus into an overlay.
    expect(await page.evaluate(`!!document.activeElement.closest('.kivo-overlay-host')`)).toBe(false)
  }
  const spoken = await spokenIn(page)
  // Shows that the tree was really read; an empty one would pass the next check as well.
  expect(spoken).toContain('Enter your password')
  expect(spoken).not.toMatch(/Today|Contact support/)
  // Printing uses the page's print styles, so what the lock hides on the screen could still come
  // out on paper. The two dashes make pdftotext read from stdin and write to stdout.
  const printed = execFileSync('pdftotext', ['-', '-'], { input: await page.pdf({ printBackground: true }) }).toString()
  expect(printed).toContain('Kivo is locked')
  expect(printed).not.toMatch(/Today|Willow Counseling/)
  await open()

  await write()
  await run(page, 'session.lockNow()')
  await page.getByText('Kivo is locked').waitFor()
  await open()
  expect(await drafts()).toBe(1)
})
