import { readFileSync } from 'node:fs'
import { join } from 'node:path'

import { expect, test, vi } from 'vitest'

import { recordOf } from '#shared/values/read.ts'
import { hangsUpBlocked, isBlocked } from '#standin/calls/history/blockedCalls.ts'
import { callLogsOf, leaveVoicemail, logCall } from '#standin/calls/history/callLogs.ts'
import { CLIENTS } from '#standin/demo/demoPractice.ts'

import { atTheDesk } from './support/atTheDesk.ts'
import { accessibilityFaults } from './support/axe.ts'
import { atARingingDesk, FRONT_DESK, outsidePhones } from './support/liveCalls.ts'
import { PASSWORD } from './support/portal.ts'
import { confirm } from './support/settled.ts'
import { button, run, soon } from './support/steps.ts'

const LINE = 'willow-front'
const CALLER = '+15035550142'
const SHOWN = '(503) 555-0142'

async function onCallsPage() {
  const desk = await atTheDesk()
  await desk.page.setViewportSize({ width: 1024, height: 768 })
  await desk.page.evaluate("location.hash = '/calls'")
  await desk.page.getByRole('list', { name: 'Calls, newest first' }).waitFor()
  // Reads the newest log entry afresh each time, so a test must use it before it logs another
  // call.
  const marks = () => recordOf(callLogsOf(desk.service.world, LINE)[0]?.meta)
  const row = desk.page.getByRole('listitem').filter({ hasText: SHOWN }).first()
  return { ...desk, world: desk.service.world, marks, row }
}

test('a voicemail arrives, plays, is saved with the password and is deleted for everyone', async () => {
  const { page, kivo, world, marks, row } = await onCallsPage()
  leaveVoicemail(world, LINE, { phone: CALLER })
  const waits = row.getByRole('img', { name: 'Needs attention' })
  await waits.waitFor()

  await button(page, `Play the voicemail from ${SHOWN}`).click()
  await page.getByText(/^0:01 \/ 0:12$/).waitFor()
  // The same button pauses: “Play” comes back, and having listened is enough to clear the mark.
  await button(page, `Play the voicemail from ${SHOWN}`).click()
  await button(page, 'Play').waitFor()
  await waits.waitFor({ state: 'detached' })
  expect(await accessibilityFaults(page)).toEqual([])

  await button(page, 'Download').click()
  const password = page.getByLabel('Your password', { exact: true })
  await password.fill('not the password')
  await password.press('Enter')
  await page.getByText('Incorrect password').waitFor()
  expect(await password.inputValue()).toBe('')
  const file = join(kivo.userData(), 'saved.mp3')
  // The answer for the save dialog must be set before the right password goes in, because that
  // opens the dialog.
  await kivo.desk.answer('savePath', file)
  await password.fill(PASSWORD)
  await password.press('Enter')
  await page.getByText('Voicemail saved').waitFor()
  expect(readFileSync(file).equals(readFileSync('standin/calls/history/voicemail.mp3'))).toBe(true)

  await button(page, 'Delete').click()
  await confirm(page, 'Delete')
  await page.getByText('The recording was deleted').waitFor()
  // The call stays in the log and is only marked, while the list of voicemails no longer holds the
  // caller's number.
  expect(marks().recording_deleted).toBe(true)
  expect(JSON.stringify(await run(page, 'voicemails.listAll()'))).not.toContain(CALLER)
})

