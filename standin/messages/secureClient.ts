/*
 * Gives the client's end of a secure chat in two forms: routes that a browser page calls, and a
 * player that does the same work in process. The routes pass ciphertext along and hold no key;
 * playSecureChat takes the key from the link and does its own encrypting and decrypting. Both
 * forms change the same chat records, through visit for joining and reading and through relay for
 * sending.
 */
import { createCipheriv, createDecipheriv, randomBytes, randomUUID } from 'node:crypto'

import { recordOf } from '#shared/values/read.ts'
import { ok, refuse, type Answer, type Handler, type Request, type Routes } from '#standin/router.ts'
import type { World } from '#standin/world.ts'

import { relay, secureChats, tellPractice, uploadTicket, type RelayedMessage, type SecureChat } from './secureChats.ts'
import { secureClientPage } from './secureClientPage.ts'

/** The client has the chat open: it counts as joined, and the practice's messages as read. */
function visit(world: World, chat: SecureChat): void {
  // A closed chat stays as it is and tells the practice nothing.
  if (chat.status === 'closed') return
  if (chat.status === 'pending') {
    chat.status = 'active'
    tellPractice(world, chat, 'session-joined')
  }
  // One time serves the whole batch, so the messages and the event agree on it.
  const read_at = world.now()
  // Messages already read are left out, so a page that polls causes no second read event for them.
  const unread = chat.messages.filter((message) => message.direction === 'provider' && message.read_at === null)
  for (const message of unread) message.read_at = read_at
  if (unread.length > 0)
    tellPractice(world, chat, 'read', { message_ids: unread.map((one) => one.message_id), read_at })
}

/** The page behind an invite link. Its key is in the link's fragment, which no request carries. */
export function secureClientRoutes(world: World): Routes {
  const ofChat =
    (handler: (chat: SecureChat, request: Request) => Answer): Handler =>
    (request) => {
      const chat = secureChats(world).find(({ id }) => id === request.params.id)
      return chat ? handler(chat, request) : refuse(404, 'SESSION_NOT_FOUND')
    }

  return {
    'GET /s/:id': ofChat(() => ok(secureClientPage)),
    'POST /s/:id/visit': ofChat((chat) => {
      // The visit comes first so that the answer already carries the joined status and the read
      // times.
      visit(world, chat)
      return chat.status === 'closed' ? refuse(410, 'SESSION_CLOSED') : ok({ messages: chat.messages })
    }),
    'POST /s/:id/send': ofChat((chat, { body }) => relay(world, chat, 'patient', body)),
    'POST /s/:id/upload-url': ofChat((chat, { body }) => uploadTicket(world, chat, recordOf(body).size_bytes)),
  }
}

/** Plays whoever holds an invite link, without a browser. */
export function playSecureChat(world: World, link: string, direction: RelayedMessage['direction'] = 'patient') {
  // A link ending in /s/abc#k=QUJD gives id abc and fragment QUJD. A link of another shape gives
  // no id, finds no chat and throws below.
  const [, id, fragment = ''] = /\/s\/([^#]+)#k=(.+)$/.exec(link) ?? []
  const key = Buffer.from(fragment, 'base64url')
  const chat = secureChats(world).find((one) => one.id === id)
  if (!chat) throw new Error('This link opens no chat')

  function encrypt(plain: Buffer): { iv: string; encrypted: string } {
    const iv = randomBytes(12)
    const cipher = createCipheriv('aes-256-gcm', key, iv)
    // Web Crypto expects the 16-byte tag at the end of the ciphertext, while Node keeps it apart,
    // so it is appended here. getAuthTag works only after final.
    const encrypted = Buffer.concat([cipher.update(plain), cipher.final(), cipher.getAuthTag()])
    return { iv: iv.toString('base64'), encrypted: encrypted.toString('base64') }
  }

  function decrypt(iv: string, encrypted: string): Buffer {
    const bytes = Buffer.from(encrypted, 'base64')
    // The last 16 bytes are the tag. With a wrong key or altered bytes, final throws.
    const decipher = createDecipheriv('aes-256-gcm', key, Buffer.from(iv, 'base64')).setAuthTag(bytes.subarray(-16))
    return Buffer.concat([decipher.update(bytes.subarray(0, -16)), decipher.final()])
  }

  const send = (payload: object): void => {
    if (direction === 'patient') visit(world, chat)
    const { iv, encrypted } = encrypt(Buffer.from(JSON.stringify(payload)))
    relay(world, chat, direction, { message_id: randomUUID(), ciphertext: encrypted, nonce: iv })
  }

  return {
    chat,
    visit: () => visit(world, chat),
    write: (body: string) => send({ type: 'text', body }),
    /** Sends the bytes as they are, and claims about them whatever it is told to. */
    sendPhoto: (bytes: Buffer, claims: object) => {
      // The photo has its own iv, which travels inside the encrypted payload; the message around
      // it gets another.
      const { iv, encrypted } = encrypt(bytes)
      const blob_id = randomUUID()
      // The blob is stored before the message that names it is sent.
      chat.blobs[blob_id] = encrypted
      send({ type: 'image', blob_id, iv, mime: 'image/jpeg', size: bytes.length, name: 'photo.jpg', ...claims })
    },
    /** What the practice has sent. */
    received: () =>
      chat.messages
        .filter((message) => message.direction === 'provider')
        .map(({ nonce, ciphertext }) => {
          const { body, blob_id, iv } = JSON.parse(decrypt(nonce, ciphertext).toString()) as Record<string, string>
          const blob = chat.blobs[blob_id ?? '']
          return { body, ...(blob && iv && { photo: decrypt(iv, blob) }) }
        }),
  }
}
