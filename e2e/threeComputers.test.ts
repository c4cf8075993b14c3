// Three colleagues work side by side while frames, answers and connections get lost. Afterwards all three computers show the
// same. A failure names its seed, which plays the same steps again: SEED=7 STEPS=300 npx vitest run --project e2e e2e/threeComputers.test.ts
import type { Page } from 'playwright-core'
import { expect, test, vi } from 'vitest'

import type { BlockedNumberList, CallbackRequest, CallHistoryRow } from '#shared/calls/callHistory.ts'
import type { PersonRecord } from '#shared/clients/contacts.ts'
import type { LineAppointment } from '#shared/lines/lines.ts'
import type { ConversationRecord, DecryptedMessage } from '#shared/messages/messages.ts'
import type { QuickRepliesState } from '#shared/messages/quickReplies.ts'
import type { FaxListResult, FaxNumbersResult, FaxRecord } from '#shared/practice/fax.ts'
import type { OpenTimes } from '#shared/schedule/schedule.ts'
import { lineThread, type TeamChatMessage } from '#shared/team/teamChat.ts'
import { addDay, dayOf, MINUTE_MS } from '#shared/time/day.ts'
import { blocks } from '#standin/calls/history/blockedCalls.ts'
import { logCall, requestCallback } from '#standin/calls/history/callLogs.ts'
import { sealedPeople } from '#standin/contacts/people.ts'
import { CLIENTS, DEMO } from '#standin/demo/demoPractice.ts'
import { envelopes } from '#standin/envelopes.ts'
import { addFax } from '#standin/fax/carrier.ts'
import { pdfOf } from '#standin/fax/faxPdfs.ts'
import { addFaxNumber, faxOf } from '#standin/fax/faxRecords.ts'
import { linesWithFeed } from '#standin/lines.ts'
import { textFromClient } from '#standin/messages.ts'
import { enableBooking } from '#standin/schedule/calendars.ts'
import { appointments } from '#standin/schedule/records.ts'
import { teamRecords } from '#standin/teamChat.ts'

import { readFeeds } from './support/atTheDesk.ts'
import { launchMainProcess } from './support/launch.ts'
import { PASSWORD } from './support/portal.ts'
import { signIn } from './support/signIn.ts'
import { run, serve, soon, type Service } from './support/steps.ts'

const LINE = DEMO.frontDesk
const TEAM = lineThread(LINE)
/**
 * This is source text, not bytes: the fax step splices it into the expression it hands to run,
 * because a Blob can't travel inside the JSON of the other fields.
 */
const PDF = `new Blob([new Uint8Array([${(await pdfOf([['Hi']])).join()}])])`
/**
 * A small pool on purpose shared by clients and staff, so steps on different computers keep
 * meeting at the same numbers.
 */
const PHONES = Object.values(CLIENTS).map(({ phone }) => phone)
/** What must never reach anybody twice. */
const SENDS = ['POST /lines/:id/sms/send', 'POST /lines/:id/team/send', 'POST /faxes']
/**
 * SEED is a comma-separated list, and each entry becomes a test of its own. The defaults give two
 * tests of 150 steps each.
 */
const { SEED = '1,2', STEPS = '150' } = process.env

