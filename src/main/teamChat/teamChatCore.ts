import { randomUUID } from 'node:crypto'
import { readFile, stat } from 'node:fs/promises'
import { basename, extname } from 'node:path'

import { linePath } from '#main/core/api/paths.ts'
import { attempt } from '#main/core/async/attempt.ts'
import { createRetries } from '#main/core/async/retries.ts'
import type { startSaving } from '#main/core/desktop/startSaving.ts'
import { shortError, warnOf } from '#main/core/logEvent.ts'
import { dataOf, refusalOf } from '#main/core/signedInRequest.ts'
import type { createUnsettled } from '#main/core/unsettledCore.ts'
import { oneMoreRun } from '#shared/oneMoreRun.ts'
import { errorMessageIn, listOf, recordOf, textOrNull, timeOrNull } from '#shared/read.ts'
import {
  channelThread,
  dmPeer,
  dmThread,
  IMAGE_TYPES,
  lineThread,
  MAX_FILE_BYTES,
  MAX_FILES,
  threadKind,
  threadTarget,
  type PickedFile,
  type TeamChannel,
  type TeamChatCard,
  type TeamChatCounts,
  type TeamChatFile,
  type TeamChatMessage,
  type TeamChatOverview,
  type TeamChatPerson,
  type TeamChatState,
  type TeamChatThreadSummary,
} from '#shared/teamChat.ts'

import { createReadMarkers } from './readMarkersCore.ts'
import { messageOf, type Member, type TeamChatDeps } from './teamChatContext.ts'
import { channelFromApi, failed, parseTeamPayload, personFromApi } from './teamChatRecords.ts'
import type { MessageRow } from './teamChatStore.ts'
import { createTeamSync } from './teamSyncCore.ts'

