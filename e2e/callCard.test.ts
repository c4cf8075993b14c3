// The main process's side of a call: the card, the shortcuts, ringing without a session, and 911 reports.
import type { Page } from 'playwright-core'
import { expect, test, vi } from 'vitest'

import { emergencyReports } from '#standin/calls/emergencyReports.ts'
import { CLIENTS } from '#standin/demo/demoPractice.ts'
import { refusing } from '#standin/router.ts'
import { endSessions } from '#standin/world.ts'

import { accessibilityFaults } from './support/axe.ts'
import { atARingingDesk, linesLogIn, outsidePhones, sees } from './support/liveCalls.ts'
import { run, soon } from './support/steps.ts'

const MAYA = CLIENTS.maya.phone
/**
 * Holds a closing script tag, an element, a quote and an ampersand. If the card put it in as HTML,
 * the heading wouldn't have this exact text as its name.
 */
const MARKUP = '</script><img src=x>"&'

/** Its window has the height of what it shows. */
async function expectWholeCard(card: Page) {
  // The window is resized after its content changes, so the difference is measured again until it
  // is 0. A positive value means empty space, a negative one means that something is cut off.
  await vi.waitFor(async () => {
    expect(await card.evaluate("innerHeight - document.querySelector('main').offsetHeight")).toBe(0)
    expect(await accessibilityFaults(card)).toEqual([])
  }, soon)
}

test('the card shows a stranger’s words as text, fits its window in every state and works by keyboard', async () => {
  const { page, card: findCard, callIs } = await atARingingDesk()
  const screening = JSON.stringify({ label: MARKUP, whisper: true })
  await run(page, `callManager.handleIncoming('willow-front', '${MAYA}', '', 'call_screened', ${screening})`)
  const card = await findCard()
  await card.getByRole('heading', { name: MARKUP }).waitFor(soon)
  await card.getByRole('img', { name: 'Incoming call to Willow Counseling, Front desk line' }).waitFor(soon)
  // A font that loads later could change the height of the text, so measuring waits for all of
  // them.
  await vi.waitUntil(() => card.evaluate("[...document.fonts].every(({ status }) => status === 'loaded')"), soon)
  await expectWholeCard(card)

  await card.getByRole('button', { name: 'Call options' }).press('Enter')
  await expectWholeCard(card)
  // Picks a menu entry with keys alone. The card is a separate window, yet the choice must take
  // the main window to the messages.
  for (const key of ['ArrowUp', 'ArrowUp', 'Enter']) await card.keyboard.press(key)
  await page.waitForURL(/messages/, soon)

  // Cancel takes Answer's place under the pointer.
  await card.getByRole('button', { name: 'Answer' }).dblclick({ delay: 150 })
  // The second press of the double click lands where Cancel now is. Still connecting means that it
  // didn't end the call.
  await callIs({ status: 'connecting' })
  await run(page, "callManager.updateStatus('active')")
  await sees(card, 'In call')
  await card.keyboard.type('k')
  await card.getByRole('button', { name: 'Call options' }).click()
  await expectWholeCard(card)
  await card.keyboard.press('Escape')
  // Twelve keys three times make 36, cut to 30. The card shows the last 24 of them, so the first
  // six, 123456, are gone and the text starts at 789.
  await card.keyboard.type('123456789*0#'.repeat(3).slice(0, 30))
  expect(await card.getByLabel('Keys pressed').innerText()).toBe('789*0#123456789*0#123456')
  await run(page, 'callManager.toggleHold()')
  await sees(card, 'On hold')
  await card.getByRole('button', { name: 'Star' }).click()
  await sees(card, 'Resume the call to send keys')

  await run(page, 'callManager.end()')
  // The second call may get a new card, so findCard is asked again until one shows that it is
  // calling.
  await run(page, "callManager.startOutbound('willow-front', '933')")
  const failed = await vi.waitFor(async () => {
    const next = await findCard()
    await sees(next, 'Calling…')
    return next
  }, soon)
  // Thirteen times ten characters and a last sentence of 22 make a message of 152 characters. It
  // must fit without being cut, which the comparison of the two heights checks.
  await run(page, `callManager.updateStatus('failed', '${'No route. '.repeat(13)}Dial 933 from a phone.')`)
  await failed.getByRole('alert').waitFor(soon)
  expect(await failed.getByRole('alert').evaluate((line) => line.scrollHeight <= line.clientHeight)).toBe(true)
})

