// The provider's real SDK against the stand-in's switch, with WebRTC audio between two browsers.
import { setTimeout as wait } from 'node:timers/promises'

import { expect, test, vi } from 'vitest'

import { CLIENTS } from '#standin/demo/demoPractice.ts'
import { lineRecords } from '#standin/lines.ts'
import { endSessions } from '#standin/world.ts'

import { readFeeds } from './support/atTheDesk.ts'
import { accessibilityFaults } from './support/axe.ts'
import { atARingingDesk, DANAS_LINE, FRONT_DESK, linesLogIn, outsidePhones, press, sees } from './support/liveCalls.ts'
import { PASSWORD } from './support/portal.ts'
import { confirm } from './support/settled.ts'
import { run, soon } from './support/steps.ts'

/**
 * The first test dials (503) 555-0142 by hand and expects the call to reach MAYA, so the demo
 * client has to keep that number.
 */
const [MAYA, THEO] = [CLIENTS.maya.phone, CLIENTS.theo.phone]
/**
 * A partial match: a window record may carry other fields, and the list may hold other windows.
 */
const hiddenMain = expect.objectContaining({ role: 'main', visible: false })
/** Keeps the node that plays the built-in ringtone's file. */
const WATCH_RINGTONE = `{
  const { start } = AudioBufferSourceNode.prototype
  AudioBufferSourceNode.prototype.start = function () { start.call(window.ringtone = this) }
}`
/** Keeps each opened microphone, so that a test can end it as an unplugged headset does. */
const KEEP_MICROPHONES = `{
  const { mediaDevices } = navigator
  const open = mediaDevices.getUserMedia.bind(mediaDevices)
  mediaDevices.getUserMedia = async (wanted) => (window.microphone = await open(wanted))
}`

// The steps share one desk and one phone, and each starts from the state that the one before has
// left. The refused hold, for instance, needs a call that has been resumed first.
test('a call in and a call out carry sound both ways, and each leaves one history row', async () => {
  const { service, kivo, page, card, onCard, callIs, hears, dial } = await atARingingDesk()
  const maya = await (await outsidePhones(service))(MAYA, 600)

  // Both patches see only what happens after they run, so they go in before the call that starts
  // the ringtone and opens the microphone.
  await page.evaluate(WATCH_RINGTONE)
  await page.evaluate(KEEP_MICROPHONES)
  await maya.call()
  // Started is not yet audible: a browser may keep an audio context suspended, so its state is
  // what counts. The question mark covers the time before start() has been called, when
  // window.ringtone is undefined.
  await vi.waitUntil(() => page.evaluate("window.ringtone?.context.state === 'running'"), soon)
  await onCard('Answer')
  await hears(600)
  // Answering has to close the ringtone's whole context. This is read once, without polling, so it
  // must have happened by the time the caller is heard.
  expect(await page.evaluate('ringtone.context.state')).toBe('closed')
  await maya.shows('You hear the practice')

  // The stopped stream is kept under a second name because the patched getUserMedia overwrites
  // window.microphone. The two differ only once the page has opened a microphone again by itself.
  await page.evaluate('(window.unplugged = microphone).getTracks().forEach((track) => track.stop())')
  await vi.waitUntil(() => page.evaluate('microphone !== unplugged'), soon)
  await maya.shows('You hear the practice')

  // Mute has to outlast the hold. After Resume the phone reads "Connected" and not "You hear the
  // practice", which comes back only with Unmute.
  await onCard('Mute')
  await maya.shows('Silence')
  await onCard('Hold')
  await maya.shows('On hold, with music')
  await onCard('Resume')
  await maya.shows('Connected')
  await onCard('Unmute')
  await maya.shows('You hear the practice')
  // Of the four characters typed, only 4, 2 and # may arrive as keys. The letter k has to be
  // dropped.
  await (await card()).keyboard.type('k42#')
  await maya.shows('Keys pressed: 42#')

  // The card must not claim a hold that the switch refused: after the message, the call still has
  // to read active and not held.
  service.telephony.faults.refusesHold = true
  await (await card()).keyboard.press('h')
  await sees(page, 'Couldn’t put the call on hold.')
  await callIs({ status: 'active', held: false })

  // Closing the window only hides it.
  await page.close({ runBeforeUnload: true })
  // With runBeforeUnload, close() doesn't wait for the page to go, so the window's state is
  // polled. The sound checked next shows that the hidden window still carries the call.
  await vi.waitFor(async () => expect(await kivo.desk.windows()).toContainEqual(hiddenMain), soon)
  await hears(600)
  // Hung up without a network, the call ends for the other person once that is back.
  service.router.fail('POST /lines/:id/calls/hangup', { kind: 'silent' })
  // Both ways out are cut before the click: the service's hang-up route stays silent and the
  // switch can't be reached. Restoring the switch before "End call" would test an ordinary hang-up
  // instead.
  service.telephony.setReachable(false)
  await onCard('End call')
  service.telephony.setReachable(true)
  await maya.shows('The call has ended')
  // The next part dials out from the window that was closed above, so the lines have to be logged
  // in again and the window has to be back on screen.
  await linesLogIn(service)
  await kivo.desk.show('main')

  // Typed as people write it, the number still has to reach the phone opened as MAYA and be stored
  // in that form in the history.
  await dial('(503) 555-0142')
  await maya.shows(`${FRONT_DESK} is calling ${MAYA}`)
  await maya.press('Answer')
  await hears(600)
  await maya.shows('You hear the practice')
  await maya.press('Hang up')
  await callIs({ status: 'ended' })

  // The feeds are read anew at each try, so a row that the service adds a little later is still
  // picked up.
  await vi.waitFor(async () => {
    await readFeeds(page)
    // This computer's own row of each call has been folded into the service's.
    const id = expect.not.stringMatching(/^call_\d{13}_/)
    // The array has to match in length and order, newest first. If the outgoing call had left two
    // rows, they would fill both places of the limit and push the incoming call out of the result.
    expect(await run(page, 'calls.listAll({ limit: 2 })')).toMatchObject([
      { id, direction: 'outbound', outcome: 'answered', to_number: MAYA },
      { id, direction: 'inbound', outcome: 'answered', from_number: MAYA },
    ])
  }, soon)
})