test('Done is sent when the page is left, and a crisis is handled once although the answer is lost', async () => {
  const { page, service, world, marks, row } = await onCallsPage()
  logCall(world, LINE, { phone: CALLER, outcome: 'missed' })
  await row.getByRole('checkbox', { name: 'Done' }).click()
  await button(page, 'Undo').waitFor()
  // While Undo is offered, nothing has been sent. Leaving the page ends that wait and sends the
  // mark.
  expect(marks().done).toBeUndefined()
  await page.evaluate("location.hash = '/help'")
  await vi.waitFor(() => expect(marks().done).toBeTruthy(), soon)

  const id = logCall(world, LINE, { phone: '+15035550178', outcome: 'crisis_988' })
  await page.evaluate(`location.hash = '/calls?call=${id}'`)
  await page.getByText('done by Dana').waitFor()
  service.router.fail('POST /lines/:id/calls/:callId/crisis-handled', { kind: 'lost-answer' })
  await button(page, 'Mark handled').click()
  await page.getByRole('menuitem', { name: 'Reached another way' }).click()
  const handled = page.getByRole('region', { name: 'Crisis handled' })
  await handled.getByText(/Handled by Dana Reyes.*reached another way/).waitFor()
  // Although the answer was lost, the page shows the crisis as handled after a single request.
  expect(service.router.seen.filter(({ path }) => path.endsWith('/crisis-handled'))).toHaveLength(1)
  await handled.getByRole('button', { name: 'Undo' }).click()
  await button(page, 'Call back now').waitFor()
})

test('blocking a saved contact takes more than Enter, and their next call raises a note', async () => {
  const { page, world } = await onCallsPage()
  // A contact can be created only once the people are ready, and the row below needs it to show a
  // name instead of the number.
  await vi.waitFor(async () => expect(await run(page, 'people.state()')).toBe('ready'), soon)
  await run(page, `people.create({ first_name: 'Maya', last_name: 'Chen', phones: ['${CALLER}'] })`)
  logCall(world, LINE, { phone: CALLER, outcome: 'missed' })
  await button(page, /^Maya Chen, Missed/).click()

  const askToBlock = async () => {
    await button(page, 'More actions').click()
    await page.getByRole('menuitem', { name: 'Block this number…' }).click()
    await page.getByText('Maya is a saved contact.').waitFor()
  }
  await askToBlock()
  // The focus starts on the button that keeps Maya unblocked, so a hasty Enter closes the dialog
  // and blocks nobody.
  await page.locator('button:focus', { hasText: 'Keep Maya unblocked' }).waitFor()
  await page.keyboard.press('Enter')
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  expect(isBlocked(world, LINE, CALLER)).toBe(false)
  await askToBlock()
  await confirm(page, 'Block anyway')
  await page.getByText(`${SHOWN} is blocked on every line`).waitFor()

  hangsUpBlocked(world, LINE, CALLER)
  // Between the blocked call and the note, the page gets nothing but this focus event.
  await page.evaluate("dispatchEvent(new Event('focus'))")
  await button(page, 'See Blocked').click()
  await page.getByText('Maya Chen was blocked today').waitFor()
  await button(page, 'Unblock Maya').click()
  await page.getByText(/^Unblocked by you just now/).waitFor()
  await vi.waitFor(() => expect(isBlocked(world, LINE, CALLER)).toBe(false), soon)
})

test('a missed call is called back from its own line, or another if that is gone, and the whole practice can see that', async () => {
  const { service, page, callIs } = await atARingingDesk()
  const phoneOf = await outsidePhones(service)
  const caller = await phoneOf(CALLER)
  await page.setViewportSize({ width: 1280, height: 800 })
  await page.evaluate("location.hash = '/calls'")
  await caller.call()
  await callIs({ status: 'ringing' })
  // Hanging up while it still rings is what makes the call a missed one, so the test waits for the
  // ringing first.
  await caller.press('Hang up')

  await button(page, `Call ${SHOWN} back`).click()
  await caller.shows(`${FRONT_DESK} is calling ${CALLER}`)
  await caller.press('Answer')
  await callIs({ status: 'active' })
  await caller.press('Hang up')
  await button(page, /, Missed · .* · called back by Dana$/).waitFor()
  // Counts the missed call and the outgoing one that answered it. Rows of this number with another
  // outcome wouldn't match.
  await vi.waitFor(
    async () => expect(await button(page, /^\(503\) 555-0142, (Missed|Outgoing) · /).count()).toBe(2),
    soon,
  )

  // Theo's phone must be there before the button is pressed, or nothing could show which line
  // calls him.
  const theo = await phoneOf(CLIENTS.theo.phone)
  await button(page, 'Call (503) 555-0178 back').click()
  await theo.shows(`${FRONT_DESK} is calling ${CLIENTS.theo.phone}`)
})