/** Makes the choices of one step, the same ones for the same seed. */
function chanceFrom(seed: number) {
  let state = seed
  const below = (limit: number): number => {
    // The "| 0" wraps the sum to 32 bits, so the state never grows into numbers that a double
    // can't hold exactly.
    state = (state + 0x6d2b79f5) | 0
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state)
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
    // The ">>> 0" makes the mixed bits unsigned, so the division gives a fraction from 0 up to but
    // not including 1. The result is therefore a whole number from 0 to limit - 1: mixed bits of
    // 0x40000000 are a quarter, and with a limit of 100 they give 25.
    return Math.floor((((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32) * limit)
  }
  // An empty list gives undefined, since below(0) is 0 and there is no entry there. It still uses
  // up one draw, so the later choices of the step stay the same.
  return { below, pick: <T>(list: readonly T[]): T | undefined => list[below(list.length)] }
}

type Chance = ReturnType<typeof chanceFrom>
type Computer = Awaited<ReturnType<typeof launchMainProcess>> & { page: Page }

/** Dana, Sam and Nora share the front desk's line. */
async function office(service: Service): Promise<[Computer, Computer, Computer]> {
  const { world } = service
  world.records.memberships.push({ sub: 'kivo:nora', practiceId: DEMO.practiceId, role: 'member' })
  const line = linesWithFeed(world).find(({ id }) => id === LINE)
  line?.members.push('kivo:nora')
  if (line) enableBooking(line)
  addFaxNumber(world, DEMO.practiceId, '+15035550109', 'Main fax')
  // Without an owner the computer just signs in, which is how Dana's comes first. With one, the
  // new computer asks for access, the owner's approves it for the shared line, and the new one
  // then collects the answer. The three calls need this order, because approval and collection
  // both name the id of the request.
  const sitDown = async (name: string, owner?: Computer): Promise<Computer> => {
    const computer = await launchMainProcess({ service })
    const page = await signIn(computer, { email: `${name}@example.com` })
    if (owner) {
      const { request_id } = await run<{ request_id: string }>(page, 'deviceLinks.requestOwn()')
      await run(owner.page, `deviceLinks.approve('${request_id}', ['${LINE}'])`)
      await run(page, `deviceLinks.pollOwn('${request_id}')`)
    }
    await run(page, 'auth.getSession()')
    await readFeeds(page)
    // Contacts have to be readable before the first step, or the early steps would have nobody to
    // pick.
    await vi.waitFor(async () => expect(await run(page, 'people.state()')).toBe('ready'), soon)
    // The page is added to the launched computer itself, so its methods for killing and restarting
    // keep working on the same object.
    return Object.assign(computer, { page })
  }
  const dana = await sitDown('dana')
  // The entries are awaited one after the other, so Sam's approval is finished before Nora's
  // computer starts.
  return [dana, await sitDown('sam', dana), await sitDown('nora', dana)]
}

/** After a restart, as the unlock screen does it. */
async function unlock({ page }: Computer): Promise<void> {
  await vi.waitFor(async () => expect(await run(page, 'auth.getSession()')).not.toBeNull(), soon)
  // There is no expectation here: vi.waitFor tries again for as long as the call rejects, which it
  // may do while requests are still set to fail.
  await vi.waitFor(() => run(page, `lineKeys.initialize('${PASSWORD}')`), soon)
  await run(page, 'session.unlock()').catch(() => {})
}

const conversationsOn = (page: Page) => run<ConversationRecord[]>(page, 'conversations.listAll()')
const textsIn = (page: Page, id = '') =>
  run<DecryptedMessage[]>(page, `messages.listDecrypted('${id}', { limit: 500 })`)
/**
 * This limit and the others of 500 lie well above the 150 steps of a default run, each of which
 * logs at most one call or writes one message.
 */
const callsOn = (page: Page) => run<CallHistoryRow[]>(page, 'calls.listAll({ limit: 500 })')
const peopleOn = (page: Page) => run<PersonRecord[]>(page, 'people.list()')
const teamMessagesOn = (page: Page) => run<TeamChatMessage[]>(page, `teamChat.messages('${TEAM}', 500)`)
const visitsOn = (page: Page) =>
  run<(LineAppointment & { id: string })[]>(page, `lines.getSchedulingAppointments('${LINE}')`)
const blockedOn = async (page: Page) => (await run<BlockedNumberList>(page, 'blockedNumbers.list()')).numbers

async function faxesOn(page: Page): Promise<FaxRecord[]> {
  const faxes: FaxRecord[] = []
  // The call to make next is the loop's state. The first page comes from fax.list, further ones
  // from fax.listOlder with the cursor of the page before, and an empty string ends the loop. A
  // page whose status isn't ok ends it too, with what was gathered so far.
  for (let call = 'fax.list()'; call;) {
    const listed = await run<FaxListResult>(page, call)
    faxes.push(...listed.items)
    call = listed.status === 'ok' && listed.nextCursor ? `fax.listOlder('${listed.nextCursor}')` : ''
  }
  return faxes
}

type Step = (chance: Chance, words: string) => unknown
/**
 * Staff steps must return a promise, because the test attaches its catch directly to the result.
 * Client and trouble steps may be synchronous.
 */
type StaffStep = (page: Page, chance: Chance, words: string) => Promise<unknown>

const phoneBy = ({ pick }: Chance) => pick(PHONES) ?? ''
/**
 * Gives two quoted arguments, ready to splice into a call. The draw comes from the seed, but the
 * row depends on what this computer lists at that moment. With no calls the id reads 'undefined',
 * and the test's catch swallows the refusal.
 */
const callBy = async (page: Page, { pick }: Chance) => `'${LINE}', '${pick(await callsOn(page))?.id}'`
const personBy = async (page: Page, { pick }: Chance) => pick(await peopleOn(page))
/**
 * Turns the words of a step into a number that belongs to that step: "Words 7" ends in "ds 7",
 * which leaves "7" and gives +14585550007. Four digits tell steps 0 to 9999 apart; from step 10000
 * on the numbers repeat, and shownOn would take two different faxes for one sent twice.
 */
const numberFrom = (words: string) => `+1458555${words.slice(-4).replace(/\D/g, '').padStart(4, '0')}`

/** Whoever reads that something may not have gone out tries again. */
async function insist(page: Page, call: string): Promise<unknown> {
  // A rejected call and an answer with ok false count as the same failure, and the identical call
  // is made once more. A second rejection is passed on to the caller. Since the first try may have
  // got through with just its answer lost, the repeat is what puts sentTwice to the test.
  const answer = await run<{ ok?: boolean }>(page, call).catch(() => ({ ok: false }))
  return answer.ok === false ? run(page, call) : answer
}

/**
 * Steps are picked by their position in this object, so adding, removing or moving an entry
 * changes what a known seed plays. The same goes for the client and trouble steps.
 */
const STAFF: Record<string, StaffStep> = {
  text: (page, chance, words) => run(page, `messages.send('${LINE}', '${phoneBy(chance)}', '${words}')`),
  textLater: (page, chance, words) => {
    // Due between 2 and just under 22 seconds from now, so that some texts can leave while the
    // steps still run and others can be cancelled first.
    const at = new Date(Date.now() + 2000 + chance.below(20_000)).toISOString()
    return run(page, `messages.send('${LINE}', '${phoneBy(chance)}', '${words}', [], '${at}')`)
  },
  cancelText: async (page, { pick }) => {
    const texts = await textsIn(page, pick(await conversationsOn(page))?.id)
    return run(page, `messages.cancelScheduled('${pick(texts.filter(({ status }) => status === 'scheduled'))?.id}')`)
  },
  callDone: async (page, chance) => run(page, `calls.markDone(${await callBy(page, chance)})`),
  crisisHandled: async (page, chance) => run(page, `calls.markCrisisHandled(${await callBy(page, chance)})`),
  crisisOpenAgain: async (page, chance) => run(page, `calls.undoCrisisHandled(${await callBy(page, chance)})`),
  addContact: (page, chance, words) =>
    run(page, `people.create({ first_name: '${words}', phones: ['${phoneBy(chance)}'] })`),
  editNote: async (page, chance, words) =>
    run(page, `people.update('${(await personBy(page, chance))?.person_id}', { notes: '${words}' })`),
  changeNumber: async (page, chance) => {
    // Starting at 1000 keeps the last part at four digits, from 1000 to 9999.
    const phone = `+1503555${1000 + chance.below(9000)}`
    return run(page, `people.update('${(await personBy(page, chance))?.person_id}', { phones: ['${phone}'] })`)
  },
  deleteContact: async (page, chance) => {
    const person = await personBy(page, chance)
    // The revision is the one this computer knows, which may be behind if a colleague has just
    // changed the contact.
    return run(page, `people.remove('${person?.person_id}', ${person?.rev})`)
  },
  mergeContacts: async (page, chance) => {
    // The list is read again for the second pick, and both picks can land on the same contact, so
    // a merge of somebody with themselves is among the cases.
    const [keep, drop] = [await personBy(page, chance), await personBy(page, chance)]
    return run(page, `people.merge('${keep?.person_id}', '${drop?.person_id}')`)
  },
  addQuickReply: (page, _chance, words) => run(page, `quickReplies.create('${words}', '${words}')`),
  tellTeam: (page, _chance, words) =>
    insist(page, `teamChat.send('${TEAM}', { body: '${words}', mentions: [], files: [], cards: [] })`),
  deleteTeamMessage: async (page, { pick }) => run(page, `teamChat.remove('${pick(await teamMessagesOn(page))?.id}')`),
  fax: async (page, _chance, words) => {
    const { numbers } = await run<FaxNumbersResult>(page, 'fax.numbers()')
    // Without a number, as during an outage, the screens offer no fax.
    if (!numbers[0]) return undefined
    // The number comes from the step's words, because a fax has no text in its record by which
    // shownOn could recognise a repeat.
    const fax = { faxNumberId: numbers[0].id, to: numberFrom(words), cover: null }
    return insist(page, `fax.send({ ...${JSON.stringify(fax)}, pdf: ${PDF} })`)
  },
  faxDone: async (page, { pick }) => run(page, `fax.setDone('${pick(await faxesOn(page))?.id}', true)`),
  bookVisit: async (page, chance) => {
    // From tomorrow up to 28 days ahead, never today.
    const day = addDay(dayOf(Date.now()), 1 + chance.below(28))
    const times = await run<OpenTimes | null>(page, `schedule.openTimes('${LINE}', '${day}')`)
    // Undefined when the day has no free time or no times came back. JSON.stringify then leaves
    // slot_start out, and the booking goes off without a time.
    const slot_start = chance.pick(times?.slots.filter(({ available }) => available) ?? [])?.start
    return run(page, `schedule.book('${LINE}', ${JSON.stringify({ slot_start, client_number: phoneBy(chance) })})`)
  },
  cancelVisit: async (page, { pick }) => run(page, `lines.cancelAppointment('${pick(await visitsOn(page))?.id}')`),
  block: (page, chance) => run(page, `blockedNumbers.block('${phoneBy(chance)}', 'settings')`),
  unblock: async (page, { pick }) => run(page, `blockedNumbers.unblock('${pick(await blockedOn(page))?.number}')`),
}

function clientSteps({ world }: Service): Record<string, Step> {
  // These steps change the service's world directly instead of going through its router, so
  // clients keep texting and calling during an outage. Fields in "more" override the ones before
  // them.
  const log = (phone: string, outcome: string, more = {}) => logCall(world, LINE, { phone, outcome, ...more })
  return {
    text: (chance, body) => textFromClient(world, LINE, { from: phoneBy(chance), body }),
    miss: (chance) => log(phoneBy(chance), 'missed'),
    crisis: (chance) => log(phoneBy(chance), 'crisis_988'),
    askForCall: (chance) => {
      const caller_phone = phoneBy(chance)
      requestCallback(world, LINE, log(caller_phone, 'ai_handled'), { caller_phone })
    },
    fax: (chance) => addFax(world, DEMO.practiceId, { number: phoneBy(chance) }),
    isCalledBack: (chance) => log(phoneBy(chance), 'answered', { direction: 'outbound', answeredBy: 'Sam Okafor' }),
  }
}

function troubleSteps({ router, signal }: Service, computers: readonly Computer[]): Record<string, Step> {
  // Kept before any step can replace it, so framesArrive can always put the real one back, even
  // after frames were switched off several times in a row.
  const send = signal.send.bind(signal)
  return {
    framesGetLost: () => (signal.send = () => {}),
    framesArrive: () => (signal.send = send),
    // One to five requests on whatever route comes next.
    answersGetLost: ({ below }) => router.fail('*', { kind: 'lost-answer' }, 1 + below(5)),
    sendsSeemToFail: () => {
      for (const route of SENDS) router.fail(route, { kind: 'lost-answer' })
    },
    socketsBreak: signal.drop,
    // The step returns at once and a timer ends the outage within three seconds, so other steps
    // run into it. If two outages overlap, the first timer to fire ends both.
    outage: ({ below }) => {
      router.reachOnly(() => false)
      signal.drop()
      setTimeout(() => router.reachOnly(() => true), below(3000))
    },
    // Anything from 20 minutes slow to 20 minutes fast. The end of the test doesn't set the clock
    // right, so the computers have to agree in spite of it.
    wrongClock: ({ below, pick }) => pick(computers)?.desk.setClock((below(41) - 20) * MINUTE_MS),
    // The loop waits for this step, so no new one starts until the computer is unlocked again.
    // Work that was already under way there may fail, and its own catch swallows that. A failed
    // restart isn't swallowed and fails the test.
    kill: async ({ pick }) => {
      const computer = pick(computers)
      await computer?.killApplication()
      await computer?.startAgain()
      if (computer) await unlock(computer)
    },
  }
}

/** "delivered" says more than "sent", and only some texts are reported as such. */
const standingOf = (status: unknown) => (status === 'delivered' || status === 'read' ? 'sent' : status)

/** Only Dana was ever on the lines that the practice gave up. */
const isShared = ({ line_id }: { line_id: string }) => line_id === LINE

/** The texts as the service knows them, but for cancelled ones. */
function textsAt({ world }: Service): Record<string, unknown> {
  const copies = envelopes(world).filter(
    (item) => isShared(item) && item.type === 'sms_message' && item.meta.delivery_status !== 'cancelled',
  )
  // A text without a delivery status came from a client and counts as received, the same word that
  // shownOn uses for inbound texts.
  return Object.fromEntries(
    copies.map(({ envelope_id, meta }) => [envelope_id, standingOf(meta.delivery_status) ?? 'received']),
  )
}

/** The ids of what the practice has, as the service knows them. */
const idsAt = ({ world }: Service): Record<string, string[]> => ({
  people: sealedPeople(world).flatMap(({ person_id, deleted }) => (deleted ? [] : person_id)),
  team: teamRecords(world).messages.flatMap(({ message_id, thread }) => (thread === TEAM ? message_id : [])),
  faxes: faxOf(world, DEMO.practiceId).faxes.map(({ row }) => row.id),
  visits: appointments(world).flatMap(({ id, line_id }) => (line_id === LINE ? id : [])),
  blocked: blocks(world).map(({ number }) => number),
})

/** What the computer shows of the shared line and of the practice. What somebody heard or read is that person's, and so is a text that never left. */
async function shownOn({ page }: Computer, service: Service) {
  const known = textsAt(service)
  const texts: [string, unknown][] = []
  // Collects what each step made unique, which is the body of texts and team messages and the
  // number of faxes. One list for all of them is enough, because a step produces at most one of
  // these.
  const sent: string[] = []
  for (const { id } of (await conversationsOn(page)).filter(isShared))
    for (const { id: textId, status, direction, body } of await textsIn(page, id)) {
      const standing = direction === 'inbound' ? 'received' : standingOf(status)
      // A text the service doesn't know is left out as long as the computer doesn't claim it was
      // sent. If it does claim that, the text stays in and the comparison with textsAt fails, as
      // it should for a text that was lost.
      if (!(textId in known) && standing !== 'sent') continue
      texts.push([textId, standing])
      sent.push(body ?? '')
    }
  // Folds a call's state into one string, so a mismatch reads plainly. A handled missed call
  // becomes "missed, done", and a crisis call still waiting becomes "crisis_988, open".
  const calls = (await callsOn(page))
    .filter(isShared)
    .map(({ id, outcome, done_at, waits }) => [
      id,
      `${outcome}${done_at === null ? '' : ', done'}${waits === 'crisis' ? ', open' : ''}`,
    ])
  const callbacks = await run<CallbackRequest[]>(page, 'callbacks.listOpen()')
  const [team, faxes] = [await teamMessagesOn(page), await faxesOn(page)]
  sent.push(...team.map(({ body }) => body), ...faxes.map(({ number }) => number ?? ''))
  // Keyed by id or sorted where the order may differ between computers, so a difference in arrival
  // order alone doesn't count for those parts.
  return {
    texts: Object.fromEntries(texts),
    calls: Object.fromEntries(calls) as Record<string, string>,
    callbacks: callbacks
      .filter(isShared)
      .map(({ id }) => id)
      .toSorted(),
    quickReplies: (await run<QuickRepliesState>(page, 'quickReplies.state()')).replies,
    byId: {
      people: Object.fromEntries((await peopleOn(page)).map((person) => [person.person_id, person])),
      team: Object.fromEntries(team.map(({ id, body }) => [id, body])),
      faxes: Object.fromEntries(faxes.map(({ id, number, status, done }) => [id, [number, status, done]])),
      visits: Object.fromEntries(
        (await visitsOn(page)).map(({ id, status, caller_number, caller_name }) => [
          id,
          [status, caller_number, caller_name],
        ]),
      ),
      blocked: Object.fromEntries((await blockedOn(page)).map(({ number, lines }) => [number, lines])),
    } as Record<string, object>,
    /** Each step writes words or dials a number of its own, so none may be here twice. */
    sentTwice: sent.filter((words, at) => /^(Words \d|\+1458555)/.test(words) && sent.indexOf(words) < at),
  }
}

test.each(SEED.split(',').map(Number))(
  'three computers end up with the same, whatever gets lost (seed %i)',
  async (seed) => {
    const service = await serve()
    const { router, signal } = service
    const computers = await office(service)
    const steps = { clients: clientSteps(service), staff: STAFF, troubles: troubleSteps(service, computers) }

    const underWay: Promise<unknown>[] = []
    for (let step = 0; step < Number(STEPS); step += 1) {
      // The steps overlap, so each makes its own choices.
      const chance = chanceFrom(seed * 100_000 + step)
      // The step number makes the words unique. Both numberFrom and the sentTwice pattern rely on
      // this form.
      const words = `Words ${step}`
      // Of 100 values, 0 to 24 are a client's step, 25 to 92 a colleague's and 93 to 99 trouble,
      // so about 25, 68 and 7 percent.
      const kind = chance.below(100)
      if (kind < 25) chance.pick(Object.values(steps.clients))?.(chance, words)
      else if (kind < 93) {
        const { page } = chance.pick(computers) ?? computers[0]
        // It may be refused, or fail with the connection.
        const work = chance
          .pick(Object.values(steps.staff))?.(page, chance, words)
          .catch(() => {})
        // About half of the staff steps are waited for. The others run on beside the following
        // steps, which is how colleagues get in each other's way.
        if (chance.below(2) === 0) await work
        else underWay.push(work ?? Promise.resolve())
      } else await chance.pick(Object.values(steps.troubles))?.(chance, words)
    }

    // Frames and requests have to work again before the open work is awaited, so that it can
    // finish. The arguments only satisfy the type; framesArrive ignores them.
    steps.troubles.framesArrive?.(chanceFrom(0), '')
    router.heal()
    await Promise.all(underWay)
    // An outage from one of the last steps may still be waiting for its timer, so it is ended
    // here.
    router.reachOnly(() => true)
    // Putting send back doesn't repeat the frames that were swallowed. Breaking the connections
    // once more makes the computers connect anew and catch up on what they missed.
    signal.drop()
    // Everything is read afresh on each try, from the service as well, because scheduled texts can
    // still leave while the computers catch up.
    await vi.waitFor(async () => {
      const [dana, sam, nora] = await Promise.all(computers.map((computer) => shownOn(computer, service)))
      if (!dana) throw new Error('There are no computers')
      // Dana's computer is checked against the service, and the other two against hers. Without
      // the first part, three computers that all lost the same thing would pass. The kind stands
      // at the head of both lists so that a failure names it.
      for (const [kind, ids] of Object.entries(idsAt(service)))
        expect([kind, ...Object.keys(dana.byId[kind] ?? {}).toSorted()]).toEqual([kind, ...ids.toSorted()])
      expect([dana.texts, dana.sentTwice]).toEqual([textsAt(service), []])
      expect(sam).toEqual(dana)
      expect(nora).toEqual(dana)
    }, soon)
  },
)
