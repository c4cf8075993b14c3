import { expect, test, vi } from 'vitest'

import type { OwnLinkRequest, PendingLinkRequest } from '#shared/account/deviceLinks.ts'
import type { EmailKeysStatus, ReadersChanged, SendersAnswer } from '#shared/email/emailSenders.ts'
import { recordOf } from '#shared/values/read.ts'
import { addressRecords } from '#standin/email/addressKeyRecords.ts'
import { emailOf } from '#standin/email/emailRecords.ts'

import { arriving, sender } from './support/addresses.ts'
import { launchKivo, launchMainProcess } from './support/launch.ts'
import { signIn, type Kivo } from './support/signIn.ts'
import { button, go, run, serve, soon } from './support/steps.ts'

// Three computers and a second sign-in take long on a busy machine.
vi.setConfig({ testTimeout: 240_000 })

/** A practice of three with two addresses of its own and a personal one. */
async function serveThree() {
  const service = await serve()
  const { world } = service
  const { people, memberships } = world.records
  const [dana] = people
  if (!dana) throw new Error('Nobody is there')
  // The spread keeps Dana's other fields, so Kim differs only in what is named here.
  people.push({ ...dana, sub: 'kivo:kim', email: 'kim@example.com', firstName: 'Kim', lastName: 'Ito' })
  memberships.push({ sub: 'kivo:kim', practiceId: 'willow', role: 'clinician' })
  for (const one of memberships) if (one.sub === 'kivo:sam') one.role = 'scheduler'
  const email = emailOf(world, 'willow')
  const own = sender('dana', { kind: 'personal', owner_sub: 'kivo:dana' })
  const shared = [sender('hello'), sender('billing')]
  // The records change in place, so the running service sees them. Dana's own address comes last,
  // and the check of the listed senders at the end of the first test counts on that place.
  Object.assign(email, { offered: true, address: 'hello@mail.kivo.example', senders: [...shared, own] })
  return { service, own, shared }
}

test('an added reader opens an address’s mail, a removed one opens no new mail, and a swapped device gets no key', async () => {
  const { service, own, shared } = await serveThree()
  const { world } = service
  const start = () => launchMainProcess({ service })
  const computers = await Promise.all([start(), start(), start()])
  const [danas, sams, kims] = computers
  let dana = await signIn(danas)
  // Both sign-ins start here but are awaited only in the loop below, so Dana's computer can
  // meanwhile wait for Sam's line to be listed.
  const colleagues = [signIn(sams, { email: 'sam@example.com' }), signIn(kims, { email: 'kim@example.com' })]
  await vi.waitFor(
    async () => expect(await run(dana, `deviceLinks.linesForRequester('kivo:sam')`)).toHaveLength(1),
    soon,
  )
  // The order matters for each colleague: their computer asks, Dana's approves that request id,
  // and the asking computer then polls for the outcome.
  for (const page of await Promise.all(colleagues)) {
    const { request_id } = await run<OwnLinkRequest>(page, 'deviceLinks.requestOwn()')
    await run(dana, `deviceLinks.approve('${request_id}', ['willow-front'])`)
    await run(page, `deviceLinks.pollOwn('${request_id}')`)
  }
  // Opening is retried, because a key may reach a computer a little later. staysShut asks once, so
  // it proves something only after a step that has already settled the keys.
  const opens = (kivo: Kivo, mail: ReturnType<typeof arriving>) =>
    vi.waitFor(async () => expect(await kivo.desk.openMail(...mail)).toEqual({ text: 'Hello' }), soon)
  const staysShut = (kivo: Kivo, mail: ReturnType<typeof arriving>) =>
    expect(kivo.desk.openMail(...mail)).rejects.toThrow('address_key_version_unavailable')

  // Every practice address is read by the whole team.
  await vi.waitFor(() => shared.forEach((one) => arriving(service, one, '')), soon)
  // Each pair gets a mail of its own: two addresses on three computers make six mails.
  for (const address of shared) for (const kivo of computers) await opens(kivo, arriving(service, address, 'Hello'))

  // This mail is kept and tried again later, to show that added readers can also open what came
  // before them.
  const first = arriving(service, own, 'Hello')
  await opens(danas, first)
  await staysShut(sams, first)
  // The list of readers replaces the earlier one, so leaving somebody out removes them. New
  // readers must also be named in added, or the change is refused with reader_not_confirmed.
  const change = (readers: string[], added: string[] = []) =>
    run<ReadersChanged>(
      dana,
      `emailSenders.readers(${JSON.stringify({ op: 'set', sender_id: own.id, readers, added })})`,
    )
  expect(await change(['kivo:sam', 'kivo:kim'])).toEqual({ ok: false, code: 'reader_not_confirmed' })
  // Dana is in the answer although the request leaves her out. Two keys are wrapped, for Sam and
  // for Kim.
  expect(await change(['kivo:sam', 'kivo:kim'], ['kivo:sam', 'kivo:kim'])).toMatchObject({
    readers: ['kivo:dana', 'kivo:kim', 'kivo:sam'],
    handover: { wrapped: 2, waiting: 0, refused: 0 },
  })
  await opens(sams, first)
  await opens(kims, first)

  // The next sign-in must sign with the same key: the service takes no other one from this computer.
  await run(dana, 'auth.logout()')
  dana = await signIn(danas)
  await opens(danas, first)
  // Sam is missing from this list, so he is removed and the key rotates. Mail that comes
  // afterwards carries version 2, which his computer never received.
  expect(await change(['kivo:kim'])).toMatchObject({ ok: true, rotated: true })
  const second = arriving(service, own, 'Hello')
  expect(second[1]).toBe(2)
  await opens(danas, second)
  await opens(kims, second)
  await staysShut(sams, second)

  // Whoever runs the service could name a key of their own for a reader's computer.
  const sam = world.records.devices.find((one) => one.sub === 'kivo:sam')
  const kim = world.records.devices.find((one) => one.sub === 'kivo:kim')
  if (!sam || !kim) throw new Error('A computer is missing')
  // Sam's record now holds Kim's public key. Adding him again must therefore end with 0 wrapped
  // and 1 refused, and the mail stays shut on his computer.
  sam.publicKey = kim.publicKey
  expect(await change(['kivo:kim', 'kivo:sam'], ['kivo:sam'])).toMatchObject({ handover: { wrapped: 0, refused: 1 } })
  await staysShut(sams, second)
  // Kim's computer may have tried and reported it as well.
  const reasons = addressRecords(world).events.map((event) => recordOf(event).reason)
  // The set folds repeated reports into one, so their number doesn't matter, but another reason
  // would fail the check.
  expect([...new Set(reasons)]).toEqual(['key_mismatch'])
  const notices = (await danas.desk.recorded()).notices.filter(({ body }) => body.includes('hand-over'))
  expect(notices).toHaveLength(1)

  const listed = await run<SendersAnswer>(dana, 'emailSenders.list()')
  expect(listed).toMatchObject({ state: 'ok', me: 'kivo:dana', senders: [{}, {}, { reader_list: 'verified' }] })
})