const TYPE_BY_EXT = new Map([
  ['.png', 'image/png'],
  ['.jpg', 'image/jpeg'],
  ['.jpeg', 'image/jpeg'],
  ['.gif', 'image/gif'],
  ['.webp', 'image/webp'],
  ['.pdf', 'application/pdf'],
  ['.txt', 'text/plain'],
  ['.csv', 'text/csv'],
  ['.docx', 'application/vnd.openxmlformats-officedocument.wordprocessingml.document'],
  ['.xlsx', 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet'],
])
const LONGEST_BODY = 5000
const MOST_MESSAGES = 1000
const SEND_REFUSALS = new Map([
  ['NO_PRACTICE_KEY', 'Team chat opens once your practice’s key is set up.'],
  ['NOT_IN_CHANNEL', 'You’re not in this channel.'],
  ['RATE_LIMITED', 'Too many messages. Wait a moment.'],
])

export interface TeamChatDraft {
  body: string
  mentions: string[]
  /** Tokens of picked files. */
  files: string[]
  cards: TeamChatCard[]
}

export interface TeamChatAppDeps extends TeamChatDeps {
  available: boolean
  unsettled: Pick<ReturnType<typeof createUnsettled>, 'send'>
  epochGuard: () => () => boolean
  chooseFiles: () => Promise<string[]>
  startSaving: typeof startSaving
}

interface LocalFile extends Omit<PickedFile, 'token' | 'image'> {
  path: string
}

export function createTeamChat(deps: TeamChatAppDeps) {
  const { request, store, files, keys, changed, now, warn } = deps
  const feeds = createTeamSync(deps)
  const markers = createReadMarkers(deps)
  const picked = new Map<string, LocalFile>()
  const repaired = new Set<string>()
  let people: TeamChatPerson[] = []

  async function requireMember(): Promise<Member> {
    const me = await deps.member()
    if (!me) throw failed('Not signed in')
    return me
  }

  async function runSync(): Promise<boolean> {
    const me = await deps.member()
    if (!me) return true
    const { changes, isComplete } = await feeds.syncAll(me)
    if (!me.isCurrent()) return true
    const markersAreTold = await markers.sync(me.isCurrent)
    if (changes > 0 && me.isCurrent()) {
      await learnChannels(me)
      changed()
    }
    return isComplete && markersAreTold
  }
  const syncOnce = oneMoreRun(runSync)

  /** While the service can't be reached, or a full disk stops a run half way, it goes on in the background. */
  async function sync(): Promise<void> {
    const isDone = await syncOnce().catch((error: unknown) => {
      warn('team_chat_sync_failed', { error: shortError(error) })
      return false
    })
    if (!isDone) keepCatchingUp()
  }

  /** What was missed, deletions too. False when it has to be repeated. */
  async function catchUp(): Promise<boolean> {
    const me = await deps.member()
    if (!me || !deps.available) return true
    const isSynced = await syncOnce()
    if (!me.isCurrent()) return true
    const { changes, isComplete } = await feeds.removeDeleted(me)
    if (changes > 0 && me.isCurrent()) changed()
    return isSynced && isComplete
  }
  const keepCatchingUp = createRetries(catchUp, deps.epochGuard)

  /** Each is looked for once: the service may not list it any longer. */
  function repair(me: Member, row: MessageRow): void {
    if (repaired.has(row.id) || !me.isCurrent()) return
    repaired.add(row.id)
    feeds.readAgain(row)
    void sync()
  }

  async function messagesIn(me: Member, from: { thread: string; sender?: string }, limit: number) {
    const rows = store.newest(me.practiceId, from, Math.min(limit, MOST_MESSAGES))
    const opened = await Promise.all(rows.map((row) => messageOf(deps, row, () => repair(me, row))))
    return opened.flatMap((message) => message ?? []).toReversed()
  }

  /** The stored list where the service doesn't answer. */
  async function listChannels(me: Member): Promise<TeamChannel[]> {
    const { channels } = recordOf(dataOf(await request('/team/channels')))
    if (!Array.isArray(channels) || !me.isCurrent()) return store.channels(me.practiceId)
    const listed = channels.flatMap((channel) => channelFromApi(channel) ?? [])
    store.saveChannels(me.practiceId, listed)
    return listed
  }

  /** Only listed channels count, also before anybody has opened the page. */
  async function learnChannels(me: Member): Promise<void> {
    const known = new Set(store.channels(me.practiceId).map(({ id }) => channelThread(id)))
    const threads = [...countThreads(me).keys()]
    if (threads.some((thread) => threadKind(thread) === 'channel' && !known.has(thread))) await listChannels(me)
  }

  async function listPeople(me: Member): Promise<TeamChatPerson[]> {
    const answer = await request('/team/people')
    if (dataOf(answer) && me.isCurrent())
      people = listOf(recordOf(answer.data).people).flatMap((person) => personFromApi(person) ?? [])
    return people
  }

  const lineTeams = ({ practiceId }: Member) =>
    deps.lines(practiceId).map(({ id, display_name }) => ({
      thread: lineThread(id),
      kind: 'line' as const,
      name: `${(display_name || 'Line').replace(/\s+line$/i, '')} team`,
    }))

  /** Null while the read markers aren't known. */
  const countThreads = (me: Member) => {
    const readAt = markers.known()
    const counts = store.threadCounts(me.practiceId, me.sub, readAt ?? {})
    return new Map(counts.map((one) => [one.thread, readAt ? one : { ...one, unread: 0, mentions: 0 }]))
  }

  async function overview(): Promise<TeamChatOverview> {
    const me = await deps.member()
    if (!me) return { threads: [], people: [], channels: [] }
    const [allChannels, team] = await Promise.all([listChannels(me), listPeople(me)])
    const channels = allChannels.filter(({ line_id }) => !line_id)
    const counts = countThreads(me)
    const listed: Pick<TeamChatThreadSummary, 'thread' | 'kind' | 'name' | 'private'>[] = [
      ...channels.map(({ id, name, visibility }) => ({
        thread: channelThread(id),
        kind: 'channel' as const,
        name,
        private: visibility === 'private',
      })),
      ...lineTeams(me),
      ...team
        .filter(({ id }) => id !== me.sub)
        .map(({ id, name }) => ({ thread: dmThread(me.sub, id), kind: 'dm' as const, name })),
    ]
    const known = new Set(listed.map(({ thread }) => thread))
    for (const thread of counts.keys()) {
      if (threadKind(thread) !== 'dm' || known.has(thread)) continue
      const [last] = await messagesIn(me, { thread, sender: dmPeer(thread, me.sub) ?? '' }, 1)
      listed.push({ thread, kind: 'dm', name: last?.sender_name || 'Someone' })
    }
    const threads = listed.map((one) => {
      const { unread = 0, mentions = 0, last_at = null } = counts.get(one.thread) ?? {}
      return { ...one, unread, mentions, last_at }
    })
    return { threads, people: team, channels }
  }

  async function peopleOf(thread: string): Promise<string[]> {
    const me = await deps.member()
    const kind = threadKind(thread)
    if (!me || !kind) return []
    const userIds = async (path: string) => {
      const answer = await request(path)
      if (answer.outcome !== 'done') throw failed('Couldn’t load who is in this conversation')
      const members = Array.isArray(answer.data) ? answer.data : listOf(recordOf(answer.data).members)
      return members.flatMap((member) => textOrNull(recordOf(member).user_id) ?? [])
    }
    if (kind === 'dm') return [me.sub, dmPeer(thread, me.sub) ?? '']
    if (kind === 'line')
      return (await userIds(linePath(threadTarget(thread), '/members'))).filter((id) => !id.includes('@'))
    const channel = (await listChannels(me)).find(({ id }) => channelThread(id) === thread)
    if (!channel) return []
    if (channel.visibility !== 'private') return (await listPeople(me)).map(({ id }) => id)
    const members = await userIds(`/team/channels/${encodeURIComponent(channel.id)}/members`)
    return [...new Set([...members, ...(channel.created_by ? [channel.created_by] : [])])]
  }

  async function counts(): Promise<TeamChatCounts> {
    const me = await deps.member()
    const total: TeamChatCounts = { forYou: 0, channels: 0 }
    if (!me || keys.newestHeld() === null) return total
    // A thread that is no longer listed couldn't be opened, and would count for ever.
    const listed = new Set([
      ...store.channels(me.practiceId).map(({ id }) => channelThread(id)),
      ...lineTeams(me).map(({ thread }) => thread),
    ])
    for (const { thread, unread, mentions } of countThreads(me).values()) {
      if (threadKind(thread) === 'dm') total.forYou += unread
      else if (listed.has(thread)) {
        total.forYou += mentions
        if (unread > 0 && mentions === 0) total.channels += 1
      }
    }
    return total
  }

  async function pickFiles(): Promise<PickedFile[]> {
    const chosen: PickedFile[] = []
    for (const path of (await deps.chooseFiles()).slice(0, MAX_FILES)) {
      const found = await stat(path).catch(() => null)
      if (!found?.isFile()) continue
      const token = randomUUID()
      const type = TYPE_BY_EXT.get(extname(path).toLowerCase()) ?? 'application/octet-stream'
      const file = { name: basename(path), type, size: found.size }
      picked.set(token, { ...file, path })
      chosen.push({ ...file, token, image: IMAGE_TYPES.includes(type) })
    }
    return chosen
  }

  async function requestBody(thread: string, me: Member, { body, mentions, cards, files: tokens }: TeamChatDraft) {
    const chosen = tokens.map((token) => {
      const file = picked.get(token)
      if (!file) throw failed('Pick the file again')
      if (file.size > MAX_FILE_BYTES) throw failed(`${file.name} is over 25 MB`)
      return file
    })
    const uploaded: TeamChatFile[] = []
    for (const { path, name, type } of chosen) {
      const bytes = await readFile(path).catch(() => null)
      if (!bytes) throw failed('Pick the file again')
      // It may have grown since it was picked.
      if (bytes.length > MAX_FILE_BYTES) throw failed(`${name} is over 25 MB`)
      uploaded.push(await files.upload({ name, type, bytes }))
      if (!me.isCurrent()) throw failed('Not signed in')
    }
    const extras = {
      ...(uploaded.length > 0 ? { files: uploaded } : {}),
      ...(cards.length > 0 ? { cards } : {}),
    }
    const kind = threadKind(thread)
    return {
      body,
      mentions,
      attachments: uploaded.map(({ blob_id }) => blob_id),
      ...(Object.keys(extras).length > 0 ? { extras } : {}),
      ...(kind === 'channel' ? { channel_id: threadTarget(thread) } : {}),
      ...(kind === 'dm' ? { recipient_id: dmPeer(thread, me.sub) } : {}),
    }
  }

  /** Trying again sends the same request under the same key, files included, until the service has decided on it. */
  async function send(thread: string, given: TeamChatDraft): Promise<TeamChatMessage> {
    const me = await requireMember()
    const kind = threadKind(thread)
    if (!kind) throw failed('Unknown conversation')
    const draft = { ...given, body: given.body.slice(0, LONGEST_BODY) }
    const path = kind === 'line' ? linePath(threadTarget(thread), '/team/send') : '/team/messages'
    const answer = await deps.unsettled.send(
      {
        operation: 'team message',
        target: thread,
        // A file that is picked again gets another token.
        content: { ...draft, files: draft.files.map((token) => picked.get(token) ?? token) },
        outlivesRestart: true,
      },
      async (id) => ({
        ...(await requestBody(thread, me, draft)),
        idempotency_key: `tm_${id.replaceAll('-', '')}`,
      }),
      async ({ body }) => {
        const answered = await request(path, {
          method: 'POST',
          body,
          refusals: [...SEND_REFUSALS.keys()],
          usable: (data) => textOrNull(recordOf(data).message_id) !== null,
        })
        // The files as they were uploaded, perhaps by an earlier attempt.
        return answered.outcome === 'done' ? { ...answered, data: { ...recordOf(answered.data), body } } : answered
      },
    )
    const data = recordOf(dataOf(answer))
    const id = textOrNull(data.message_id)
    if (!id) {
      const { code, message } = refusalOf(answer)
      throw failed(SEND_REFUSALS.get(code) ?? (message || 'Couldn’t send. Try again.'))
    }
    for (const token of draft.files) picked.delete(token)
    const created_at = timeOrNull(data.created_at) ?? now()
    const meta = { id, thread, sender_id: me.sub, mentions_me: false, created_at }
    const message = parseTeamPayload({ type: 'team_message', ...recordOf(data.body) }, meta)
    if (!message) throw failed('Couldn’t send. Try again.')
    // It is sent, whatever becomes of the local copy; the next sync brings it.
    await attempt(() => feeds.save(me, message), warnOf(warn, 'team_message_not_stored'))
    if (me.isCurrent()) changed()
    return message
  }

  async function storedFile(messageId: string, blobId: string): Promise<TeamChatFile | null> {
    const row = store.get((await requireMember()).practiceId, messageId)
    const message = row && (await messageOf(deps, row))
    return message?.files.find(({ blob_id }) => blob_id === blobId) ?? null
  }

  async function image(messageId: string, blobId: string): Promise<string> {
    const file = await storedFile(messageId, blobId)
    if (!file || !IMAGE_TYPES.includes(file.type)) throw failed('Not an image')
    return `data:${file.type};base64,${(await files.open(file)).toString('base64')}`
  }

  async function saveFile(messageId: string, blobId: string): Promise<boolean> {
    const save = deps.startSaving()
    const file = await storedFile(messageId, blobId)
    if (!file) throw failed('File not found')
    const saved = await save({ title: 'Save file', name: file.name, bytes: await files.open(file) })
    if ('error' in saved) throw failed('Couldn’t save the file')
    return 'path' in saved
  }

  async function markRead(thread: string, at: number): Promise<void> {
    const me = await deps.member()
    if (me && !(await markers.markRead(thread, at, me.isCurrent))) keepCatchingUp()
  }

  async function remove(messageId: string): Promise<void> {
    const me = await requireMember()
    const thread = store.get(me.practiceId, messageId)?.thread
    if (!thread) return
    const base = threadKind(thread) === 'line' ? linePath(threadTarget(thread), '/team') : '/team/messages'
    const ask = () => request(`${base}/${encodeURIComponent(messageId)}`, { method: 'DELETE' })
    const first = await ask()
    // Asking twice does no harm, and "not found" then tells that the first request arrived. To the first one it may only
    // mean that the person is no longer in this conversation, while everybody else still reads the message.
    const isRepeated = first.outcome === 'unknown'
    const answer = isRepeated ? await ask() : first
    if (answer.outcome !== 'done' && !(isRepeated && answer.status === 404)) {
      if (answer.status === 404) keepCatchingUp()
      throw failed(errorMessageIn(answer.data) ?? 'Couldn’t delete')
    }
    if (!me.isCurrent()) return
    feeds.forget(messageId)
    changed()
  }

  async function createChannel(
    name: string,
    visibility: TeamChannel['visibility'],
    members: string[],
  ): Promise<TeamChannel> {
    const me = await requireMember()
    const known = new Set(store.channels(me.practiceId).map(({ id }) => id))
    const usable = (data: unknown) => channelFromApi(recordOf(data).channel) !== null
    const body = { name: name.trim(), visibility, members }
    const answer = await request('/team/channels', { method: 'POST', body, usable })
    const channel = channelFromApi(recordOf(dataOf(answer)).channel)
    if (channel) return channel
    // It may have been made all the same, and its name is taken then.
    const made =
      answer.outcome === 'unknown' &&
      (await listChannels(me)).find(
        (one) => one.name === name.trim() && one.created_by === me.sub && !known.has(one.id),
      )
    if (made) return made
    if (answer.status === 409) throw failed('A channel with that name already exists')
    throw failed(errorMessageIn(answer.data) ?? 'Couldn’t create the channel')
  }

  return {
    sync,
    catchUp,
    state: async (): Promise<TeamChatState> => ({
      available: deps.available,
      ready: keys.newestHeld() !== null,
      me: (await deps.member())?.sub ?? null,
    }),
    overview,
    messages: async (thread: string, limit: number) => {
      const me = await deps.member()
      return me ? messagesIn(me, { thread }, limit) : []
    },
    people: peopleOf,
    pickFiles,
    send,
    image,
    saveFile,
    markRead,
    counts,
    remove,
    createChannel,
    /** Deleted on another device. */
    forget: feeds.forget,
    /** The keys have left memory. */
    reset: () => {
      markers.clear()
      feeds.clear()
      repaired.clear()
      people = []
    },
  }
}
