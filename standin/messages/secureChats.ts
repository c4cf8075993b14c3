/*
 * Runs encrypted chats between a practice and a client, from opening and inviting to relaying
 * messages, storing photos and closing. The world's list of chats is the shared state. The
 * practice's routes reach a chat through ofChat, which checks the caller's access to its line,
 * while the storage routes go by the ids in the address. A photo takes two steps: uploadTicket
 * reserves an id, then a PUT to storage fills it. Messages and closings are signalled to the
 * practice, and a timer closes chats whose time is up.
 */
import { randomUUID } from 'node:crypto'

import { HOUR_MS } from '#shared/time/day.ts'
import { recordOf, textOf } from '#shared/values/read.ts'
import { phoneHash } from '#standin/envelopes.ts'
import { isAdmin, lineAnswer, lineRecords } from '#standin/lines.ts'
import { ok, refuse, type Answer, type Handler, type Request, type Routes } from '#standin/router.ts'
import { signedIn, type Caller, type World } from '#standin/world.ts'

const LIFETIME_MS = 4 * HOUR_MS
/**
 * Counted from the last relayed message, or from the opening if there is none; fetching history or
 * uploading a photo doesn't extend it.
 */
const IDLE_MS = HOUR_MS
const PAGE_SIZE = 50
const MAX_PHOTOS = 50
/**
 * Comes to 10,485,776 bytes, and a stated size of exactly that still passes.
 */
const MAX_PHOTO_BYTES = 10 * 1024 * 1024 + 16

export interface RelayedMessage {
  message_id: string
  session_id: string
  direction: 'patient' | 'provider'
  ciphertext: string
  nonce: string
  timestamp: number
  read_at: number | null
}

/** The service relays ciphertext, and holds the chat's key only sealed to the line. */
export interface SecureChat {
  id: string
  lineId: string
  phone: string
  email: string | null
  sealedKey: string
  status: 'pending' | 'active' | 'closed'
  createdAt: number
  /**
   * Moved on by relay, which also uses it to keep the timestamps in order.
   */
  lastActivityAt: number
  messages: RelayedMessage[]
  /** Encrypted photos in base64; null until uploaded. */
  blobs: Record<string, string | null>
}

export const secureChats = (world: World) => world.feature<SecureChat[]>('secureChats', () => [])

/** The invites on the clients' phones and in their mailboxes. Only here do the links, with their keys, remain. */
export const deliveredInvites = (world: World) =>
  world.feature<{ to: string; link: string }[]>('secureInvites', () => [])

export const inviteBase = (world: World, { id }: SecureChat) => `${world.origin()}/s/${id}`

export function tellPractice(world: World, chat: SecureChat, event: string, details: object = {}): void {
  // The signal goes to the practice that has the line now; if the line is gone, nobody is told.
  const practiceId = lineRecords(world).find(({ id }) => id === chat.lineId)?.practiceId
  if (practiceId) world.signal({ type: `secure-chat:${event}`, session_id: chat.id, ...details }, { practiceId })
}

export function closeChat(world: World, chat: SecureChat): void {
  // Closed chats stay in the list and the timer meets them again every second, so without this the
  // practice would get session-closed over and over.
  if (chat.status === 'closed') return
  chat.status = 'closed'
  tellPractice(world, chat, 'session-closed')
}

function closeExpiredChats(world: World): void {
  // The earlier limit wins. A chat opened at 09:00 with its last message at 10:30 closes at 11:30;
  // with messages until 12:45 it closes at 13:00, four hours after it opened.
  for (const chat of secureChats(world))
    if (world.now() >= Math.min(chat.createdAt + LIFETIME_MS, chat.lastActivityAt + IDLE_MS)) closeChat(world, chat)
}

export function openChat(
  world: World,
  fields: Pick<SecureChat, 'lineId' | 'phone' | 'email' | 'sealedKey'>,
): SecureChat {
  const times = { createdAt: world.now(), lastActivityAt: world.now() }
  // Pending until something else changes the status; closing works from there too.
  const chat: SecureChat = { id: randomUUID(), ...fields, status: 'pending', ...times, messages: [], blobs: {} }
  secureChats(world).push(chat)
  return chat
}