test('after a forgotten password, a computer that the recovery code linked reads mail once another one approves it', async () => {
  const { service, own } = await serveThree()
  const { world } = service
  const [first, second] = await Promise.all([launchKivo({ service }), launchKivo({ service })])
  const one = await signIn(first)
  // The address needs its key before the recovery begins, so this repeats until a mail can arrive.
  await vi.waitFor(() => arriving(service, own, ''), soon)
  const {
    codes: [code],
  } = await run<{ codes: string[] }>(one, 'recoveryCodes.regenerate()')

  // Her signing root stays under the password that she forgot.
  const [dana] = world.records.people
  // Only the service's record changes. The first computer stays usable and approves the second one
  // further down.
  if (dana) dana.password = 'new password'
  const two = await signIn(second, { password: 'new password' })
  await button(two, 'I don’t have my other device').click()
  // The code is typed twice: here to link the computer, and again after the notice about the
  // changed password to bring the keys back.
  await two.getByLabel('Recovery code').fill(String(code))
  await button(two, 'Link this computer').click()
  await two.getByText('stays linked and keeps working').waitFor()
  await button(two, 'Link this computer').click()
  await two.getByText('Your password changed').waitFor()
  await two.getByLabel('Recovery code').fill(String(code))
  await button(two, 'Bring them back').click()
  await two.getByRole('complementary', { name: 'Main' }).waitFor()
  // Gives undefined while the address isn't listed, so the poll simply goes on.
  const waitingFor = async () => {
    const { addresses } = await run<EmailKeysStatus>(two, 'emailKeys.status()')
    return addresses.find(({ sender_id }) => sender_id === own.id)?.waiting_for
  }
  await expect.poll(waitingFor, soon).toBe('this_device')

  await go(two, '/settings?tab=email-addresses')
  await button(two, 'Ask for approval').click()
  await two.getByRole('img', { name: /^Code/ }).waitFor()
  // The pending request is read only after the code is on the screen, since by then it has been
  // made.
  const [asking] = await run<PendingLinkRequest[]>(one, 'deviceLinks.listPending()')
  await run(one, `deviceLinks.approve('${asking?.request_id}', ['willow-front'])`)
  await two.getByRole('dialog').waitFor({ state: 'detached' })
  const mail = arriving(service, own, 'Hello')
  await vi.waitFor(async () => expect(await second.desk.openMail(...mail)).toEqual({ text: 'Hello' }), soon)
  await button(two, 'Ask for approval').waitFor({ state: 'detached' })
})
