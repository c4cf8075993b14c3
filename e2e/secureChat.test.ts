/*
 * Plays both sides of an encrypted chat between the desk and a client and checks what each one
 * sees, what is stored, and what survives failures. Each test gets its invite dialog from
 * withInviteDialog; calling invite sends the text and returns the link, which then opens either a
 * real page in clientBrowser or a scripted client through playSecureChat. Failures come from two
 * places: service.router spoils single requests, and service.signal cuts the live connection that
 * announces new messages. Where a test needs the computer to know nothing, both have to be down.
 */
import { readFileSync, statSync } from 'node:fs'
import { join } from 'node:path'

import type { Page } from 'playwright-core'
import sharp from 'sharp'
import { expect, test, vi } from 'vitest'

import { textFromClient } from '#standin/messages.ts'
import { deliveredInvites, secureChats } from '#standin/messages/secureChats.ts'
import { playSecureChat } from '#standin/messages/secureClient.ts'
import { refusing } from '#standin/router.ts'

import { atTheDesk } from './support/atTheDesk.ts'
import { accessibilityFaults } from './support/axe.ts'
import { clientBrowser } from './support/clientBrowser.ts'
import { filesWith } from './support/filesWith.ts'
import { PASSWORD } from './support/portal.ts'
import { confirm } from './support/settled.ts'
import { button, go, run, soon } from './support/steps.ts'

const SESSIONS = '/secure-chat/sessions'

const focusWindow = (page: Page) => page.evaluate("dispatchEvent(new Event('focus'))")

/**
 * sharp writes GPS tags through IFD3; 45/1 31/1 0/1 reads as 45 degrees, 31 minutes and 0 seconds
 * north. Without them, the later checks for missing EXIF would prove nothing.
 */
const photoWithLocation = (width: number, height: number) =>
  sharp({ create: { width, height, channels: 3, background: '#3a7' } })
    .withExif({ IFD3: { GPSLatitudeRef: 'N', GPSLatitude: '45/1 31/1 0/1' } })
    .jpeg()
    .toBuffer()

/** The invite dialog, opened from the thread of a client who has texted. */
async function withInviteDialog() {
  const desk = await atTheDesk()
  const { service, page } = desk
  textFromClient(service.world, 'willow-front', { from: '+15035550142', body: 'Can I send something private?' })
  await go(page, '/messages')
  await button(page, /something private/).click()
  await button(page, 'Secure chat').click()
  await page.getByText('Invite by text to (503) 555-0142').waitFor()

  // Handed out instead of run at once, so that a test can have an invite refused first. The link
  // is taken from the newest delivered invite, the way the client gets it.
  async function invite() {
    await confirm(page, 'Send invite')
    await page.getByText('You can write now.').waitFor()
    return deliveredInvites(service.world).at(-1)?.link ?? ''
  }
  const field = page.getByRole('textbox', { name: 'Secure message' })
  return { ...desk, invite, field, log: page.getByRole('log', { name: 'Secure chat messages' }) }
}

