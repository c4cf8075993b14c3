/*
 * Builds the team chat that screens and signals call, out of a local store, the service's feeds
 * and the read markers. A sync pulls the feeds first and the markers after them, then tells the
 * screens; what it can't finish goes to a background retry, which also looks for deleted messages.
 * Messages are read from the store and opened on the way out, and a row that needs it can start
 * one repair through a new sync. The people list, the repaired ids, the markers and the feeds'
 * state are shared by these paths and dropped together on reset. Waits can outlast a session, so
 * isCurrent is asked again before results are kept.
 */
import { idInPath, linePath } from '#main/core/api/paths.ts'
import { createRetries } from '#main/core/async/retries.ts'
import type { startSaving } from '#main/core/desktop/startSaving.ts'
import { shortError } from '#main/core/logEvent.ts'
import { dataOf } from '#main/core/signedInRequest.ts'
import {
  channelThread,
  dmPeer,
  dmThread,
  IMAGE_TYPES,
  lineThread,
  threadKind,
  threadTarget,
  type TeamChannel,
  type TeamChatCounts,
  type TeamChatFile,
  type TeamChatOverview,
  type TeamChatPerson,
  type TeamChatState,
  type TeamChatThreadSummary,
} from '#shared/team/teamChat.ts'
import { oneMoreRun } from '#shared/values/oneMoreRun.ts'
import { errorMessageIn, listOf, recordOf, textOrNull } from '#shared/values/read.ts'

import { createReadMarkers } from './readMarkersCore.ts'
import { listChannels, messageOf, type Member, type TeamChatDeps } from './teamChatContext.ts'
import { channelFromApi, failed, personFromApi } from './teamChatRecords.ts'
import type { MessageRow } from './teamChatStore.ts'
import { createTeamSends, type TeamSendsDeps } from './teamSendsCore.ts'
import { createTeamSync } from './teamSyncCore.ts'

/**
 * Upper bound on the rows one call of messagesIn reads and opens: a request for 5000 gets 1000.
 */
const MOST_MESSAGES = 1000

export interface TeamChatAppDeps extends TeamChatDeps, Pick<TeamSendsDeps, 'unsettled' | 'chooseFiles'> {
  available: boolean
  /**
   * Taken when work begins; the function it returns tells later whether the session is still the
   * one the work began in.
   */
  epochGuard: () => () => boolean
  startSaving: typeof startSaving
}