test.each(['its own identity', 'the line’s shared login'])(
  'two callers at once are never mixed up on a computer that rings by %s',
  async (way) => {
    const { service, page, card, onCard, callIs, hears } = await atARingingDesk(({ router }) => {
      const oldService = { kind: 'answer', answer: { status: 404 } } as const
      // Infinity keeps the 404 in place for the whole test, so no later attempt can get an
      // identity and turn this case into the other one.
      if (way !== 'its own identity') router.fail('POST /lines/:id/call-identity', oldService, Infinity)
    })
    const openPhone = await outsidePhones(service)
    // The phones get different numbers, 600 and 1000, and hears() asks for one of them. That
    // proves whose sound is connected, which the name on the card alone would not.
    const [maya, theo] = [await openPhone(MAYA, 600), await openPhone(THEO, 1000)]
    const bothRing = async () => {
      // Theo calls only when Maya is already on the card, so who came first is settled. The
      // switch's count then confirms that both are ringing.
      await maya.call()
      await callIs({ status: 'ringing', remoteNumber: MAYA })
      await theo.call()
      await vi.waitUntil(() => service.telephony.ringing() === 2, soon)
    }

    // Answer reaches the caller on the card, and the other one rings once that call is over.
    await bothRing()
    await onCard('Answer')
    await hears(600)
    // Theo hangs up and calls again during Maya's call. What rings after "End call" is therefore a
    // call that came in while the desk was busy, not the one that was ringing when she was
    // answered.
    await theo.press('Hang up')
    await theo.call()
    // Maya's call is answered and no longer counts as ringing, so 1 means that Theo's new call has
    // arrived. Only then does it mean anything that the card still shows Maya.
    await vi.waitUntil(() => service.telephony.ringing() === 1, soon)
    await callIs({ status: 'active', remoteNumber: MAYA })
    await onCard('End call')
    await callIs({ status: 'ringing', remoteNumber: THEO })
    // Voicemail finishes Theo's call, so the next bothRing() starts with nobody ringing and its
    // count of 2 is reached by new calls.
    await onCard('Call options')
    await (await card()).getByText('Send to voicemail').click()
    await theo.shows('You left a voicemail')

    // Declining the first caller leaves the second one ringing.
    await bothRing()
    await onCard('Decline')
    await maya.shows('The call was declined')
    await callIs({ status: 'ringing', remoteNumber: THEO })
    await onCard('Answer')
    await hears(1000)
    await theo.press('Hang up')
    await callIs({ status: 'ended' })
    // With the last call over, the page's audio element must have let go of that call's stream.
    expect(await page.evaluate("document.getElementById('kivo-remote-audio').srcObject")).toBeNull()
  },
)

