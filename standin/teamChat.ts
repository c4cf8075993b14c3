/*
 * Keeps a practice's team messages, channels and read markers, and serves the messages as one feed
 * for each person and as a history for each line. Both send routes check the channel, then go
 * through postTeamMessage, which seals the text, files the message in cursor order and signals the
 * practice; the two readers page through that order. All state sits in one record of the world, so
 * handlers must change it there and not in a copy. Both delete routes share one check of sender
 * and role.
 */
import { randomUUID } from 'node:crypto'

import { channelThread, dmThread, lineThread, MAX_FILE_BYTES } from '#shared/team/teamChat.ts'
import { isRecordObject, recordOf, textOf, textOrNull, textsIn } from '#shared/values/read.ts'
import { sealedTo } from '#standin/envelopes.ts'
import { keyOf } from '#standin/keyRecords.ts'
import { ofLine } from '#standin/lines.ts'
import { ok, refuse, type Answer, type Routes } from '#standin/router.ts'
import { grantUpload, storedBytes } from '#standin/storage.ts'
import { fullName, signedIn, timestamp, type Caller, type World } from '#standin/world.ts'

interface Channel {
  id: string
  practiceId: string
  name: string
  visibility: 'general' | 'private'
  line_id: string | null
  created_by: string
  created_at: string
  members: string[]
}

/** Sealed on arrival; what is left in the clear says who may read it. */
interface Message {
  message_id: string
  practiceId: string
  thread: string
  /**
   * A sub, or an e-mail address when the sender's device runs the line-only build, so compare it
   * with both.
   */
  sender_id: string
  mentions: string[]
  created_at: string
  key_version: number
  ciphertext_b64: string
  idempotency_key: string | null
  channel_id: string | null
  recipient_id: string | null
}

interface TeamRecords {
  channels: Channel[]
  messages: Message[]
  /** Read markers of each person: thread to time. */
  read: Record<string, Record<string, string>>
}

export interface Draft {
  body?: unknown
  mentions?: unknown
  extras?: unknown
  idempotency_key?: unknown
}

const TAG_BYTES = 16

/**
 * Gives the live record, made on first use. Don't hold on to its messages array: removeMessage
 * puts a new array in its place, and a push to the old one would be lost.
 */
export const teamRecords = (world: World) =>
  world.feature<TeamRecords>('teamChat', () => ({ channels: [], messages: [], read: {} }))

const worksIn = (world: World, practiceId: string) =>
  world.records.memberships.filter((one) => one.practiceId === practiceId)

/**
 * Doesn't look at the practice, so callers must filter by it first, as channelsOf does.
 */
const maySee = (channel: Channel, sub: string) =>
  channel.visibility === 'general' || channel.created_by === sub || channel.members.includes(sub)

/** Puts a message where everyone finds it who may read it, and tells their computers. */
export function postTeamMessage(
  world: World,
  practiceId: string,
  sender: { id: string; name: string },
  to: { lineId?: string; channelId?: string | null; recipientId?: string | null },
  { body, mentions, extras, idempotency_key }: Draft,
): Message {
  const { messages } = teamRecords(world)
  // A repeated key gives back the first message, with no second entry and no second signal, so a
  // client may retry a send. A missing key is stored as null and never matches.
  const known = messages.find((one) => one.idempotency_key && one.idempotency_key === idempotency_key)
  if (known) return known
  const { lineId, channelId = null, recipientId = null } = to
  const place = { channel_id: channelId, recipient_id: recipientId }
  const payload = {
    type: 'team_message',
    sender_id: sender.id,
    sender_name: sender.name,
    body: textOf(body),
    mentions: textsIn(mentions),
    extras: isRecordObject(extras) ? extras : {},
    ...place,
  }
  const scope = lineId ? { scope_type: 'line', scope_id: lineId } : { scope_type: 'practice', scope_id: practiceId }
  // A line wins over a channel, and a channel over a direct message: with both lineId and
  // channelId the thread is the line's, while channel_id is still stored. The scope follows the
  // same lineId, so thread and scope agree.
  const message: Message = {
    message_id: randomUUID(),
    practiceId,
    thread: lineId ? lineThread(lineId) : channelId ? channelThread(channelId) : dmThread(sender.id, recipientId ?? ''),
    sender_id: sender.id,
    mentions: textsIn(mentions),
    created_at: timestamp(world),
    idempotency_key: textOrNull(idempotency_key),
    ...place,
    ...sealedTo(world, scope, payload),
  }
  messages.push(message)
  // The readers rely on this order. Messages of the same time, common with a clock in whole
  // seconds, are settled by their random id, so a new one isn't always last.
  messages.sort((one, other) => cursorOf(one).localeCompare(cursorOf(other)))
  world.signal(
    { type: 'envelope:new', content_type: 'team_message', envelope_id: message.message_id, line_id: lineId ?? null },
    { practiceId },
  )
  return message
}