test('shortcuts answer and end a call, and a crashed page ends its call so that the next one rings', async () => {
  const { service, kivo, page, callIs, hears } = await atARingingDesk()
  // The 600 given to Maya's phone is what hears(600) listens for at the desk, so each answer is
  // proved by sound and not only by a status.
  const maya = await (await outsidePhones(service))(MAYA, 600)
  async function answerByKey() {
    await maya.call()
    await callIs({ status: 'ringing' })
    await kivo.desk.press('CmdOrCtrl+Shift+A')
    await hears(600)
  }
  await answerByKey()
  await kivo.desk.press('CmdOrCtrl+Shift+E')
  await maya.shows('The call has ended')

  await answerByKey()
  // The page dies before it can reply, so the command isn't awaited and its error is dropped.
  void (await page.context().newCDPSession(page)).send('Page.crash').catch(() => {})
  await vi.waitFor(async () => expect(await kivo.desk.isVisible('card')).toBe(false), soon)
  await maya.shows('The call has ended')
  // The crash took the lines down with the page. Calling before they have logged in again would
  // ring nowhere.
  await linesLogIn(service)
  await maya.call()
  await vi.waitUntil(() => kivo.desk.isVisible('card'), soon)
})

test('lines ring on after the sign-in has ended, and Kivo says so once they no longer can', async () => {
  const { service, kivo, card, onCard } = await atARingingDesk()
  const maya = await (await outsidePhones(service))(MAYA)
  // Waits until the service sees no line online. Otherwise linesLogIn could be satisfied by the
  // logins from before the restart.
  async function restart() {
    await kivo.killApplication()
    await vi.waitUntil(() => service.telephony.linesOnline().length === 0, soon)
    await kivo.startAgain()
  }
  // The filter matches every session, so the lines that ring after the restart do so without a
  // sign-in.
  endSessions(service.world, () => true, 'SESSION_SIGNED_OUT')
  await restart()
  await linesLogIn(service)
  await maya.call()
  await sees(await card(), '(503) 555-0142')
  await onCard('Answer')
  await maya.shows('You hear the practice')
  await onCard('End call')

  // Refused without end, so no later try can bring the lines back and Kivo has to say so.
  service.router.fail('POST /devices/ring-login', refusing(403, 'RING_LOGIN_REFUSED'), Infinity)
  await restart()
  await sees(await kivo.screen(), 'Sign in to Kivo again so your calls ring on this computer.')
  const notices = async () => (await kivo.desk.recorded()).notices
  await expect
    .poll(notices, soon)
    .toMatchObject([{ title: 'You’ve been signed out' }, { title: 'Calls aren’t ringing on this computer' }])
})

test('a 933 dial is reported once, also across a lost response and a restart', async () => {
  const { service, kivo, page } = await atARingingDesk()
  const reports = () => service.router.seen.filter(({ path }) => path === '/practice/emergency-dialled')
  // The service takes the report, but Kivo never gets the answer and must send it again after the
  // restart. Two requests are seen, and one report is stored.
  service.router.fail('POST /practice/emergency-dialled', { kind: 'lost-answer' })
  await run(page, "callManager.startOutbound('willow-front', '933')")
  await vi.waitUntil(() => reports().length === 1, soon)
  await kivo.killApplication()
  await kivo.startAgain()
  await vi.waitUntil(() => reports().length === 2, soon)
  expect(emergencyReports(service.world)).toMatchObject([{ code: '933', deviceId: expect.any(String) }])
})

test('a chosen microphone is metered, kept by name across a restart, and let go when Kivo hides or locks', async () => {
  const { kivo, page } = await atARingingDesk()
  // Collects every track that the page opens. The wrapper must be in place before the event opens
  // the sound settings, and the bind is needed because getUserMedia fails when called without its
  // mediaDevices object.
  await page.evaluate(`{
    const open = navigator.mediaDevices.getUserMedia.bind(navigator.mediaDevices)
    window.tracks = []
    navigator.mediaDevices.getUserMedia = (wanted) => open(wanted).then((stream) => (tracks.push(...stream.getTracks()), stream))
    dispatchEvent(new CustomEvent('kivo-navigate', { detail: '/settings?tab=sounds' }))
  }`)
  // Tracks are never taken off the list, so a released microphone shows by no longer being live.
  const openMicrophones = () =>
    page.evaluate("tracks.filter((one) => one.readyState === 'live').map((one) => one.label)")
  await page.getByRole('combobox', { name: 'Microphone' }).click(soon)
  await page.getByTitle('Fake Audio Input 2').click()
  await vi.waitFor(async () => expect(await openMicrophones()).toEqual(['Fake Audio Input 2']), soon)
  await vi.waitUntil(() => page.evaluate("document.querySelector('[role=meter]').ariaValueNow > 0"), soon)

  // Closing only hides the window, so the page can still be asked for its tracks.
  await page.close({ runBeforeUnload: true })
  await vi.waitFor(async () => expect(await openMicrophones()).toEqual([]), soon)
  await kivo.desk.show('main')
  await page.getByRole('meter').click()
  await vi.waitFor(async () => expect(await openMicrophones()).toHaveLength(1), soon)
  await run(page, 'session.lockNow()')
  await vi.waitFor(async () => expect(await openMicrophones()).toEqual([]), soon)
  await kivo.killApplication()
  await kivo.startAgain()
  // The stored value is the microphone's name, not an id from the browser, which needn't stay the
  // same.
  expect(await run(await kivo.screen(), 'audio.getPreferences()')).toMatchObject({
    inputDeviceId: 'Fake Audio Input 2',
  })
})
