/*
 * Plays secure chats between clients and the practice, through the same invite links that a client
 * would open. Seeding creates one chat that has ended and one still open, by writing as either
 * side at chosen minutes in the past. The record of delivered invites ties the code together:
 * creating an invite adds to it, and the links and actions are built from the invites in it whose
 * chats aren't closed.
 */
import { randomBytes } from 'node:crypto'

import { formatPhone } from '#shared/clients/phone.ts'
import { sealedTextTo } from '#standin/envelopes.ts'
import { closeChat, deliveredInvites, inviteBase, openChat, tellPractice } from '#standin/messages/secureChats.ts'
import { playSecureChat } from '#standin/messages/secureClient.ts'
import type { World } from '#standin/world.ts'

import type { Demo, DemoAction, DemoService } from './demo.ts'
import { CLIENTS, DEMO, worldAgo } from './demoPractice.ts'

/**
 * Has to match the size of the drawing below, because it is sent along as the photo's dimensions.
 */
const CARD_SIZE = { width: 860, height: 540 }
const CARD = `<svg xmlns="http://www.w3.org/2000/svg" width="860" height="540" font-family="sans-serif">
  <rect width="860" height="540" fill="#cdbfa8"/><rect x="50" y="45" width="760" height="450" rx="28" fill="#fff"/>
  <path d="M50 165V73a28 28 0 0 1 28-28h704a28 28 0 0 1 28 28v92z" fill="#2b5c8a"/>
  <text x="90" y="122" font-size="44" font-weight="bold" fill="#fff">Example Health Plan</text>
  <g font-size="34" fill="#22303c"><text x="90" y="260">JORDAN ELLIS</text>
  <text x="90" y="330">Member ID 000 123 456</text><text x="90" y="400">Group 0042</text></g></svg>`

/** A photo as a phone takes it, with the place in its metadata. */
async function insuranceCard(): Promise<Buffer> {
  // Loaded when a photo is first needed, so the module itself can load without the image library.
  const { default: sharp } = await import('sharp')
  // EXIF writes degrees, minutes and seconds as fractions, so this is 45° 31′ 0″ north. In sharp,
  // IFD3 is the block for GPS tags.
  const place = { GPSLatitudeRef: 'N', GPSLatitude: '45/1 31/1 0/1' }
  return sharp(Buffer.from(CARD)).withExif({ IFD3: place }).jpeg().toBuffer()
}

/** An invite that a colleague sent from another computer. */
export function inviteFromColleague(world: World, phone: string): string {
  const key = randomBytes(32)
  // The practice's copy of the key is sealed to the same line that the chat is opened on. The
  // client gets the key in the link instead, so both sides hold the same 32 bytes.
  const sealedKey = sealedTextTo(
    world,
    { scope_type: 'line', scope_id: DEMO.frontDesk },
    key.toString('base64'),
  ).ciphertext_b64
  const chat = openChat(world, { lineId: DEMO.frontDesk, phone, email: null, sealedKey })
  // The key stands after the “#”, a part that browsers don't send to the server. It uses base64url
  // because plain base64 can contain “+”, “/” and “=”.
  const link = `${inviteBase(world, chat)}#k=${key.toString('base64url')}`
  deliveredInvites(world).push({ to: phone, link })
  return link
}

async function seed(world: World): Promise<void> {
  // The two helpers open the same link, one as the client and one as the provider. The minutes say
  // how long ago it happens, so a smaller number is later.
  const client = (link: string, minutes: number) => playSecureChat(worldAgo(world, minutes), link)
  const practice = (link: string, minutes: number) => playSecureChat(worldAgo(world, minutes), link, 'provider')

  // 26 hours, or 1,560 minutes. The invite goes out then, and the messages follow 1,559, 1,551 and
  // 1,548 minutes ago; the order of the calls has to follow that order too.
  const yesterday = 26 * 60
  const ended = inviteFromColleague(worldAgo(world, yesterday), CLIENTS.priya.phone)
  practice(ended, yesterday - 1).write('Hi Priya, this chat is private. What would you like the letter to say?')
  client(ended, yesterday - 9).write('Just the dates I attended, please. Nothing about why.')
  practice(ended, yesterday - 12).write('Understood. Dana will have it ready on Thursday.')
  const { chat } = client(ended, 0)
  // Marks the messages read at the chat's last activity instead of now, so the reading falls in
  // the past with the rest.
  for (const message of chat.messages) message.read_at = chat.lastActivityAt
  closeChat(world, chat)

  const open = inviteFromColleague(worldAgo(world, 22), CLIENTS.jordan.phone)
  practice(open, 21).write('Hi Jordan, you can send a photo of your new insurance card here.')
  client(open, 7).sendPhoto(await insuranceCard(), { ...CARD_SIZE, name: 'Insurance card.jpg' })
  client(open, 6).write('Here it is. It starts on the 1st. Do you need the back too?')
  tellPractice(world, client(open, 0).chat, 'session-joined')
}

export function secureChatDemo({ world }: DemoService): Demo {
  // Falls back from the client's name to the formatted phone, and to the raw value if formatting
  // gives nothing.
  const nameOf = (to: string) =>
    Object.values(CLIENTS).find(({ phone }) => phone === to)?.name ?? (formatPhone(to) || to)
  const openInvites = () =>
    [...new Map(deliveredInvites(world).map(({ to, link }) => [link, nameOf(to)]))]
      .filter(([link]) => playSecureChat(world, link).chat.status !== 'closed')
      .reverse()

  function actions(): DemoAction[] {
    const invites = openInvites().map(([value, label]) => ({ value, label }))
    if (invites.length === 0) return []
    // The three actions share this field, and its name is the key under which each run receives
    // the chosen link.
    const chat = { name: 'link', label: 'Client', value: invites }
    const photos = [
      { value: 'card', label: 'An insurance card' },
      { value: 'damaged', label: 'A damaged file' },
    ]
    return [
      {
        label: 'Write in the chat',
        fields: [chat, { name: 'body', label: 'Message', value: 'Could we talk about my dosage on Friday?' }],
        run: ({ link = '', body = '' }) => {
          playSecureChat(world, link).write(body)
          return 'The client has written.'
        },
      },
      {
        label: 'Send a photo',
        fields: [chat, { name: 'photo', label: 'Photo', value: photos }],
        run: async ({ link = '', photo }) => {
          const card = await insuranceCard()
          // The damaged file is the first 40 bytes of the real card, so it begins like a JPEG and
          // then breaks off. It is sent with the same dimensions as the whole one.
          playSecureChat(world, link).sendPhoto(photo === 'card' ? card : card.subarray(0, 40), CARD_SIZE)
          return 'The client has sent a photo.'
        },
      },
      {
        label: 'Let the chat expire',
        fields: [chat],
        run: ({ link = '' }) => {
          closeChat(world, playSecureChat(world, link).chat)
          return 'The chat has ended.'
        },
      },
    ]
  }

  return {
    title: 'Secure chat',
    seed: () => seed(world),
    links: () => openInvites().map(([href, name]) => ({ label: `Open the invite link as ${name}`, href })),
    actions,
  }
}