export function createTeamChannel(
  world: World,
  practiceId: string,
  channel: Pick<Channel, 'name' | 'visibility' | 'created_by' | 'members'>,
): Channel {
  const created = {
    id: `ch-${randomUUID().slice(0, 8)}`,
    practiceId,
    line_id: null,
    created_at: timestamp(world),
    ...channel,
  }
  teamRecords(world).channels.push(created)
  return created
}

/**
 * Compared as text, so it needs timestamps of one fixed-width format; with the time in front, text
 * order is time order, and the id tells apart messages of one moment.
 */
const cursorOf = ({ created_at, message_id }: Message) => `${created_at}|${message_id}`

function removeMessage(world: World, message: Message): void {
  const records = teamRecords(world)
  records.messages = records.messages.filter((one) => one !== message)
  world.signal(
    { type: 'envelope:new', content_type: 'team_message_deleted', envelope_id: message.message_id },
    { practiceId: message.practiceId },
  )
}

export function teamChatRoutes(world: World): Routes {
  const channelsOf = ({ practiceId, person }: Caller) =>
    teamRecords(world).channels.filter((one) => one.practiceId === practiceId && maySee(one, person.sub))

  // A channel message is judged by the channel as it is now, not by who was in it when it was
  // sent; without a channel, the caller has to be sender or recipient.
  const isFor = (message: Message, caller: Caller) =>
    message.practiceId === caller.practiceId &&
    (message.channel_id
      ? channelsOf(caller).some(({ id }) => id === message.channel_id)
      : [message.sender_id, message.recipient_id].includes(caller.person.sub))

  // Turns the clear list of mentions into a yes or no for the caller; the full list travels only
  // inside the sealed payload.
  const itemFor = (
    { practiceId: _practice, mentions, idempotency_key: _key, ...message }: Message,
    caller: Caller,
  ) => ({
    ...message,
    mentions_me: mentions.includes(caller.person.sub),
  })

  const sent = ({ message_id, created_at }: Message): Answer => ok({ ok: true, message_id, created_at })

  /** In the line-only build, people are named by their e-mail addresses. */
  function senderOf({ person, deviceId }: Caller) {
    const appId = world.records.devices.find((one) => one.deviceId === deviceId)?.appId
    return { id: appId === 'kivo_line' ? person.email : person.sub, name: fullName(person) }
  }

  // The routes pass undefined both for an unknown id and for a message outside the caller's reach,
  // so both answer 404. Having sent the message, or being owner or admin, opens the way; anyone
  // else gets 403.
  function remove(message: Message | undefined, { person, practiceId }: Caller): Answer {
    if (!message) return refuse(404, 'NOT_FOUND')
    const role = worksIn(world, practiceId).find(({ sub }) => sub === person.sub)?.role
    if (![person.sub, person.email].includes(message.sender_id) && role !== 'owner' && role !== 'admin')
      return refuse(403, 'FORBIDDEN', {}, 'You can only delete your own messages.')
    removeMessage(world, message)
    return ok({ ok: true })
  }

  return {
    'GET /team/feed': signedIn(world, ({ query }, caller) => {
      const after = query.get('cursor') ?? ''
      const limit = Number(query.get('limit')) || 200
      // Strictly after the cursor, so the last item of one page doesn't come again in the next.
      // With 250 waiting and a limit of 200, the page holds 200, has_more is true and the cursor
      // is that of the 200th.
      const waiting = teamRecords(world).messages.filter(
        (one) => !one.thread.startsWith('line:') && isFor(one, caller) && cursorOf(one) > after,
      )
      const items = waiting.slice(0, limit)
      const last = items.at(-1)
      return ok({
        items: items.map((one) => itemFor(one, caller)),
        next_cursor: last ? cursorOf(last) : null,
        has_more: waiting.length > limit,
      })
    }),
    'POST /team/messages': signedIn(world, ({ body }, caller) => {
      const { channel_id, recipient_id, ...draft } = recordOf(body)
      if (!keyOf(world, { scope_type: 'practice', scope_id: caller.practiceId })) return refuse(409, 'NO_PRACTICE_KEY')
      const channelId = textOrNull(channel_id)
      const recipientId = textOrNull(recipient_id)
      if (channelId && !channelsOf(caller).some(({ id }) => id === channelId)) return refuse(403, 'NOT_IN_CHANNEL')
      const isColleague = worksIn(world, caller.practiceId).some(({ sub }) => sub === recipientId)
      if (!channelId && !isColleague) return refuse(404, 'RECIPIENT_NOT_FOUND', {}, 'This person isn’t here any more.')
      return sent(postTeamMessage(world, caller.practiceId, senderOf(caller), { channelId, recipientId }, draft))
    }),
    'DELETE /team/messages/:id': signedIn(world, ({ params }, caller) =>
      remove(
        teamRecords(world).messages.find((one) => one.message_id === params.id && isFor(one, caller)),
        caller,
      ),
    ),
    'GET /team/read': signedIn(world, (_request, { person }) =>
      ok({ threads: teamRecords(world).read[person.sub] ?? {} }),
    ),
    'PUT /team/read': signedIn(world, ({ body }, { person }) => {
      const given = Object.entries(recordOf(recordOf(body).threads)).map(([thread, at]) => [thread, textOf(at)])
      // Given markers replace stored ones and the rest stay: {a: 1, b: 2} with {b: 3} becomes {a:
      // 1, b: 3}.
      const threads = { ...teamRecords(world).read[person.sub], ...Object.fromEntries(given) }
      teamRecords(world).read[person.sub] = threads
      return ok({ threads })
    }),
    'GET /team/channels': signedIn(world, (_request, caller) =>
      ok({ channels: channelsOf(caller).map(({ practiceId: _practice, members: _members, ...channel }) => channel) }),
    ),
    'POST /team/channels': signedIn(world, ({ body }, caller) => {
      const { name, visibility, members } = recordOf(body)
      const { practiceId, person } = caller
      if (!textOf(name).trim()) return refuse(422, 'INVALID_BODY', {}, 'Name the channel.')
      // Ignores case and looks at the private channels too, so a name may be taken by a channel
      // that the caller can't see.
      const taken = teamRecords(world).channels.some(
        (one) => one.practiceId === practiceId && one.name.toLowerCase() === textOf(name).toLowerCase(),
      )
      if (taken) return refuse(409, 'CHANNEL_EXISTS')
      const { members: _members, ...channel } = createTeamChannel(world, practiceId, {
        name: textOf(name),
        visibility: visibility === 'private' ? 'private' : 'general',
        created_by: person.sub,
        members: textsIn(members),
      })
      return ok({ channel })
    }),
    'GET /team/channels/:id/members': signedIn(world, ({ params }, caller) => {
      const channel = channelsOf(caller).find(({ id }) => id === params.id)
      return channel
        ? ok({ members: channel.members.map((user_id) => ({ user_id })) })
        : refuse(404, 'CHANNEL_NOT_FOUND')
    }),
    'GET /team/people': signedIn(world, (_request, { practiceId }) =>
      ok({
        people: worksIn(world, practiceId).flatMap(({ sub, role }) => {
          const person = world.records.people.find((one) => one.sub === sub)
          return person ? [{ user_id: sub, name: fullName(person), role }] : []
        }),
      }),
    ),
    'POST /team/attachments/upload-url': signedIn(world, ({ body }) => {
      const size = Number(recordOf(body).size_bytes)
      // Negated so that NaN from a missing size is refused as well; size <= TAG_BYTES would be
      // false for it. A size of 16 fails, 17 passes.
      if (!(size > TAG_BYTES)) return refuse(422, 'INVALID_BODY')
      if (size > MAX_FILE_BYTES + TAG_BYTES) return refuse(413, 'ATTACHMENT_TOO_LARGE')
      const { id, ...grant } = grantUpload(world, 'application/octet-stream', size)
      return ok({ blob_id: id, ...grant })
    }),
    'GET /team/attachments/:id/download-url': signedIn(world, ({ params }) =>
      storedBytes(world, params.id ?? '')
        ? ok({ download_url: `${world.origin()}/storage/${params.id}` })
        : refuse(404, 'BLOB_NOT_FOUND'),
    ),
    'GET /lines/:id/team': ofLine(world, (line, { query }, caller) => {
      const newestFirst = teamRecords(world)
        .messages.filter(({ thread }) => thread === lineThread(line.id))
        .toReversed()
      const cursor = query.get('cursor')
      // The cursor names the last item of the page before, and + 1 starts after it: found at index
      // 99, the next page is 100 to 199. A cursor no longer in the list gives -1 + 1 = 0 and so
      // starts again at the newest.
      const start = cursor ? newestFirst.findIndex((one) => cursorOf(one) === cursor) + 1 : 0
      const end = start + (Number(query.get('limit')) || 100)
      const items = newestFirst.slice(start, end)
      // The feed gives a cursor with any page that has items; here it is null once nothing older
      // is left.
      const last = items.at(-1)
      return ok({
        items: items.map((one) => itemFor(one, caller)),
        next_cursor: last && newestFirst.length > end ? cursorOf(last) : null,
        has_more: newestFirst.length > end,
      })
    }),
    'POST /lines/:id/team/send': ofLine(world, (line, { body }, caller) => {
      const { channel_id, recipient_id, ...draft } = recordOf(body)
      const channelId = textOrNull(channel_id)
      if (channelId && !channelsOf(caller).some(({ id }) => id === channelId))
        return refuse(400, 'INVALID_CHANNEL', {}, 'Invalid channel')
      const to = { lineId: line.id, channelId, recipientId: textOrNull(recipient_id) }
      return sent(postTeamMessage(world, caller.practiceId, senderOf(caller), to, draft))
    }),
    'DELETE /lines/:id/team/:message': ofLine(world, (line, { params }, caller) =>
      remove(
        teamRecords(world).messages.find(
          (one) => one.message_id === params.message && one.thread === lineThread(line.id),
        ),
        caller,
      ),
    ),
  }
}