/** Takes each message id once. */
export function relay(world: World, chat: SecureChat, direction: RelayedMessage['direction'], body: unknown): Answer {
  const given = recordOf(body)
  const [message_id, ciphertext, nonce] = [textOf(given.message_id), textOf(given.ciphertext), textOf(given.nonce)]
  if (!message_id || !ciphertext || !nonce) return refuse(422, 'INVALID_BODY')
  const known = chat.messages.find((message) => message.message_id === message_id)
  // A repeated id gets the first timestamp back, with no second copy or signal. This comes before
  // the closed test, so a sender who retries a message that did arrive gets a success even if the
  // chat has closed since.
  if (known) return ok({ ok: true, timestamp: known.timestamp })
  if (chat.status === 'closed') return refuse(410, 'SESSION_CLOSED')

  // Keeps timestamps strictly rising within a chat, even for messages in the same millisecond: if
  // the last activity was at 1000 and the clock still says 1000, this message gets 1001.
  const timestamp = Math.max(world.now(), chat.lastActivityAt + 1)
  const message = { message_id, session_id: chat.id, direction, ciphertext, nonce, timestamp, read_at: null }
  chat.messages.push(message)
  chat.lastActivityAt = timestamp
  tellPractice(world, chat, 'message', message)
  return ok({ ok: true, timestamp })
}

const blobUrl = (world: World, chat: SecureChat, blobId: string) => `${world.origin()}/storage/${chat.id}/${blobId}`

export function uploadTicket(world: World, chat: SecureChat, size: unknown): Answer {
  if (chat.status === 'closed') return refuse(410, 'SESSION_CLOSED')
  if (Number(size) > MAX_PHOTO_BYTES) return refuse(413, 'ATTACHMENT_TOO_LARGE')
  // Counts reserved ids, so a ticket that was never used for an upload still takes one of the 50
  // places.
  if (Object.keys(chat.blobs).length >= MAX_PHOTOS) return refuse(409, 'ATTACHMENT_LIMIT')
  const blob_id = randomUUID()
  // The null entry is what lets the PUT through, since storage accepts only ids that are already
  // present.
  chat.blobs[blob_id] = null
  const upload_headers = { 'Content-Type': 'application/octet-stream' }
  return ok({ ok: true, blob_id, upload_url: blobUrl(world, chat, blob_id), upload_method: 'PUT', upload_headers })
}

/**
 * Leaves out the messages and the sealed key, and gives the phone only as a hash. The expiry shown
 * is the four-hour limit; an idle chat closes sooner.
 */
const listed = (chat: SecureChat) => ({
  session_id: chat.id,
  patient_phone_hash: phoneHash(chat.phone),
  status: chat.status,
  created_at: chat.createdAt,
  last_activity_at: chat.lastActivityAt,
  expires_at: chat.createdAt + LIFETIME_MS,
})

