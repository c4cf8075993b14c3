/*
 * Keeps this computer's store of staff messages in step with the service, and sends, lists and
 * deletes them. A sync reads a line's feed, and with the first line the practice's feed too; what
 * is missing is opened, encrypted again for the disk, stored and, if recent, announced. Listing
 * decrypts the stored rows, and one that is damaged goes back through the same reading path to be
 * fetched again. Work that awaits checks `isCurrent` before it writes what it fetched, so an
 * answer that arrives after the session has changed isn't stored.
 */
import { idInPath, linePath } from '#main/core/api/paths.ts'
import { createRetries } from '#main/core/async/retries.ts'
import { NOTICE_CHARACTERS, type NotifyRequest } from '#main/core/desktop/noticeRules.ts'
import { shortError, warnOf, type LogEvent } from '#main/core/logEvent.ts'
import { FieldUnreadableError, type FieldEncryption } from '#main/core/secrets/fieldEncryptionCore.ts'
import { dataOf, hasAnswered, saysWhetherOk, type ServiceAnswer } from '#main/core/signedInRequest.ts'
import type { createUnsettled } from '#main/core/unsettledCore.ts'
import { failed, parseTeamPayload } from '#main/teamChat/teamChatRecords.ts'
import { formatPhone } from '#shared/clients/phone.ts'
import type { DmContact, LineChannel, TeamMessageQuery, TeamMessageRecord } from '#shared/team/teamMessages.ts'
import { MINUTE_MS } from '#shared/time/day.ts'
import { errorMessageIn, numberOrNull, recordOf, textOf, textOr, textOrNull, timeOrNull } from '#shared/values/read.ts'

import { createPracticeFeed, type PracticeFeedDeps } from './practiceFeedCore.ts'
import type { ChannelRow, TeamMessageRow, TeamMessagesStore, TeamReader } from './teamMessagesStore.ts'

/**
 * With the limit of 100 in `readLine`, one run looks at no more than 500 messages of a line.
 */
const PAGES = 5
/**
 * Older messages are stored without a notice, so catching up after a long absence stays quiet. One
 * from 12:00:00 is announced until just before 12:02:00.
 */
const RECENT_MS = 2 * MINUTE_MS
/** Longer than it takes to send a message on all lines. */
const COPIES_MS = MINUTE_MS
/**
 * The range given to `removeUnlisted` ends this long before now: at 12:00:00 it ends at 11:59:30.
 * A message that came in after the list was made is missing from it without having been deleted.
 */
const LISTED_AFTER_MS = MINUTE_MS / 2

export interface TeamMessagesDeps extends PracticeFeedDeps {
  unsettled: Pick<ReturnType<typeof createUnsettled>, 'send'>
  /** Rejects when nobody is signed in. */
  session: () => Promise<TeamReader & { practiceId: string; isCurrent: () => boolean }>
  epochGuard: () => () => boolean
  /** Looks for the key if this computer has only older ones. */
  hasLineKey: (lineId: string, version: number) => Promise<boolean>
  /**
   * May throw. `opened` turns that into a warning and a null, so one unreadable message doesn't
   * stop the rest.
   */
  openForLine: (lineId: string, ciphertextB64: string, version: number | null) => unknown
  fields: Pick<FieldEncryption, 'encryptFieldFor' | 'decryptFieldFor'>
  store: TeamMessagesStore
  warn: LogEvent
  error: LogEvent
  /** The lines that the person is on. */
  lineIds: () => string[]
  notify: (request: NotifyRequest) => unknown
  /** Tells the screens of what was read in the background. */
  changed: (lineId: string) => void
}

/**
 * With neither field set, the message goes to the given line and names no channel or colleague.
 */
interface Recipient {
  channelId?: string | undefined
  recipientId?: string | undefined
}

/**
 * What copies are recognized by. The body has to be the opened words, so stored rows are decrypted
 * before they are compared.
 */
interface Written {
  line_id: string
  sender_id: string
  body: string
  created_at: number
}

/** Colleagues are on different lines, so a channel's message travels on each of its writer's. */
const isCopyOf = (one: Written) => (other: Written) =>
  one.line_id !== other.line_id &&
  one.sender_id === other.sender_id &&
  one.body === other.body &&
  Math.abs(one.created_at - other.created_at) < COPIES_MS