export function createTeamChat(deps: TeamChatAppDeps) {
  const { request, store, files, keys, changed, warn } = deps
  const feeds = createTeamSync(deps)
  const markers = createReadMarkers(deps)
  // Ids that repair has already tried, so a row that stays unreadable doesn't start a sync each
  // time its thread is shown.
  const repaired = new Set<string>()
  // The last list the service gave, empty at first; listPeople falls back on it when a request
  // brings nothing.
  let people: TeamChatPerson[] = []

  // For actions that can't go on without a member: the throw reaches the person who asked.
  // Background work calls deps.member() instead and ends quietly.
  async function requireMember(): Promise<Member> {
    const me = await deps.member()
    if (!me) throw failed('Not signed in')
    return me
  }
  const sends = createTeamSends({ ...deps, requireMember, save: feeds.save })

  // True means that nothing is left to repeat. That includes being signed out or a changed
  // session, where a retry would work for a member who is gone. Markers are synced even after
  // incomplete feeds, and both must succeed for a true.
  async function runSync(): Promise<boolean> {
    const me = await deps.member()
    if (!me) return true
    const { changes, isComplete } = await feeds.syncAll(me)
    if (!me.isCurrent()) return true
    const markersAreTold = await markers.sync(me.isCurrent)
    if (changes > 0 && me.isCurrent()) {
      // Has to come before changed(): counts skips a channel the store doesn't list, so the first
      // message in a new channel would be missing from the numbers the screens then ask for.
      await learnChannels(me)
      changed()
    }
    return isComplete && markersAreTold
  }
  const syncOnce = oneMoreRun(runSync)

  /** While the service can't be reached, or a full disk stops a run half way, it goes on in the background. */
  async function sync(): Promise<void> {
    // A thrown error counts as unfinished. It is logged and left to the retry, so callers such as
    // repair can drop the promise without an unhandled rejection.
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
    // A false here doesn't skip the search for deletions below; it only makes the result false, so
    // both steps are run again.
    const isSynced = await syncOnce()
    if (!me.isCurrent()) return true
    const { changes, isComplete } = await feeds.removeDeleted(me)
    if (changes > 0 && me.isCurrent()) changed()
    return isSynced && isComplete
  }
  // Repeats catchUp and not sync, because sync would itself call keepCatchingUp after each
  // failure.
  const keepCatchingUp = createRetries(catchUp, deps.epochGuard)

  /** Each is looked for once: the service may not list it any longer. */
  function repair(me: Member, row: MessageRow): void {
    if (repaired.has(row.id) || !me.isCurrent()) return
    // Noted before the sync starts, since that sync may make the screens load the thread again and
    // bring the same row back here.
    repaired.add(row.id)
    feeds.readAgain(row)
    void sync()
  }

  // The store gives the newest rows first, so the limit keeps the latest ones, and the list is
  // turned round at the end to run from old to new. Rows that don't open are left out after the
  // limit was applied: rows 3, 2, 1 with 2 unreadable come back as 1, 3.
  async function messagesIn(me: Member, from: { thread: string; sender?: string }, limit: number) {
    const rows = store.newest(me.practiceId, from, Math.min(limit, MOST_MESSAGES))
    const opened = await Promise.all(rows.map((row) => messageOf(deps, row, () => repair(me, row))))
    return opened.flatMap((message) => message ?? []).toReversed()
  }

  /** Only listed channels count, also before anybody has opened the page. */
  async function learnChannels(me: Member): Promise<void> {
    // The channel list is asked for only when a channel thread has messages but no stored channel;
    // messages in known channels don't cause it.
    const known = new Set(store.channels(me.practiceId).map(({ id }) => channelThread(id)))
    const threads = [...countThreads(me).keys()]
    if (threads.some((thread) => threadKind(thread) === 'channel' && !known.has(thread))) await listChannels(deps, me)
  }

  // The answer replaces the kept list only if it holds data and the session is still the same.
  // Entries without a user id are dropped.
  async function listPeople(me: Member): Promise<TeamChatPerson[]> {
    const answer = await request('/team/people')
    if (dataOf(answer) && me.isCurrent())
      people = listOf(recordOf(answer.data).people).flatMap((person) => personFromApi(person) ?? [])
    return people
  }

  // A trailing "line" gives way to "team": "Billing line" becomes "Billing team". Without a name
  // it is "Line team", as the pattern needs a space before the word.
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
    // With no markers, every message from others would count as unread. The numbers are therefore
    // zeroed, while the thread and its last_at stay, so that the overview can still list it.
    return new Map(counts.map((one) => [one.thread, readAt ? one : { ...one, unread: 0, mentions: 0 }]))
  }

  async function overview(): Promise<TeamChatOverview> {
    const me = await deps.member()
    if (!me) return { threads: [], people: [], channels: [] }
    const [allChannels, team] = await Promise.all([listChannels(deps, me), listPeople(me)])
    // Channels that belong to a line are left out, as the line's team is listed through lineTeams.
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
    // A private conversation can outlast its person in the team list. It is added from the counts,
    // and its name comes from the newest message of the other person, not of the member; if that
    // one doesn't open or has no name, it is "Someone".
    for (const thread of counts.keys()) {
      if (threadKind(thread) !== 'dm' || known.has(thread)) continue
      const [last] = await messagesIn(me, { thread, sender: dmPeer(thread, me.sub) ?? '' }, 1)
      listed.push({ thread, kind: 'dm', name: last?.sender_name || 'Someone' })
    }
    const threads = listed.map((one) => {
      // A thread without stored messages has no entry in counts and gets 0, 0 and null.
      const { unread = 0, mentions = 0, last_at = null } = counts.get(one.thread) ?? {}
      return { ...one, unread, mentions, last_at }
    })
    return { threads, people: team, channels }
  }

  // A private conversation needs no request: it is the member and the peer. A line asks for its
  // members, a general channel means the whole team, and a private one its members and its
  // creator. An unknown thread or channel gives an empty list.
  async function peopleOf(thread: string): Promise<string[]> {
    const me = await deps.member()
    const kind = threadKind(thread)
    if (!me || !kind) return []
    const userIds = async (path: string) => {
      const answer = await request(path)
      // Thrown and not returned as an empty list, which would look like a conversation with nobody
      // in it.
      if (answer.outcome !== 'done') throw failed('Couldn’t load who is in this conversation')
      const members = Array.isArray(answer.data) ? answer.data : listOf(recordOf(answer.data).members)
      return members.flatMap((member) => textOrNull(recordOf(member).user_id) ?? [])
    }
    if (kind === 'dm') return [me.sub, dmPeer(thread, me.sub) ?? '']
    if (kind === 'line')
      return (await userIds(linePath(threadTarget(thread), '/members'))).filter((id) => !id.includes('@'))
    const channel = (await listChannels(deps, me)).find(({ id }) => channelThread(id) === thread)
    if (!channel) return []
    if (channel.visibility !== 'private') return (await listPeople(me)).map(({ id }) => id)
    const members = await userIds(`/team/channels/${idInPath(channel.id)}/members`)
    // The set keeps a creator who is also listed as a member from appearing twice.
    return [...new Set([...members, ...(channel.created_by ? [channel.created_by] : [])])]
  }

  async function counts(): Promise<TeamChatCounts> {
    const me = await deps.member()
    const total: TeamChatCounts = { forYou: 0, channels: 0 }
    // Nothing is counted until a practice key is held, the same condition that state reports as
    // ready.
    if (!me || keys.newestHeld() === null) return total
    // A thread that is no longer listed couldn't be opened, and would count for ever.
    const listed = new Set([
      ...store.channels(me.practiceId).map(({ id }) => channelThread(id)),
      ...lineTeams(me).map(({ thread }) => thread),
    ])
    // Private messages count one by one, other threads by their mentions, and a thread with unread
    // messages but no mention adds 1 to channels. With 3 unread in a private chat, 5 unread and 2
    // mentions in one channel, and 4 unread in another, forYou is 5 and channels is 1.
    for (const { thread, unread, mentions } of countThreads(me).values()) {
      if (threadKind(thread) === 'dm') total.forYou += unread
      else if (listed.has(thread)) {
        total.forYou += mentions
        if (unread > 0 && mentions === 0) total.channels += 1
      }
    }
    return total
  }

  // The screens pass only ids; the file's key and type are taken from the stored message. Null
  // when the message is missing, doesn't open or has no such file.
  async function storedFile(messageId: string, blobId: string): Promise<TeamChatFile | null> {
    const row = store.get((await requireMember()).practiceId, messageId)
    const message = row && (await messageOf(deps, row))
    return message?.files.find(({ blob_id }) => blob_id === blobId) ?? null
  }

  // The type is written into the data URL, so one outside IMAGE_TYPES is refused before the file
  // is opened.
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
    // False means that nothing was saved though no error came back.
    return 'path' in saved
  }

  async function markRead(thread: string, at: number): Promise<void> {
    const me = await deps.member()
    // A marker that couldn't be passed on is left to the retry, whose sync also goes through the
    // markers.
    if (me && !(await markers.markRead(thread, at, me.isCurrent))) keepCatchingUp()
  }

  async function remove(messageId: string): Promise<void> {
    const me = await requireMember()
    const thread = store.get(me.practiceId, messageId)?.thread
    if (!thread) return
    const base = threadKind(thread) === 'line' ? linePath(threadTarget(thread), '/team') : '/team/messages'
    const ask = () => request(`${base}/${idInPath(messageId)}`, { method: 'DELETE' })
    const first = await ask()
    // Asking twice does no harm, and "not found" then tells that the first request arrived. To the first one it may only
    // mean that the person is no longer in this conversation, while everybody else still reads the message.
    const isRepeated = first.outcome === 'unknown'
    const answer = isRepeated ? await ask() : first
    if (answer.outcome !== 'done' && !(isRepeated && answer.status === 404)) {
      // A 404 to the first request doesn't prove a deletion, so the stored message stays and
      // catchUp finds out what is gone. Only "unknown" followed by 404 counts as deleted.
      if (answer.status === 404) keepCatchingUp()
      throw failed(errorMessageIn(answer.data) ?? 'Couldn’t delete')
    }
    // The service has deleted it by now; after a change of session the local state belongs to
    // someone else and isn't touched.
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
    // Taken before the request. If its outcome is unknown, a channel with this name and creator
    // counts as the new one only if its id wasn't here before.
    const known = new Set(store.channels(me.practiceId).map(({ id }) => id))
    const usable = (data: unknown) => channelFromApi(recordOf(data).channel) !== null
    const body = { name: name.trim(), visibility, members }
    const answer = await request('/team/channels', { method: 'POST', body, usable })
    const channel = channelFromApi(recordOf(dataOf(answer)).channel)
    if (channel) return channel
    // It may have been made all the same, and its name is taken then.
    const made =
      answer.outcome === 'unknown' &&
      (await listChannels(deps, me)).find(
        (one) => one.name === name.trim() && one.created_by === me.sub && !known.has(one.id),
      )
    if (made) return made
    if (answer.status === 409) throw failed('A channel with that name already exists')
    throw failed(errorMessageIn(answer.data) ?? 'Couldn’t create the channel')
  }

  return {
    sync,
    catchUp,
    // These are separate questions: available comes from the app's settings, ready from the keys
    // held at the moment, and me is null when signed out.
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
    pickFiles: sends.pickFiles,
    send: sends.send,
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
      // If repaired were kept, a row tried before the reset couldn't be tried again after it.
      markers.clear()
      feeds.clear()
      repaired.clear()
      people = []
    },
  }
}