test('an invited client writes back from the link’s page, and photos lose their location both ways', async () => {
  const { service, kivo, page, invite, field, log } = await withInviteDialog()
  // Refused once. The second try must carry on with the chat already made, so the service ends up
  // with one chat, not two.
  service.router.fail(`POST ${SESSIONS}/:id/invite`, refusing(422, 'INVITE_UNDELIVERABLE'))
  await confirm(page, 'Send invite')
  await page.getByText('The invite wasn’t sent. Try again.').waitFor()
  expect(await accessibilityFaults(page)).toEqual([])
  const link = await invite()
  expect(secureChats(service.world)).toHaveLength(1)

  const picked = await photoWithLocation(4000, 3000)
  await page.locator('input[type=file]').setInputFiles({ name: 'Form.jpeg', mimeType: 'image/jpeg', buffer: picked })
  await page.getByText('location removed').waitFor()
  // The rare word marks the messages of both sides. At the end it is searched for on disk and in
  // the service's records.
  await field.fill('Quetzalcoatl, please sign this')
  await field.press('Control+Enter')

  const phone = await clientBrowser(link)
  await phone.getByText('Quetzalcoatl, please sign this').waitFor()
  await page.getByText(/Joined · invited/).waitFor()
  await log.getByText(', Read').waitFor()
  const [sent] = playSecureChat(service.world, link).received()
  const { exif, width } = await sharp(sent?.photo).metadata()
  // Picked at 4000 by 3000, the photo arrives 3000 wide and with no EXIF at all, so the location
  // is gone along with the rest.
  expect({ exif, width }).toEqual({ exif: undefined, width: 3000 })

  // Markup has to show as the characters that were typed. The desk's log is searched for the tags
  // themselves, which a message rendered in bold wouldn't contain.
  await phone.getByLabel('Message', { exact: true }).fill('Signed, <b>Quetzalcoatl</b>')
  await phone
    .getByLabel('Photo')
    .setInputFiles({ name: 'Signed.jpg', mimeType: 'image/jpeg', buffer: await photoWithLocation(900, 1200) })
  await phone.getByRole('button', { name: 'Send' }).click()
  await log.getByText('Signed, <b>Quetzalcoatl</b>').waitFor()
  await button(page, 'Open photo: signed.jpg').waitFor()
  expect(await accessibilityFaults(page)).toEqual([])

  await button(page, 'Open photo: signed.jpg').click()
  await confirm(page, 'Save photo')
  const password = page.getByPlaceholder('Your password')
  await password.fill('a guess')
  await password.press('Enter')
  await page.getByText('Incorrect password').waitFor()
  const path = join(kivo.userData(), '..', 'saved.jpg')
  // The answer to the save dialog is laid ready before the right password goes in, because the
  // dialog comes straight after it.
  await kivo.desk.answer('savePath', path)
  await password.fill(PASSWORD)
  await password.press('Enter')
  await page.getByText('Photo saved').waitFor()
  // Masking with 0o777 drops the file type from the mode and leaves the permissions: 0o600 lets
  // the owner alone read and write the copy.
  expect([(await sharp(readFileSync(path)).metadata()).exif, statSync(path).mode & 0o777]).toEqual([undefined, 0o600])

  await field.fill('The copy for you')
  // Refused once, with a draft in the field. The chat must stay open for a second try, and the
  // draft must still be readable after the end.
  service.router.fail(`POST ${SESSIONS}/:id/close`, refusing(409, 'REFUSED'))
  await button(page, 'End chat').click()
  await confirm(page, 'End chat')
  await page.getByText('Couldn’t end the chat. Try again.').waitFor()
  await confirm(page, 'End chat')
  await page.getByText('This chat has ended. The messages stay here.').waitFor()
  await page.getByText('Your draft: “The copy for you”').waitFor()
  await phone.getByText('This chat has ended.').waitFor()
  // The client wrote last, and can't be answered here any more.
  await page.getByText(/If their last one needs an answer/).waitFor()
  await page.getByRole('main').getByRole('button', { name: 'Text', exact: true }).click()
  await page.getByRole('textbox', { name: /^Text / }).waitFor()
  await page
    .getByRole('main')
    .getByRole('button', { name: /^Secure chat · / })
    .first()
    .click()
  await page.getByText(/If their last one needs an answer/).waitFor()
  await go(page, '/')
  await page.getByText(/^Secure chat · read, not settled yet/).waitFor()
  // Both sides have used the marker word by now, yet neither the program's folder nor the
  // service's records may hold it in readable form.
  expect(filesWith('Quetzalcoatl', kivo.userData())).toEqual([])
  expect(JSON.stringify(secureChats(service.world))).not.toContain('Quetzalcoatl')
})

test('a crafted photo is blocked and the next one opens; a failure or a lost answer costs nothing that was typed', async () => {
  const { service, page, invite, field, log } = await withInviteDialog()
  const client = playSecureChat(service.world, await invite())
  const photo = await photoWithLocation(640, 480)
  // A photo's size is stated apart from the picture, so the two can disagree.
  const claimed = { width: 640, height: 480 }
  await field.focus()
  // Not awaited: 14 characters at 100 ms each take about 1.4 seconds, and the 200 messages are
  // written in the meantime. The field must keep its focus and its text while they come in.
  const typing = page.keyboard.type('Half a thought', { delay: 100 })
  for (let count = 0; count < 200; count += 1) client.write(`Message ${count}`)
  await typing
  // The picture is 8193 wide though 640 by 480 is claimed, so the refusal has to rest on the
  // picture itself.
  client.sendPhoto(await photoWithLocation(8193, 8), claimed)
  // FF DA opens the scan in a JPEG. Keeping four bytes from there on leaves the headers whole and
  // drops the picture data.
  client.sendPhoto(photo.subarray(0, photo.indexOf(Buffer.from([0xff, 0xda])) + 4), claimed)
  // Here the picture is sound, and the claimed size and the name are wrong. It opens all the same,
  // as fine.jpg, with the path and the .exe gone.
  client.sendPhoto(photo, { width: 20_000, height: 1, name: '../../fine.exe' })
  // So many unread ones don't fit, and photos load once they are in view.
  await vi.waitFor(async () => {
    // Scrolled again on each try, since older messages that load above push the top further away.
    await log.evaluate((element) => element.scrollTo({ top: 0 }))
    expect(await button(page, 'Open photo: fine.jpg').count()).toBe(1)
  }, soon)
  await vi.waitFor(async () => expect(await log.getByText('couldn’t be opened safely').count()).toBe(2), soon)

  // Both reads stay refused until the heal, so neither the list nor the history can confirm
  // anything during the two sends.
  service.router.fail(`GET ${SESSIONS}`, refusing(503, 'UNAVAILABLE'), Infinity)
  service.router.fail(`GET ${SESSIONS}/:id/history`, refusing(503, 'UNAVAILABLE'), Infinity)
  await focusWindow(page)
  await page.getByText('Couldn’t check for new messages.').waitFor()
  expect(await field.inputValue()).toBe('Half a thought')

  // With the socket down too, nothing tells this computer that the message arrived.
  service.signal.answerHandshakes(false)
  service.signal.drop()
  // Two lost answers for two presses: each request reaches the service, and the program learns of
  // neither.
  service.router.fail(`POST ${SESSIONS}/:id/send`, { kind: 'lost-answer' }, 2)
  for (let press = 0; press < 2; press += 1) {
    await button(page, 'Send').click()
    await log.getByText('Kivo can’t tell whether this arrived.').waitFor()
  }
  expect(await field.inputValue()).toBe('Half a thought')
  service.router.heal()
  await focusWindow(page)
  // The field is emptied once the message is found in the chat, and not before.
  await vi.waitFor(async () => expect(await field.inputValue()).toBe(''), soon)
  // Two sends, yet one message at the client and one in the log: the repeat was recognised as the
  // same message.
  expect([client.received(), await log.getByText('Half a thought').count()]).toEqual([[{ body: 'Half a thought' }], 1])
})