/** Each message once, and as seen if any of its copies was. */
function withoutCopies(messages: readonly TeamMessageRecord[]): TeamMessageRecord[] {
  // Holds clones, so merging `seen` leaves the caller's records alone. The first copy met is the
  // one kept. The same words sent twice on one line stay two messages, because a copy has to be on
  // a different line.
  const kept: TeamMessageRecord[] = []
  for (const message of messages) {
    const same = kept.find(isCopyOf(message))
    if (same) same.seen ||= message.seen
    else kept.push({ ...message })
  }
  return kept
}

/** The words, and what a colleague with the practice build attached, as far as it can be shown here. */
function wordsOf(payload: Record<string, unknown>): string {
  // Blank values to satisfy the parser; of its result, just the cards and files are used.
  const meta = { id: '', thread: '', sender_id: '', mentions_me: false, created_at: 0 }
  const { cards = [], files = [] } = parseTeamPayload(payload, meta) ?? {}
  const cardLines = cards.map(({ name, line, phone }) => `${name} · ${line === phone ? formatPhone(phone) : line}`)
  // Empty parts are dropped before joining, so a message without words that carries the file
  // plan.pdf becomes the single line 'Sent a file: plan.pdf'.
  return [textOf(payload.body), ...cardLines, ...files.map(({ name }) => `Sent a file: ${name}`)]
    .filter(Boolean)
    .join('\n')
}