test('refused numbers and a cancelled dial never reach the switch, and the next call goes through', async () => {
  const { service, page, onCard, callIs, hears, dial } = await atARingingDesk()
  const { router, telephony } = service
  const maya = await (await outsidePhones(service))(MAYA)

  // Three dials that must stay away from the switch come first: a number outside the US, one of
  // only seven digits, and one cancelled while logins are held up. The list compared at the end of
  // the test covers them all.
  await dial('+44 20 7946 0958')
  await sees(page, 'Calls outside the US are off')
  await press(page, 'OK')
  await page.getByRole('textbox', { name: 'Phone number' }).fill('555 0100')
  await page.keyboard.press('Enter')
  await sees(page, 'Enter a 10-digit US number.')
  // Reduced motion keeps the accessibility check from judging colours halfway through an
  // animation.
  await page.emulateMedia({ reducedMotion: 'reduce' })
  await vi.waitFor(async () => expect(await accessibilityFaults(page)).toEqual([]), soon)

  // Kivo gives a dial up after 10 seconds, and a busy machine may draw the card later than that.
  await page.evaluate(`{
    const { setTimeout: start } = window
    window.setTimeout = (work, ms, ...rest) => start(work, ms === 10_000 ? ${soon.timeout} : ms, ...rest)
  }`)
  // The executor of a promise runs at once, so letLoginsIn already holds the real resolve function
  // when the next statement is reached. The empty function only gives the variable a first value.
  let letLoginsIn = () => {}
  telephony.faults.loginsWaitFor = new Promise<void>((resolve) => (letLoginsIn = resolve))
  // Losing and regaining the switch makes the lines log in again, and those logins now wait for
  // the promise. It has to be set before this, or they would slip through and the dial to Theo
  // could go out before it is cancelled.
  telephony.setReachable(false)
  telephony.setReachable(true)
  await dial(THEO)
  await callIs({ status: 'dialing' })
  await onCard('Cancel call')
  letLoginsIn()
  // Once the logins are let in, the cancelled dial has its chance to go out late. Theo's number
  // must still not turn up in telephony.dialled.
  await linesLogIn(service)

  await dial(MAYA)
  await maya.press('Answer')
  await hears(440)
  await maya.press('Hang up')
  await callIs({ status: 'ended' })

  // Clients can be called back while the service is down, unless its last word was a refusal.
  const isDown = { kind: 'answer', answer: { status: 502 } } as const
  router.fail('*', isDown, Infinity)
  await dial(MAYA)
  await maya.press('Answer')
  await hears(440)
  await maya.press('Hang up')
  await callIs({ status: 'ended' })
  router.heal()
  const refusal = { status: 403, body: { error: { code: 'FORBIDDEN', message: 'You can’t call from here.' } } }
  router.fail('GET /lines/:id/sip-credentials', { kind: 'answer', answer: refusal })
  await dial(MAYA)
  await sees(page, 'You can’t call from here.')
  // The same outage let a call through a moment ago. Now it follows a 403, and a service that
  // can't be reached must not lift that refusal, so the call isn't placed.
  router.fail('*', isDown, Infinity)
  await confirm(page, 'Call')
  await sees(page, "Couldn't reach Kivo to start the call.")

  // The line is looked up from the first dial, and both dials must then show that line's number.
  // Exactly two entries may exist, one for each call that Maya answered.
  const { number: from } = lineRecords(service.world).find(({ id }) => id === telephony.dialled[0]?.lineId) ?? {}
  expect(telephony.dialled).toMatchObject([
    { from, to: MAYA },
    { from, to: MAYA },
  ])
})

