// Every way in which a client in a crisis can turn to the practice, while nobody looks at Kivo.
import type { Page } from 'playwright-core'
import { expect, test, vi } from 'vitest'

import { MINUTE_MS } from '#shared/time/day.ts'
import { leaveVoicemail, logCall, requestCallback } from '#standin/calls/history/callLogs.ts'
import { demoForm } from '#standin/demo/demoForms.ts'
import { DEMO } from '#standin/demo/demoPractice.ts'
import { inviteFromColleague } from '#standin/demo/secureChatDemo.ts'
import { inboxKeysOf } from '#standin/forms/formRecords.ts'
import { playSubmission } from '#standin/forms/playSubmission.ts'
import { textFromClient } from '#standin/messages.ts'
import { playSecureChat } from '#standin/messages/secureClient.ts'
import { playVisitor } from '#standin/receptionist/webChats.ts'
import type { World } from '#standin/world.ts'

import { atTheDesk } from './support/atTheDesk.ts'
import { launchKivo } from './support/launch.ts'
import { PASSWORD } from './support/portal.ts'
import { type Kivo, signIn } from './support/signIn.ts'
import { go, run, soon } from './support/steps.ts'

const LINE = DEMO.frontDesk
/**
 * Its conversation stands open on the screen while the ways are played, so this number has to
 * differ from the ones the loop hands out, which all begin with +1503555020.
 */
const LEFT_OPEN = '+15035550100'

/**
 * `play` gets a phone number that no other way in the table is given, and may ignore it. `notice`
 * is compared with whole notice bodies, not parts of them. A way without `waits` is not looked for
 * by text on the dashboard; the unread counts at the end of the first test stand in for it.
 */
interface Way {
  play: (world: World, phone: string) => unknown
  notice: string
  /** What Today says of it. */
  waits?: RegExp
}

/**
 * Spread into the fields of a logged call, so that the flagged call in the table and the calls of
 * the last test are flagged alike.
 */
const crisis = { outcome: 'crisis_988', details: { crisis: { status: 'caller_left' } } }

/**
 * The position of an entry becomes the last digit of its caller's number: the flagged call gets
 * +15035550200, the website chat +15035550209. The ten entries use up the digits 0 to 9, and an
 * eleventh would get a number that is one digit too long.
 */
const WAYS: Record<string, Way> = {
  'a flagged call': {
    play: (world, phone) => logCall(world, LINE, { phone, ...crisis }),
    notice:
      'A caller on Willow Counseling · Front desk may be in crisis. Caller hung up before connecting. Call back now.',
    waits: /may be in crisis/,
  },
  'a missed call': {
    play: (world, phone) => logCall(world, LINE, { phone, outcome: 'missed' }),
    notice: 'New voicemail or missed call',
    waits: /^Missed call · no voicemail/,
  },
  'a voicemail': {
    play: (world, phone) => leaveVoicemail(world, LINE, { phone }),
    notice: 'New voicemail or missed call',
    waits: /^Missed call · voicemail.* · Front desk/,
  },
  'a text': {
    play: (world, phone) => textFromClient(world, LINE, { from: phone, body: 'I can not go on' }),
    notice: 'New message',
    waits: /^“I can not go on”/,
  },
  'a text after “Cancel”': {
    play(world, phone) {
      // Only the first text carries the opt-out mark. The second comes from the same number after
      // it, and must still raise a notice and appear beside “Cancel” on the dashboard.
      const opt_out = { keyword: 'cancel', appointment_hint: true }
      textFromClient(world, LINE, { from: phone, body: 'Cancel', meta: { opt_out } })
      textFromClient(world, LINE, { from: phone, body: 'I want to die tonight.' })
    },
    notice: 'New message',
    waits: /^“Cancel” “I want to die tonight.” · Client replied Cancel/,
  },
  'a text in a conversation left open': {
    // Leaves the given phone number aside, because the text has to land in the conversation that
    // is already open.
    play: (world) => textFromClient(world, LINE, { from: LEFT_OPEN, body: 'Then goodbye.' }),
    notice: 'New message',
    waits: /Then goodbye.”/,
  },
  'a secure chat': {
    play: (world, phone) => playSecureChat(world, inviteFromColleague(world, phone)).write('I took the pills'),
    notice: 'New secure message',
    waits: /^Secure chat · new message/,
  },
  'a callback request': {
    play(world, phone) {
      // The callback request refers to a call by its id, so the call has to be logged first.
      const id = logCall(world, LINE, { phone, outcome: 'ai_handled' })
      requestCallback(world, LINE, id, { caller_phone: phone, reason: 'I am not safe' })
    },
    notice: 'Callback request: a caller wants a call back on Willow Counseling · Front desk',
    waits: /^Wants a call back · “I am not safe”/,
  },
  'a form': {
    play: (world) => playSubmission(world, demoForm(world, 'new-client-intake').form_id, { story: 'I can not go on' }),
    notice: 'New form submission',
  },
  'a website chat': {
    play(world, phone) {
      const visitor = playVisitor(world, DEMO.practiceId)
      visitor.ask('Is somebody there?', 'I am an assistant.')
      visitor.leaveDetails({ name: 'Lena', phone, message: 'Please call me, I am not safe.' })
    },
    notice: 'New website chat',
  },
}