/** Staff messages of the line-only build. Each travels on a line's team feed, sealed to that line's key. */
export function createTeamMessages(deps: TeamMessagesDeps) {
  const { request, store, fields, now, warn } = deps
  const practiceFeed = createPracticeFeed(deps)
  const teamPath = (lineId: string) => linePath(lineId, '/team')
  /** The lines of stored messages that no longer open. Each is looked for once: the service may have deleted it. */
  const damaged = new Map<string, string>()
  // Keeps its ids after `damaged` has let go of them. Otherwise a message that stays unreadable
  // would start a new read whenever it is listed.
  const soughtFor = new Set<string>()
  // One starter for each line, used again by later calls for that line.
  const retries = new Map<string, () => void>()
  // The latest twenty messages announced, to recognize copies that arrive on other lines.
  const announced: Written[] = []
  /** By channel and words: the lines that already have a message which couldn't be sent on all. */
  const sentOn = new Map<string, string[]>()

  // Null without an id, which lets callers drop the entry. A missing visibility becomes 'general',
  // and a missing time becomes now.
  function channelFromApi(value: unknown): ChannelRow | null {
    const { id, name, line_id, visibility, created_by, created_at } = recordOf(value)
    const channelId = textOrNull(id)
    if (!channelId) return null
    return {
      id: channelId,
      name: textOf(name),
      line_id: textOrNull(line_id),
      visibility: textOrNull(visibility) ?? 'general',
      created_by: textOrNull(created_by),
      created_at: timeOrNull(created_at) ?? now(),
    }
  }

  const forScreens = ({ id, name, line_id, visibility, created_at }: ChannelRow): LineChannel => ({
    id,
    name,
    line_id,
    visibility,
    created_at,
  })

  function post(lineId: string, body: string, { channelId, recipientId }: Recipient): Promise<ServiceAnswer> {
    const message = {
      body,
      ...(channelId ? { channel_id: channelId } : {}),
      ...(recipientId ? { recipient_id: recipientId } : {}),
    }
    // The key in the body is derived from the id that `unsettled` supplies: '1f-2a' gives
    // 'tm_1f2a'. The same id therefore gives the same key.
    return deps.unsettled.send(
      { operation: 'line team message', target: lineId, content: message, outlivesRestart: true },
      (id) => ({ ...message, idempotency_key: `tm_${id.replaceAll('-', '')}` }),
      (sent) => request(`${teamPath(lineId)}/send`, { method: 'POST', body: sent.body, usable: saysWhetherOk }),
    )
  }

  /**
   * Makes a channel that the service doesn't know, and moves what this computer holds of it to the new id. Not a private
   * one: nobody else would be in it.
   */
  async function makeAnew(channelId: string): Promise<string | null> {
    // Null means that nothing was made; `sendOn` then reports the service's first refusal.
    const { practiceId } = await deps.session()
    const known = store.channels(practiceId).find(({ id }) => id === channelId)
    if (!known || known.visibility === 'private') return null
    try {
      const made = await createChannel(known.name, { visibility: known.visibility })
      store.renameChannel(channelId, made.id)
      return made.id
    } catch (error) {
      warn('team_channel_auto_create_failed', { channelId, error: shortError(error) })
      return null
    }
  }

  async function sendOn(lineId: string, given: string, to: Recipient): Promise<{ ok: true; messageId: string | null }> {
    const body = given.trim()
    if (!body) throw new Error('Message body is empty')
    let answer = await post(lineId, body, to)
    // This one refusal is worth a second attempt, under the id of a newly made channel. If that is
    // refused too, the send fails.
    if (to.channelId && answer.status === 400 && errorMessageIn(answer.data) === 'Invalid channel') {
      const channelId = await makeAnew(to.channelId)
      if (channelId) answer = await post(lineId, body, { ...to, channelId })
    }
    const { ok, message_id } = recordOf(dataOf(answer))
    if (ok !== true) throw new Error(`team_message_send_failed:${answer.status}`)
    return { ok, messageId: textOrNull(message_id) }
  }

  /** On one line, or in a channel of the whole practice on all of the person's. */
  async function send(lineId: string, body: string, to: Recipient): Promise<{ ok: true; messageId: string | null }> {
    const { practiceId } = await deps.session()
    const channel = store.channels(practiceId).find(({ id }) => id === to.channelId)
    // A direct message, a message to the line itself and a channel tied to a line travel once. A
    // channel that this computer doesn't know is treated as one of the whole practice.
    if (!to.channelId || channel?.line_id) return sendOn(lineId, body, to)
    // Trimmed as in `sendOn`, so a repeat that differs in outer spaces still finds the lines
    // already served.
    const key = `${to.channelId} ${body.trim()}`
    const done = sentOn.get(key) ?? []
    // Registered before the first send, so that it outlasts a failure. With lines a, b and c and a
    // failure on b, it holds a, and sending the same words again goes to b and c alone.
    sentOn.set(key, done)
    let messageId: string | null = null
    // The given line comes first, and the set keeps it from being served twice when it is also
    // among the person's lines.
    for (const id of new Set([lineId, ...deps.lineIds()])) {
      if (done.includes(id)) continue
      const sent = await sendOn(id, body, to)
      messageId ??= sent.messageId
      done.push(id)
    }
    // Forgotten once all lines are served; otherwise the same words, written again later, would be
    // skipped everywhere.
    sentOn.delete(key)
    return { ok: true, messageId }
  }

  // A message that can't be opened isn't a failed read: the null makes `take` return false, and no
  // repeat is asked for. A store that refuses throws instead, and that is repeated.
  function opened({ message_id }: Record<string, unknown>, open: () => unknown) {
    try {
      return recordOf(open())
    } catch (error) {
      warn('team_sync_message_failed', { message_id, error: shortError(error) })
      return null
    }
  }

  /** Rejects when the message can't be stored. */
  async function take(
    practiceId: string,
    lineId: string,
    item: Record<string, unknown>,
    isCurrent: () => boolean,
    open = () => deps.openForLine(lineId, textOf(item.ciphertext_b64), numberOrNull(item.key_version)),
  ) {
    const id = textOf(item.message_id)
    const payload = opened(item, open)
    if (!payload) return false
    const body = wordsOf(payload)
    const body_enc = await fields.encryptFieldFor(practiceId, 'messages', body)
    // Encrypting took time, and the session may have changed meanwhile. Nothing has been touched
    // in the store up to here.
    if (!isCurrent()) return false
    // The damaged row makes way for the fresh one. The message isn't new to the person, so it is
    // stored without a notice.
    const isRepaired = damaged.delete(id)
    if (isRepaired) store.remove(id)
    const row = {
      id,
      line_id: lineId,
      sender_id: textOf(payload.sender_id),
      sender_name: textOf(payload.sender_name),
      body_enc,
      created_at: timeOrNull(item.created_at) ?? numberOrNull(payload.ts) ?? now(),
      channel_id: textOrNull(item.channel_id) ?? textOrNull(payload.channel_id),
      recipient_id: textOrNull(item.recipient_id) ?? textOrNull(payload.recipient_id),
    }
    store.save(row)
    if (!isRepaired && now() - row.created_at < RECENT_MS) await announce(row, body)
    return true
  }

  /** For whoever can read it in a conversation of theirs. */
  async function announce(row: TeamMessageRow, body: string): Promise<void> {
    const { id, channel_id, recipient_id, sender_id, sender_name, line_id, created_at } = row
    const { practiceId, email } = await deps.session()
    // Silent for one's own messages and for direct messages between others.
    if (sender_id === email || (recipient_id && recipient_id !== email)) return
    const knows = () => store.channels(practiceId).some((channel) => channel.id === channel_id)
    // An unknown channel may just be new, so the list is fetched once and asked again. If it is
    // still unknown, there is no notice.
    if (channel_id && !knows() && !(await listChannels().then(knows))) return
    const written = { line_id, sender_id, body, created_at }
    if (announced.some(isCopyOf(written))) return
    announced.push(written)
    if (announced.length > 20) announced.shift()
    deps.notify({
      kind: 'team_chat',
      // People choose direct messages alone only in the practice build.
      dm: true,
      title: sender_name || 'Team chat',
      body: body.slice(0, NOTICE_CHARACTERS),
      routeTo: '/team-chat',
      key: id,
    })
  }

  /** Returns how many messages are new. What the service or the disk refuses is read in the background. */
  async function sync(lineId: string): Promise<number> {
    const { stored, isDone } = await read(lineId)
    if (!isDone) readLater(lineId)
    return stored
  }

  function readLater(lineId: string): void {
    // The job's result tells the retries whether the line is finished. Screens hear of it only
    // when something was stored.
    const start =
      retries.get(lineId) ??
      createRetries(async () => {
        const { stored, isDone } = await read(lineId)
        if (stored > 0) deps.changed(lineId)
        return isDone
      }, deps.epochGuard)
    retries.set(lineId, start)
    start()
  }

  function repair({ id, line_id }: TeamMessageRow, practiceId: string): void {
    if (soughtFor.has(id)) return
    soughtFor.add(id)
    damaged.set(id, line_id)
    // The cursor already lies beyond the damaged message, so without this the practice's feed
    // would not bring it up again.
    if (line_id === practiceId) practiceFeed.clear()
    // Rows of the practice's feed carry the practice id as their line. That feed is read along
    // with the first line, so that line is the one to start.
    readLater(line_id === practiceId ? (deps.lineIds()[0] ?? line_id) : line_id)
  }

  // A damaged message counts as missing although its row is there, which is what lets it be
  // fetched again. An item without an id is passed over.
  const isMissing = (id: string) => id !== '' && (damaged.has(id) || !store.has(id))

  /** The practice's feed is read with the first line's. */
  async function read(lineId: string): Promise<{ stored: number; isDone: boolean }> {
    const ofLine = await readLine(lineId)
    // Without any lines the given one counts as the first, so the practice's feed is still read.
    const [first = lineId] = deps.lineIds()
    if (lineId !== first) return ofLine
    const { practiceId, ...me } = await deps.session()
    let { stored } = ofLine
    async function takeNew(item: Record<string, unknown>, open: () => unknown) {
      // The practice id takes the place of the line id here; `repair` and `deleteOne` recognize
      // such rows by it.
      if (isMissing(textOf(item.message_id)) && (await take(practiceId, practiceId, item, me.isCurrent, open)))
        stored += 1
    }
    const isDone = await practiceFeed
      .read(me, takeNew, (from, ids) => store.removeUnlisted(practiceId, from, now() - LISTED_AFTER_MS, ids))
      .catch(warnOf(warn, 'team_feed_failed'))
    // Compared with true because, after a failure, the value is whatever the warning handler
    // returned.
    return { stored, isDone: ofLine.isDone && isDone === true }
  }

  /**
   * Reads back to what is already stored, and then stores the oldest first: with the newest page alone stored, no later
   * run would read on behind it.
   */
  async function readLine(lineId: string): Promise<{ stored: number; isDone: boolean }> {
    const { practiceId, isCurrent } = await deps.session()
    const missing: Record<string, unknown>[] = []
    // The damaged messages of this line, as known when the run starts. While there are some,
    // reading goes on past messages that are already stored.
    const sought = [...damaged].flatMap(([id, itsLine]) => (itsLine === lineId ? [id] : []))
    let cursor: string | null = null
    for (let pages = 0; pages < PAGES; pages += 1) {
      const more: string = cursor ? `&cursor=${encodeURIComponent(cursor)}` : ''
      const answer = await request(`${teamPath(lineId)}?limit=100${more}`)
      const page = recordOf(dataOf(answer))
      if (!Array.isArray(page.items) || !isCurrent()) return { stored: 0, isDone: hasAnswered(answer) }
      const items = page.items.map(recordOf)
      const fresh = items.filter(({ message_id }) => isMissing(textOf(message_id)))
      // Pages arrive newest first, so each is reversed and put in front: 5, 4 and then 3, 2 become
      // 2, 3, 4, 5.
      missing.unshift(...fresh.toReversed())
      // The feed of a line that was given up may be empty, and its messages stay.
      if (!cursor && deps.lineIds().includes(lineId)) {
        const times = items.map(({ created_at }) => timeOrNull(created_at) ?? now())
        const ids = items.map(({ message_id }) => textOf(message_id))
        // With more pages to come, this list says nothing about messages older than its oldest
        // item, so the range starts there. A complete list covers everything from 0.
        store.removeUnlisted(lineId, page.has_more === true ? Math.min(...times) : 0, now() - LISTED_AFTER_MS, ids)
      }
      cursor = textOrNull(page.next_cursor)
      // A page that holds something already stored marks the point where an earlier run got to, so
      // what lies behind it needs no reading.
      if ((fresh.length < items.length && sought.length === 0) || page.has_more !== true || !cursor) break
    }
    // The pages read didn't contain it, so it no longer counts as damaged. Its id stays in
    // `soughtFor`, and listing it won't start another search.
    for (const id of sought) if (!missing.some(({ message_id }) => message_id === id)) damaged.delete(id)
    // The highest version needed: 1, none and 3 give 3. With nothing missing this is -Infinity,
    // which the length check below keeps from being used.
    const newestKey = Math.max(...missing.map(({ key_version }) => numberOrNull(key_version) ?? 0))
    if (missing.length > 0 && !(await deps.hasLineKey(lineId, newestKey))) {
      warn('team_sync_no_keypair', { line_id: lineId })
      // Reported as done, so no background repeat follows. Nothing was stored, and the next sync
      // finds the same messages missing.
      return { stored: 0, isDone: true }
    }
    let stored = 0
    let isDone = true
    for (const item of missing) {
      try {
        if (await take(practiceId, lineId, item, isCurrent)) stored += 1
      } catch (error) {
        // One refused message asks for a repeat while the others are still stored. The repeat
        // takes up what is missing by then.
        isDone = false
        warn('team_sync_message_failed', { message_id: item.message_id, error: shortError(error) })
      }
      if (!isCurrent()) break
    }
    return { stored, isDone }
  }

  async function list(lineId: string, query: TeamMessageQuery): Promise<TeamMessageRecord[]> {
    const { practiceId, ...me } = await deps.session()
    const messages = await Promise.all(
      store.list(lineId, me, query).map(async (row) => {
        const { id, line_id, sender_id, sender_name, body_enc, created_at, seen } = row
        // A body that can't be decrypted gets a placeholder, so the rest of the list still
        // appears. Just the error for an unreadable field starts a repair; other failures leave
        // the row as it is.
        const body = await fields.decryptFieldFor(practiceId, 'messages', body_enc).then(String, (error: unknown) => {
          deps.error('team_message_decrypt_failed', { message_id: id })
          if (error instanceof FieldUnreadableError) repair(row, practiceId)
          return '[couldn’t open this message]'
        })
        return { id, line_id, sender_id, sender_name: textOr(sender_name, ''), body, created_at, seen: seen === 1 }
      }),
    )
    // Copies arise from sending a channel's message on several lines, so other conversations are
    // returned unmerged.
    return query.channelId ? withoutCopies(messages) : messages
  }

  /** Channels that only this computer knows follow those of the service. */
  async function listChannels(): Promise<LineChannel[]> {
    const { practiceId, isCurrent } = await deps.session()
    const answer = await request('/team/channels')
    const { channels } = recordOf(dataOf(answer))
    if (!isCurrent()) return []
    // Without a usable answer the stored channels are shown as they are.
    if (!Array.isArray(channels)) {
      warn('team_channels_api_failed', { status: answer.status })
      return store.channels(practiceId).map(forScreens)
    }
    const listed = channels.flatMap((channel) => channelFromApi(channel) ?? [])
    for (const channel of listed) store.saveChannel(practiceId, channel)
    const ids = new Set(listed.map(({ id }) => id))
    return [...listed, ...store.channels(practiceId).filter(({ id }) => !ids.has(id))].map(forScreens)
  }

  async function createChannel(
    name: string,
    { visibility = 'general', members = [] }: { visibility?: string | undefined; members?: string[] | undefined },
  ): Promise<Pick<LineChannel, 'id' | 'name' | 'visibility'>> {
    const { practiceId, isCurrent } = await deps.session()
    // Taken before the request. If the answer is lost, a channel of this name that wasn't known
    // before is taken to be the one just made.
    const known = new Set(store.channels(practiceId).map(({ id }) => id))
    const usable = (data: unknown) => channelFromApi(recordOf(data).channel) !== null
    const body = { name: name.trim(), visibility, members }
    const answer = await request('/team/channels', { method: 'POST', body, usable })
    // The requested visibility is a fallback; one named in the answer replaces it.
    const channel = channelFromApi({ visibility, ...recordOf(recordOf(dataOf(answer)).channel) })
    // It may have been made all the same, and its name is taken then.
    const made =
      answer.outcome === 'unknown' && (await listChannels()).find((one) => one.name === body.name && !known.has(one.id))
    if (made) return { id: made.id, name: made.name, visibility: made.visibility }
    // Perhaps a private one that this person can't see.
    if (answer.status === 409) throw failed('A channel with that name already exists')
    if (!channel) throw new Error(`channel_create_failed:${answer.status}`)
    if (isCurrent()) store.saveChannel(practiceId, channel)
    return { id: channel.id, name: channel.name, visibility: channel.visibility }
  }

  /** With the copies that a channel's message has on other lines. */
  async function deleteMessage(messageId: string): Promise<{ ok: true }> {
    const message = store.get(messageId)
    if (!message) return { ok: true }
    const { practiceId } = await deps.session()
    // A body that can't be opened is replaced by the row's own id, so two unreadable messages
    // never pass for copies of each other.
    const opened = async (row: TeamMessageRow) => ({
      ...row,
      body: await fields.decryptFieldFor(practiceId, 'messages', row.body_enc).then(String, () => row.id),
    })
    const written = await opened(message)
    const beside = message.channel_id ? await Promise.all(store.ofChannel(message.channel_id).map(opened)) : []
    // The chosen message goes last. If deleting a copy fails, it is still stored, and a second
    // attempt finds the remaining copies through it.
    for (const { id, line_id } of [...beside.filter(isCopyOf(written)), message]) await deleteOne(line_id, id)
    return { ok: true }
  }

  async function deleteOne(lineId: string, messageId: string): Promise<void> {
    const { practiceId, isCurrent } = await deps.session()
    const feed = lineId === practiceId ? '/team/messages' : teamPath(lineId)
    const answer = await request(`${feed}/${idInPath(messageId)}`, { method: 'DELETE', repeatable: true })
    // A 404 means that the message is already gone, so the local row may go as well. After other
    // failures it stays.
    if (answer.outcome !== 'done' && answer.status !== 404)
      throw new Error(`team_message_delete_failed:${answer.status}`)
    if (isCurrent()) store.remove(messageId)
  }

  return {
    send,
    sync,
    list,
    listChannels,
    createChannel,
    deleteMessage,
    async listDmContacts(): Promise<DmContact[]> {
      const { practiceId, email } = await deps.session()
      return store.dmContacts(practiceId, email)
    },
    unread: (lineId: string, lastReadAt: number) => store.unread(lineId, lastReadAt),
    async markSeen(messageId: string): Promise<void> {
      const { sub } = await deps.session()
      store.markSeen(messageId, sub, now())
    },
    /** Deleted on another device. */
    forget: (messageId: string) => store.remove(messageId),
    /** Some may have been while the socket was down. */
    lookForDeleted: practiceFeed.clear,
    // For a fresh start: the cursor and the notes on damaged, sent and announced messages go,
    // while `retries` keeps its starters.
    clear: () => {
      practiceFeed.clear()
      soughtFor.clear()
      damaged.clear()
      sentOn.clear()
      announced.length = 0
    },
  }
}