test('933 connects from the right line on a locked computer with a silent service while someone rings', async () => {
  const { service, page, card, onCard, callIs, hears } = await atARingingDesk(undefined, { staging: true })
  const openPhone = await outsidePhones(service)
  const [maya, dispatcher] = [await openPhone(MAYA, 600), await openPhone('933', 1000)]
  // Everything the emergency call needs has to be on the computer before the service falls silent:
  // logged-in lines, the line used last, and the stored addresses from which the card later names
  // the street.
  await linesLogIn(service)
  await page.evaluate("localStorage.setItem('kivo:last_call_line', 'willow-dana')")
  await vi.waitUntil(() => page.evaluate("localStorage.getItem('kivo.e911Addresses')"), soon)

  service.router.fail('*', { kind: 'silent' }, Infinity)
  await run(page, 'session.lockNow()')
  await maya.call()
  await callIs({ status: 'ringing' })
  // Neither the lock nor Maya's ringing call may stand in the way of this button. The number shown
  // to the dispatcher is that of the line stored above as used last.
  await press(page, 'Emergency test call 933')
  await dispatcher.shows(`${DANAS_LINE} is calling 933`)
  await dispatcher.press('Answer')
  await hears(1000)
  await dispatcher.shows('You hear the practice')
  await sees(await card(), 'Calls to 911 send 1200 SW Willow St, Portland, OR 97205.')

  // The caller was not turned away: other devices of the practice may still answer.
  expect(service.telephony.ringing()).toBe(1)
  await onCard('End call')
  await dispatcher.shows('The call has ended')
})

test('911 is dialled from a toll-free line while someone rings, and a removed computer logs its lines out', async () => {
  const { service, page, onCard, callIs, hears } = await atARingingDesk(({ world }) => {
    // The change is made in the setup function, so the front desk's line has its toll-free number
    // before the test does anything on the page.
    for (const line of lineRecords(world)) if (line.number === FRONT_DESK) line.number = '+18005550110'
  })
  const openPhone = await outsidePhones(service)
  const [maya, dispatcher] = [await openPhone(MAYA, 600), await openPhone('911', 1000)]
  await linesLogIn(service)
  // No line has the number FRONT_DESK any more in this test, so Maya calls Dana's line.
  await maya.call(DANAS_LINE)
  await callIs({ status: 'ringing' })

  await page.keyboard.press('Control+d')
  await page.getByRole('textbox', { name: 'Phone number' }).fill('911', soon)
  await press(page, 'Call 911')
  await dispatcher.shows(`${DANAS_LINE} is calling 911`)
  await dispatcher.press('Answer')
  await hears(1000)
  // The call goes out over the front desk's line, yet the dispatcher saw Dana's number: a
  // toll-free number must not be the one that 911 sees.
  expect(service.telephony.dialled).toMatchObject([{ lineId: 'willow-front' }])
  await onCard('End call')
  await maya.press('Hang up')
  await callIs({ status: 'ended' })

  endSessions(service.world, () => true, 'SESSION_REVOKED', { reason: 'device_revoked', practice_id: 'willow' })
  // With its session ended, the page learns of the removal from its next request. That request may
  // fail, and its error is swallowed because only the logout at the switch matters here.
  await run(page, 'lines.refresh()').catch(() => {})
  await vi.waitFor(() => expect(service.telephony.linesOnline()).toEqual([]), soon)
})

test('a call outlasts a lock, without its name on the card, and ends with a practice switch', async () => {
  const { service, page, card, onCard, hears } = await atARingingDesk()
  const maya = await (await outsidePhones(service))(MAYA, 600)
  // The contact is created only once the page's people are ready, since the card takes the name
  // from there.
  await vi.waitFor(async () => expect(await run(page, 'people.state()')).toBe('ready'), soon)
  await run(page, `people.create({ first_name: 'Maya', last_name: 'Chen', phones: ['${MAYA}'] })`)
  await maya.call()
  await onCard('Answer')
  await hears(600)
  await sees(await card(), 'Maya Chen')

  await run(page, 'session.lockNow()')
  // The lock replaces the name with the number while the call goes on, and the password brings the
  // name back. The sound is checked after both changes.
  await sees(await card(), '(503) 555-0142')
  await page.getByPlaceholder('Enter your password').fill(PASSWORD, soon)
  await page.keyboard.press('Enter')
  await sees(await card(), 'Maya Chen')
  await hears(600)

  await run(page, "auth.switchPractice('harbor')")
  await maya.shows('The call has ended')
})