/** The practice's side of secure chats, and the storage for their photos. */
export function secureChatRoutes(world: World): Routes {
  setInterval(() => closeExpiredChats(world), 1000).unref()

  // Finds the line only if it belongs to the caller's practice and the caller is a member of it or
  // an admin. The result is undefined both for an unknown line and for one out of reach.
  const lineOf = (caller: Caller, lineId: unknown) =>
    lineRecords(world).find(
      ({ id, practiceId, members }) =>
        id === lineId &&
        practiceId === caller.practiceId &&
        (members.includes(caller.person.sub) || isAdmin(world, caller)),
    )

  const ofChat = (handler: (chat: SecureChat, request: Request, caller: Caller) => Answer): Handler =>
    signedIn(world, (request, caller) => {
      const chat = secureChats(world).find(({ id }) => id === request.params.id)
      // A chat on a line out of the caller's reach gets the same answer as one that doesn't exist.
      return chat && lineOf(caller, chat.lineId) ? handler(chat, request, caller) : refuse(404, 'SESSION_NOT_FOUND')
    })

  /** A storage service has no use for the API's token, and must never see it. */
  const inStorage =
    (handler: (blobs: SecureChat['blobs'], blobId: string, request: Request) => Answer): Handler =>
    (request) => {
      if (request.headers.authorization) return refuse(400, 'UNEXPECTED_AUTHORIZATION')
      const { id, blob = '' } = request.params
      const blobs = secureChats(world).find((chat) => chat.id === id)?.blobs
      // Tests for the key and not the value, because a reserved photo is still null when its
      // upload arrives.
      return blobs && blob in blobs ? handler(blobs, blob, request) : refuse(404, 'NO_SUCH_KEY')
    }

  return {
    'POST /secure-chat/sessions': signedIn(world, ({ body }, caller) => {
      const { line_id, patient_phone, patient_email, sealed_session_key } = recordOf(body)
      const line = lineOf(caller, line_id)
      if (!line) return refuse(403, 'NOT_MEMBER')
      const [phone, sealedKey] = [textOf(patient_phone), textOf(sealed_session_key)]
      // Takes a plus sign and 7 to 15 digits with nothing between them: +1234567 passes, while a
      // number with spaces doesn't.
      if (!/^\+\d{7,15}$/.test(phone) || !sealedKey) return refuse(422, 'INVALID_BODY')
      const chat = openChat(world, { lineId: line.id, phone, email: textOf(patient_email) || null, sealedKey })
      return ok({ ok: true, session_id: chat.id, invite_url_base: inviteBase(world, chat) })
    }),
    'GET /secure-chat/sessions': signedIn(world, ({ query }, caller) => {
      const line = lineOf(caller, query.get('line_id'))
      if (!line) return refuse(403, 'NOT_MEMBER')
      return ok({
        ok: true,
        sessions: secureChats(world)
          .filter(({ lineId }) => lineId === line.id)
          .map(listed),
      })
    }),
    'POST /secure-chat/sessions/:id/invite': ofChat((chat, { body }, caller) => {
      const link = textOf(recordOf(body).invite_url)
      const line = lineOf(caller, chat.lineId)
      // Goes by text when the line can send texts, otherwise by email, which may be null and then
      // makes the invite undeliverable.
      const to = line && lineAnswer(world, line).sms_enabled ? chat.phone : chat.email
      if (chat.status === 'closed') return refuse(410, 'SESSION_CLOSED')
      // The link must lead to this very chat and go on with a fragment. Browsers don't send the
      // fragment along in requests, so a key placed there stays out of them.
      if (!to || !link.startsWith(`${inviteBase(world, chat)}#`)) return refuse(422, 'INVITE_UNDELIVERABLE')
      deliveredInvites(world).push({ to, link })
      return ok({ ok: true })
    }),
    'POST /secure-chat/sessions/:id/close': ofChat((chat) => {
      closeChat(world, chat)
      return ok({ ok: true })
    }),
    'POST /secure-chat/sessions/:id/send': ofChat((chat, { body }) => relay(world, chat, 'provider', body)),
    'GET /secure-chat/sessions/:id/history': ofChat(({ messages }, { query }) => {
      // The cursor is the index of the page's first message, and without one Number(null) gives 0.
      // With 120 messages the pages start at 0, 50 and 100, and the third has no next_cursor.
      const end = Number(query.get('cursor')) + PAGE_SIZE
      const next_cursor = end < messages.length ? String(end) : null
      return ok({ ok: true, messages: messages.slice(end - PAGE_SIZE, end), next_cursor })
    }),
    'GET /secure-chat/sessions/:id/key': ofChat((chat) =>
      ok({ ok: true, line_id: chat.lineId, sealed_session_key: chat.sealedKey }),
    ),
    'POST /secure-chat/sessions/:id/attachments/upload-url': ofChat((chat, { body }) =>
      uploadTicket(world, chat, recordOf(body).size_bytes),
    ),
    'GET /secure-chat/sessions/:id/attachments/:blob/download-url': ofChat((chat, { params: { blob = '' } }) =>
      chat.blobs[blob]
        ? ok({ ok: true, download_url: blobUrl(world, chat, blob) })
        : refuse(404, 'ATTACHMENT_NOT_FOUND'),
    ),

    'PUT /storage/:id/:blob': inStorage((blobs, blobId, { bytes }) => {
      // This is the chat's own object, so the photo is at once available for download. A second
      // PUT to the same id replaces the first.
      blobs[blobId] = bytes.toString('base64')
      return ok()
    }),
    'GET /storage/:id/:blob': inStorage((blobs, blobId) => {
      const stored = blobs[blobId]
      const headers = { 'Content-Type': 'application/octet-stream' }
      // A photo that is reserved but not uploaded is answered like a missing one; otherwise the
      // base64 is turned back into the bytes that came in.
      return stored ? { ...ok(Buffer.from(stored, 'base64')), headers } : refuse(404, 'NO_SUCH_KEY')
    }),
  }
}
