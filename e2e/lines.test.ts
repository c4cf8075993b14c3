import type { Page } from 'playwright-core'
import { expect, test, vi } from 'vitest'

import type { OwnLinkRequest } from '#shared/account/deviceLinks.ts'
import type { DecryptedMessage } from '#shared/messages/messages.ts'
import { textFromClient } from '#standin/messages.ts'

import { atTheDesk, readFeeds } from './support/atTheDesk.ts'
import { launchMainProcess } from './support/launch.ts'
import { signIn, unlock, type Kivo } from './support/signIn.ts'
import { run, soon } from './support/steps.ts'

const FRONT = 'willow-front'
const MAYA = '+15035550142'

/**
 * A thread's id is the line's id and the client's number joined by '::'. The bodies keep the order
 * of the list, so comparisons also check the order of the texts.
 */
async function textsOfMaya(page: Page): Promise<string[]> {
  const thread = await run<DecryptedMessage[]>(page, `messages.listDecrypted('${FRONT}::${MAYA}')`)
  return thread.map(({ body }) => body)
}

const noticesOf = async (kivo: Kivo) => (await kivo.desk.recorded()).notices.map(({ title, body }) => [title, body])

test('a colleague’s 911 call is announced whatever is muted, except on the computer that placed it', async () => {
  const { service, kivo, page } = await atTheDesk()
  // Everything that could silence a notice is set at once: notices off, quiet hours from 00:00 to
  // 23:59, the line switched off and names hidden.
  const quiet = { enabled: true, start: '00:00', end: '23:59' }
  const muted = { enabled: false, quiet, lines_off: [FRONT], show_names: false }
  await run(page, `computerPrefs.update(${JSON.stringify({ notifications: muted })})`)
  // The listener must be in place before anything is sent, as it collects only what comes
  // afterwards.
  await page.evaluate('window.heard = []; void kivo.signal.onEnvelope((event) => window.heard.push(event))')

  const call = { type: 'envelope:new', content_type: 'emergency_alert', code: '911', line_id: FRONT }
  const deviceId = service.world.records.devices[0]?.deviceId
  // The two calls differ in who placed them and on which device. This one carries the computer's
  // own device id, so it must stay unannounced here.
  service.signal.send({ ...call, envelope_id: 'own', device_id: deviceId, by_sub: 'kivo:dana' }, {})
  service.signal.send({ ...call, envelope_id: 'theirs', device_id: 'phone', by_sub: 'kivo:sam' }, {})
  // Sent last as a marker: once it is readable, the calls before it have had their chance to be
  // announced. It must raise no notice itself, which shows that the muting works.
  textFromClient(service.world, FRONT, { from: MAYA, body: 'Hello' })
  await vi.waitFor(async () => expect(await textsOfMaya(page)).toEqual(['Hello']), soon)
  expect(await noticesOf(kivo)).toEqual([['911 call', 'Sam Okafor on Front desk called 911']])
  const alarm = { type: 'emergency-alert', lineId: FRONT, code: '911', bySub: 'kivo:sam', envelopeId: 'theirs' }
  const heard = await page.evaluate<{ type: string }[]>('window.heard')
  expect(heard.filter(({ type }) => type === 'emergency-alert')).toEqual([alarm])
})

test('texts under a newly rotated key open everywhere, and all texts open on a restored computer', async () => {
  const { service, kivo, page } = await atTheDesk({ hasScreens: false })
  // Made before any key is rotated, so the recovery at the end must also bring the keys that came
  // later.
  const [code] = (await run<{ codes: string[] }>(page, 'recoveryCodes.regenerate()')).codes
  const other = await signIn(await launchMainProcess({ service }))
  // The order matters: the new computer asks, the first one approves for this line, and the new
  // one then polls to collect the result.
  const own = await run<OwnLinkRequest>(other, 'deviceLinks.requestOwn()')
  await run(page, `deviceLinks.approve('${own.request_id}', ['${FRONT}'])`)
  await run(other, `deviceLinks.pollOwn('${own.request_id}')`)
  await readFeeds(other)
  await vi.waitFor(() => expect(service.signal.listening()).toBe(2), soon)

  const texts: string[] = []
  for (const body of ['first key', 'second key', 'third key']) {
    // No rotation before the first text, so two rotations give three texts under three keys. Both
    // computers must read the whole list after each one.
    if (texts.length > 0) await run(page, `deviceLinks.rotateLineKey('${FRONT}')`)
    textFromClient(service.world, FRONT, { from: MAYA, body })
    texts.push(body)
    for (const one of [page, other]) await vi.waitFor(async () => expect(await textsOfMaya(one)).toEqual(texts), soon)
  }
  await kivo.killApplication()

  const restored = await signIn(await launchMainProcess({ service }))
  expect(await run(restored, `deviceLinks.recover('${code}')`)).toMatchObject({ ok: true })
  await readFeeds(restored)
  expect(await textsOfMaya(restored)).toEqual(texts)
})

test('a new text is announced before an unlock, and within a minute with window and socket closed', async () => {
  const { service, kivo, page } = await atTheDesk()
  const news = ['Kivo', 'New message']
  // The window must be in front before the lock, so the notice can't be owed to a window that was
  // still opening.
  await vi.waitFor(async () => expect(await kivo.desk.windows()).toMatchObject([{ focused: true }]), soon)
  await run(page, 'session.lockNow()')
  textFromClient(service.world, FRONT, { from: MAYA, body: 'Is anybody there?' })
  await vi.waitFor(async () => expect(await noticesOf(kivo)).toEqual([news]), soon)
  await unlock(page)
  await page.getByPlaceholder('Password').waitFor({ state: 'detached' })

  // Not awaited, because closing only hides the window. It stays in the list with visible false,
  // and Kivo runs on.
  void page.close({ runBeforeUnload: true })
  await vi.waitFor(async () => expect(await kivo.desk.windows()).toMatchObject([{ visible: false }]), soon)
  // Handshakes are refused before the socket is dropped, or Kivo could reconnect at once and the
  // text would come over the socket after all.
  service.signal.answerHandshakes(false)
  service.signal.drop()
  await vi.waitFor(() => expect(service.signal.listening()).toBe(0), soon)
  textFromClient(service.world, FRONT, { from: MAYA, body: 'Are you there?' })
  await vi.waitFor(async () => expect(await noticesOf(kivo)).toEqual([news, news]), {
    timeout: 60_000 + soon.timeout,
    interval: 500,
  })

  service.signal.answerHandshakes(true)
  await vi.waitFor(() => expect(service.signal.listening()).toBe(1), soon)
  textFromClient(service.world, FRONT, { from: MAYA, body: 'Hello?' })
  await vi.waitFor(async () => expect(await noticesOf(kivo)).toEqual([news, news, news]), {
    timeout: 30_000,
    interval: 50,
  })

  // As after an update overnight: Kivo is in front again, and waits for the password.
  await kivo.killApplication()
  await kivo.startAgain()
  await (await kivo.screen()).getByText('Unlock your messages').waitFor()
  await vi.waitFor(() => expect(service.signal.listening()).toBe(1), soon)
  textFromClient(service.world, FRONT, { from: MAYA, body: 'Good morning' })
  // One notice, not four: the record starts anew with the restarted application.
  await vi.waitFor(async () => expect(await noticesOf(kivo)).toEqual([news]), soon)
})