test.each([
  { when: 'before the keys are unlocked', screen: 'Unlock your messages', leaving: 'signing out' },
  { when: 'after the sign-in has ended', screen: 'Get started with Kivo', leaving: 'quitting' },
])('a call can be taken $when, and $leaving hangs up and logs the lines out', async ({ screen, leaving }) => {
  const { service, kivo, onCard } = await atARingingDesk()
  const maya = await (await outsidePhones(service))(MAYA)
  const linesLogOut = () => vi.waitFor(() => expect(service.telephony.linesOnline()).toEqual([]), soon)
  await linesLogIn(service)
  await kivo.killApplication()
  // Waiting until the switch has dropped the killed program's lines ensures that the logins seen
  // after startAgain() are new ones.
  await linesLogOut()
  // The sessions end while Kivo isn't running, so it finds out at its next start and opens on "Get
  // started with Kivo". In the other case the sign-in stands, and only the keys are locked.
  if (leaving === 'quitting') endSessions(service.world, () => true, 'AUTH_EXPIRED')
  await kivo.startAgain()
  const page = await kivo.screen()
  await sees(page, screen)

  await linesLogIn(service)
  await maya.call()
  await onCard('Answer')
  await maya.shows('You hear the practice')
  if (leaving === 'quitting') await kivo.desk.quit()
  else {
    await press(page, 'Sign out')
    // The first "Sign out" only warns, and the call must live on. The second button is looked up
    // inside the alert because the page has one of the same name.
    await sees(page, 'Signing out ends your call.')
    await maya.shows('You hear the practice')
    await page.getByRole('alert').getByRole('button', { name: 'Sign out' }).click(soon)
  }
  await maya.shows('The call has ended')
  await linesLogOut()
})

test('after every connection died unseen, in a sleep or without one, lines ring again and 911 gets through', async () => {
  const { service, kivo, page, callIs, hears } = await atARingingDesk()
  const openPhone = await outsidePhones(service)
  const [maya, dispatcher] = [await openPhone(MAYA), await openPhone('911', 1000)]
  await linesLogIn(service)

  // The switch forgets the logins three times here, and each time something else has to bring them
  // back: waking from sleep, an incoming call, and dialling 911.
  service.telephony.forgetComputers()
  await kivo.desk.tell('resume')
  await linesLogIn(service)
  await maya.call()
  await callIs({ status: 'ringing' })
  await maya.press('Hang up')
  await callIs({ status: 'ended' })

  // Only the service's word of the call can tell.
  service.telephony.forgetComputers()
  await maya.call()
  await callIs({ status: 'ringing' })
  await maya.press('Hang up')
  await callIs({ status: 'ended' })

  service.telephony.forgetComputers()
  // Nothing waits for the lines before this dial, so the dial itself has to cope with dead
  // connections. The list at the end holds one entry, so the call was also placed only once.
  await page.keyboard.press('Control+d')
  await page.getByRole('textbox', { name: 'Phone number' }).fill('911', soon)
  await press(page, 'Call 911')
  await dispatcher.press('Answer')
  await hears(1000)
  expect(service.telephony.dialled).toMatchObject([{ to: '911' }])
})

test('after a minute without network, three lines ring again without a click', async () => {
  const THIRD_LINE = '+15035550119'
  const { service, callIs } = await atARingingDesk(({ world }) => {
    const line = { practiceId: 'willow', displayName: 'Annex', members: ['kivo:dana'] }
    lineRecords(world).push({ ...line, id: 'willow-annex', number: THIRD_LINE })
  })
  await linesLogIn(service)
  const { router, signal, telephony } = service
  const maya = await (await outsidePhones(service))(MAYA)

  // The service, its signal and the switch are cut together, so the page can't learn through one
  // of them what it has lost on the others.
  router.fail('*', { kind: 'silent' }, Infinity)
  signal.drop()
  telephony.setReachable(false)
  // This is real time, a little over the minute that the title promises.
  await wait(62_000)
  router.heal()
  telephony.setReachable(true)
  // A client that the SDK doesn't bring back is replaced after another minute.
  await linesLogIn(service)

  // Each line is called by its own number, and the card has to name that line. One line that stays
  // dead therefore can't hide behind the two others.
  for (const lineNumber of [FRONT_DESK, DANAS_LINE, THIRD_LINE]) {
    await maya.call(lineNumber)
    await callIs({ status: 'ringing', lineNumber })
    await maya.press('Hang up')
    await callIs({ status: 'ended' })
  }
  // No client of before the break has come back beside its replacement.
  expect(telephony.linesOnline()).toHaveLength(3)
})
