// Lines and people come and go, and each computer rings for exactly the lines that its person is on.
import { expect, test, vi } from 'vitest'

import { CLIENTS } from '#standin/demo/demoPractice.ts'
import { endMembership } from '#standin/keys.ts'
import { lineRecords } from '#standin/lines.ts'
import { textFromClient } from '#standin/messages.ts'
import { endSessions } from '#standin/world.ts'

import { readFeeds } from './support/atTheDesk.ts'
import { atARingingDesk, DANAS_LINE, outsidePhones } from './support/liveCalls.ts'
import { run, soon } from './support/steps.ts'

const MAYA = CLIENTS.maya.phone
const INTAKE = '+15035550199'

test('after lines were given up, joined and left, each answer connects and every old text is readable', async () => {
  const { service, page, onCard, callIs, hears } = await atARingingDesk(({ world }) => {
    // Newer than the working ones, and so many that they would take every ring client.
    for (let at = 0; at < 10; at += 1)
      lineRecords(world).push({
        id: `old-${at}`,
        practiceId: 'willow',
        displayName: `Old ${at}`,
        number: `+1503555030${at}`,
        members: ['kivo:dana'],
        fields: { created_at: `2026-01-1${at}T17:00:00.000Z` },
      })
  })
  const { world, telephony } = service
  /** As whoever comes back to the window does. */
  const look = () => page.evaluate("dispatchEvent(new Event('focus'))")
  const ringsFor = (...lineIds: string[]) =>
    vi.waitFor(() => expect(telephony.linesOnline()).toEqual(lineIds.toSorted()), soon)
  const openPhone = await outsidePhones(service)
  /** A phone knows the lines that there are when it is opened. */
  async function answer(line: string) {
    const maya = await openPhone(MAYA, 600)
    await maya.call(line)
    await onCard('Answer')
    await hears(600)
    return maya
  }
  async function answerOnce(line: string) {
    await (await answer(line)).press('Hang up')
    await callIs({ status: 'ended', lineNumber: line })
  }

  // A line beyond those with a client of their own.
  await answerOnce(DANAS_LINE)
  await readFeeds(page)
  textFromClient(world, 'old-0', { from: MAYA, body: 'Am I at the right number?' })
  const texts = async () => run(page, `messages.listDecrypted('old-0::${MAYA}')`)
  await vi.waitFor(async () => expect(await texts()).toHaveLength(1), soon)
  for (let at = 0; at < 10; at += 1) await run(page, `lines.deactivate('old-${at}')`)
  await look()
  await ringsFor('willow-front', 'willow-dana')
  expect(await texts()).toHaveLength(1)

  // A colleague adds Dana to a line, and its first caller gets through.
  const intake = { id: 'willow-intake', practiceId: 'willow', displayName: 'Intake', number: INTAKE }
  lineRecords(world).push({ ...intake, members: ['kivo:sam', 'kivo:dana'] })
  await answerOnce(INTAKE)
  await ringsFor('willow-front', 'willow-dana', 'willow-intake')

  // Taken off it again, she still sees it, as the owner, and isn't rung by it.
  endMembership(world, 'kivo:dana', { scope_type: 'line', scope_id: 'willow-intake' })
  await look()
  await ringsFor('willow-front', 'willow-dana')

  const maya = await answer(DANAS_LINE)
  for (const { id } of lineRecords(world)) endMembership(world, 'kivo:dana', { scope_type: 'line', scope_id: id })
  const removal = { reason: 'member_offboarded', practice_id: 'willow' }
  endSessions(world, ({ sub }) => sub === 'kivo:dana', 'SESSION_REVOKED', removal)
  await look()
  await ringsFor('willow-dana')
  await hears(600)
  await maya.press('Hang up')
  await ringsFor()
})