test('a chat ends before its line is given up, and what either side never read still waits', async () => {
  const { service, page, invite } = await withInviteDialog()
  const client = playSecureChat(service.world, await invite())
  // On screen, it would count as seen.
  await go(page, '/help')
  // The client doesn't open this one, which is what missed_by_client reports after the chat is
  // closed.
  await run(page, `secureChat.sendMessage('${client.chat.id}', 'Are you safe?')`)
  const { invite_url } = await run<{ invite_url: string }>(
    page,
    "secureChat.createSession('willow-front', '+15035550177')",
  )
  // With the connection down, this computer hears nothing of what the second client writes next;
  // it has to turn up when the chat is closed.
  service.signal.answerHandshakes(false)
  service.signal.drop()
  playSecureChat(service.world, invite_url).write('I’m not safe at home')
  service.router.fail(`GET ${SESSIONS}`, refusing(503, 'UNAVAILABLE'), Infinity)
  // Without the list, nobody can tell which chats still have to end, so giving up the line must
  // fail as a whole. After the heal the same call ends both chats.
  await expect(run(page, "lines.deactivate('willow-front')")).rejects.toThrow('secure_chat_list_failed')
  service.router.heal()
  await run(page, "lines.deactivate('willow-front')")
  expect(client.chat.status).toBe('closed')
  const chats = await run<unknown[]>(page, "secureChat.listSessions('willow-front')")
  expect(chats).toHaveLength(2)
  expect(chats).toContainEqual(expect.objectContaining({ status: 'closed', missed_by_client: true }))
  expect(chats).toContainEqual(expect.objectContaining({ status: 'closed', unread_count: 1 }))
})

test('a message sent while the computer was offline shows as unread, until it is seen below what a colleague answered', async () => {
  const { service, page, invite } = await withInviteDialog()
  const link = await invite()
  const client = playSecureChat(service.world, link)
  await go(page, '/help')
  // A second player on the same link, writing for the practice's side.
  const colleague = playSecureChat(service.world, link, 'provider')
  // Twenty rounds of two make forty messages, so the one that matters comes far down in the chat.
  for (let at = 0; at < 20; at += 1) for (const one of [client, colleague]) one.write(`Thursday ${at}?`)
  service.signal.drop()
  await vi.waitFor(() => expect(service.signal.listening()).toBe(0), soon)
  // Remembers how many requests there were, so the wait below accepts just a history request made
  // after this point.
  const asked = service.router.seen.length
  client.write('Are you there?')
  await vi.waitUntil(() => service.router.seen.slice(asked).some(({ path }) => path.endsWith('/history')), soon)

  await go(page, '/messages')
  await button(page, /unread, secure chat/).click()
  await page.getByText('Are you there?').waitFor()
  await button(page, /unread, secure chat/).waitFor({ state: 'detached' })
})

test('a chat that is opened behind the lock screen stays unread until the unlock', async () => {
  const { service, page, invite } = await withInviteDialog()
  const client = playSecureChat(service.world, await invite())
  await run(page, 'session.lockNow()')
  const password = page.getByPlaceholder('Enter your password')
  await password.waitFor()
  client.write('Are you there?')
  await go(page, `/secure-chat/${client.chat.id}`)
  // Attached, not visible: the message is already in the page while the lock screen lies over it.
  await page.getByText('Are you there?').waitFor({ state: 'attached' })
  await password.fill(PASSWORD)
  const chats = () => run(page, "secureChat.listSessions('willow-front')")
  // Filling in the password is input too, but it must not count as reading the chat behind it.
  expect(await chats()).toMatchObject([{ unread_count: 1 }])

  await password.press('Enter')
  await password.waitFor({ state: 'detached' })
  // The unlock by itself doesn't count either; it takes the mouse movement below to bring the
  // number down to 0.
  expect(await chats()).toMatchObject([{ unread_count: 1 }])
  // Whoever typed the password sees the chat once they go on working.
  await page.mouse.move(300, 300)
  await vi.waitFor(async () => expect(await chats()).toMatchObject([{ unread_count: 0 }]), soon)
})