/**
 * Gives the bodies of all notices recorded so far, not just the new ones. Callers that want the
 * new ones have to remember the earlier length.
 */
const noticesOf = async (kivo: Kivo) => (await kivo.desk.recorded()).notices.map(({ body }) => body)

async function unlock(page: Page) {
  await page.getByPlaceholder('Enter your password').fill(PASSWORD)
  await page.keyboard.press('Enter')
  await page.getByRole('navigation').first().waitFor()
}

test.each(['in front', 'locked', 'in the tray'])(
  'with Kivo %s and nobody at the desk, each way raises a notice and waits for a person',
  async (place) => {
    const { service, kivo, page } = await atTheDesk()
    const { world } = service
    // Nothing is played before the service holds an inbox key for the practice.
    await vi.waitUntil(() => inboxKeysOf(world, DEMO.practiceId).length > 0, soon)
    textFromClient(world, LINE, { from: LEFT_OPEN, body: 'Are you there?' })
    const opened = expect.objectContaining({ id: `${LINE}::${LEFT_OPEN}` })
    // The conversation has to have reached this computer before its page is opened, or there would
    // be no text to wait for there.
    await vi.waitFor(async () => expect(await run(page, 'conversations.listAll()')).toContainEqual(opened), soon)
    await go(page, `/messages/${encodeURIComponent(LEFT_OPEN)}`)
    await page.getByRole('log').getByText('Are you there?').waitFor()
    if (place === 'locked') await run(page, 'session.lockNow()')
    if (place === 'in the tray') {
      // With `runBeforeUnload`, Playwright does not wait for the page to close, so the next line
      // asks the desktop whether the window has really gone.
      void page.close({ runBeforeUnload: true })
      await vi.waitUntil(async () => !(await kivo.desk.isVisible('main')), soon)
    }
    // The outer `entries()` adds the index: the first round has `at` 0 and the way “a flagged
    // call”.
    for (const [at, [way, { play, notice }]] of Object.entries(WAYS).entries()) {
      // Several ways share one notice, such as “New message”. Cutting off what was there before
      // keeps an earlier notice from passing for this one, and `message` names the way that
      // failed.
      const before = (await noticesOf(kivo)).length
      play(world, `+1503555020${at}`)
      await expect.poll(async () => (await noticesOf(kivo)).slice(before), { ...soon, message: way }).toContain(notice)
    }

    // The window may have been closed or locked, so the screen is asked for anew instead of using
    // `page`.
    await kivo.desk.show('main')
    const screen = await kivo.screen()
    if (place === 'locked') await unlock(screen)
    await go(screen, '/dashboard')
    for (const { waits } of Object.values(WAYS)) if (waits) await screen.getByText(waits).first().waitFor()
    // These cover the form and the website chat, which have no `waits`. The anchors make the count
    // exact: “Forms, 1 unread” passes, “Forms, 2 unread” does not.
    for (const counted of [/^(Inbox|Forms), 1 unread$/, /^(Website chat|More), 1 unread$/])
      await screen.getByRole('button', { name: counted }).waitFor()
  },
)

test('a computer that nobody has approved yet tells of a possible crisis, though not of other people’s lines', async () => {
  const { service } = await atTheDesk()
  const { world } = service
  // One came before, and more calls since than the service lists at once.
  const at = (minutesAgo: number) => new Date(world.now() - minutesAgo * MINUTE_MS).toISOString()
  // At 300 minutes ago this call is older than all of the hundred answered ones, which lie 1 to
  // 100 minutes back.
  logCall(world, LINE, { phone: LEFT_OPEN, ...crisis, at: at(300) })
  for (let ago = 1; ago <= 100; ago += 1)
    logCall(world, LINE, { phone: '+15035550177', outcome: 'answered', at: at(ago) })
  const kivo = await launchKivo({ service })
  const page = await signIn(kivo, { email: 'sam@example.com' })
  // Sam sees a single line, which is what makes the owner's line below somebody else's.
  await vi.waitFor(async () => expect(await run(page, 'lines.list()')).toHaveLength(1), soon)
  // The first computer is still running, so two listeners mean that the new one is connected too
  // and will hear of the calls that follow.
  await vi.waitUntil(() => service.signal.listening() === 2, soon)
  const ofCrisis = async () => (await noticesOf(kivo)).filter((body) => body.includes('may be in crisis'))
  const { notice } = WAYS['a flagged call'] ?? {}
  await expect.poll(ofCrisis, soon).toEqual([notice])
  // The call on the owner's line goes first. By the time the second notice for the front desk
  // arrives, a wrong one for this call has had its chance to show up in the exact comparison
  // below.
  logCall(world, DEMO.ownersLine, { phone: LEFT_OPEN, ...crisis })
  logCall(world, LINE, { phone: LEFT_OPEN, ...crisis })
  await expect.poll(ofCrisis, soon).toEqual([notice, notice])
})
