import { setImmediate as nextTurn } from 'node:timers/promises'

import { linePath } from '#main/core/api/paths.ts'
import { NOTICE_CHARACTERS } from '#main/core/desktop/noticeRules.ts'
import { shortError } from '#main/core/logEvent.ts'
import { dataOf } from '#main/core/signedInRequest.ts'
import { TEAM_CHAT_META_KEYS } from '#main/core/wipeClasses.ts'
import { lineThread, teamChatLink, threadKind, type TeamChannel, type TeamChatMessage } from '#shared/team/teamChat.ts'
import { DAY_MS } from '#shared/time/day.ts'
import { recordOf, textOf, textOrNull, timeOrNull } from '#shared/values/read.ts'

import { listChannels, rowOf, type Member, type TeamChatDeps } from './teamChatContext.ts'
import { parseTeamPayload, sealedMessageFromApi, type SealedTeamMessage } from './teamChatRecords.ts'
import type { MessageRow } from './teamChatStore.ts'

const FEED_PAGES = 50
const LINE_PAGES = 5
const RECENT_MS = 2 * 60_000
/** What arrives or is sent during a request may be missing from its list. */
const LISTED_AFTER_MS = 30_000
const DELETIONS_MS = 30 * DAY_MS

interface Page {
  items: SealedTeamMessage[]
  next: string | null
  more: boolean
}

/** What a run did. It is incomplete when it has to be repeated soon. */
export interface SyncRun {
  changes: number
  isComplete: boolean
}

interface PassedOver {
  from: string | null
  versions: number[]
}

const cursorAt = ({ created_at, message_id }: SealedTeamMessage) => `${created_at}|${message_id}`

/** Keeps this computer's copy of the practice's team chat up to date. */
export function createTeamSync(deps: TeamChatDeps) {
  const { request, keys, store, meta, notify, now, info } = deps
  /** Deletions outrun a sync that has already fetched the message. */
  const deleted = new Set<string>()
  const damaged: MessageRow[] = []

  async function fetchPage(
    run: SyncRun,
    path: string,
    limit: number,
    cursor: string | null,
  ): Promise<Page | { status: number }> {
    const query = new URLSearchParams({ limit: String(limit), ...(cursor ? { cursor } : {}) })
    const answer = await request(`${path}?${query.toString()}`)
    const { items, next_cursor, has_more } = recordOf(dataOf(answer))
    if (!Array.isArray(items)) {
      if (answer.outcome !== 'refused') run.isComplete = false
      return { status: answer.status }
    }
    return {
      items: items.flatMap((item) => sealedMessageFromApi(item) ?? []),
      next: textOrNull(next_cursor),
      more: has_more === true,
    }
  }

  function noticeOf(message: TeamChatMessage): void {
    notify({
      kind: 'team_chat',
      dm: message.thread.startsWith('dm:'),
      mentionsMe: message.mentions_me,
      title: message.sender_name ?? 'Team chat',
      body: message.body.slice(0, NOTICE_CHARACTERS) || 'Sent a file',
      routeTo: teamChatLink(message.thread, message.id),
      key: message.id,
    })
  }

  /** Stores a message unless it was deleted or the session has ended, and announces a fresh one from someone else. */
  async function save(me: Member, message: TeamChatMessage): Promise<boolean> {
    const row = await rowOf(deps, me.practiceId, message)
    if (!me.isCurrent() || deleted.has(message.id)) return false
    const isNew = !store.has(message.id)
    store.save(row)
    if (isNew && message.sender_id !== me.sub && now() - message.created_at < RECENT_MS) noticeOf(message)
    return true
  }

  const opened = (item: SealedTeamMessage, thread: string, payload: unknown) =>
    parseTeamPayload(payload, {
      id: item.message_id,
      thread,
      sender_id: item.sender_id,
      mentions_me: item.mentions_me,
      created_at: timeOrNull(item.created_at) ?? now(),
    })

  const feedMeta = (me: Member) => ({
    cursor: TEAM_CHAT_META_KEYS.feedCursor + me.practiceId,
    passedOver: TEAM_CHAT_META_KEYS.passedOver + me.practiceId,
  })

  /** Takes out what no longer opens, and goes back to before it. A line's feed needs no cursor. */
  function dropDamaged(me: Member): void {
    const { cursor } = feedMeta(me)
    for (const { id, thread, created_at } of damaged.splice(0)) {
      store.remove(id)
      const before = `${new Date(created_at - 1).toISOString()}|`
      if (threadKind(thread) !== 'line' && (meta.get(cursor) ?? '') > before) meta.set(cursor, before)
    }
  }

  const readPassedOver = (key: string): PassedOver | null => JSON.parse(meta.get(key) ?? 'null') as PassedOver | null

  /** Messages under older keys, which may never come, were passed over. Once such a key is here, they are read again. */
  function startOfFeed(me: Member): string | null {
    const { cursor, passedOver } = feedMeta(me)
    const missed = readPassedOver(passedOver)
    if (!missed?.versions.some(keys.hasVersion)) return meta.get(cursor)
    if (missed.from) meta.set(cursor, missed.from)
    else meta.delete(cursor)
    meta.delete(passedOver)
    return missed.from
  }

  function passOver(me: Member, from: string | null, version: number): void {
    const { passedOver } = feedMeta(me)
    const missed = readPassedOver(passedOver) ?? { from, versions: [] }
    if (missed.versions.includes(version)) return
    meta.set(passedOver, JSON.stringify({ ...missed, versions: [...missed.versions, version] }))
  }

  /** "wait": a newer key is on its way, or this computer couldn't store the message, so the feed stops here. */
  async function take(
    me: Member,
    item: SealedTeamMessage,
    thread: string | null,
    open: () => unknown,
  ): Promise<'stored' | 'passed' | 'wait'> {
    if (store.has(item.message_id)) return 'passed'
    let message: TeamChatMessage | null
    try {
      message = thread ? opened(item, thread, open()) : null
    } catch (error) {
      info('team_message_unreadable', { error: shortError(error) })
      return 'passed'
    }
    try {
      return message && (await save(me, message)) ? 'stored' : 'passed'
    } catch (error) {
      info('team_message_not_stored', { error: shortError(error) })
      return 'wait'
    }
  }

  /** Channels and direct messages: one feed, oldest first. */
  async function syncFeed(me: Member, run: SyncRun): Promise<void> {
    if (keys.newestHeld() === null) return
    let cursor = startOfFeed(me)
    for (let pages = 0; pages < FEED_PAGES; pages += 1) {
      const page = await fetchPage(run, '/team/feed', 200, cursor)
      if (!me.isCurrent()) return
      if ('status' in page) return info('team_feed_failed', { status: page.status })
      let waits = false
      for (const item of page.items) {
        const version = item.key_version ?? 1
        const isMissing = !keys.hasVersion(version)
        waits = isMissing && version > (keys.newestHeld() ?? 0)
        if (isMissing && !waits) passOver(me, cursor, version)
        if (!isMissing) {
          const outcome = await take(me, item, item.thread, () => keys.openPractice(item.ciphertext_b64, version))
          if (!me.isCurrent()) return
          if (outcome === 'stored') run.changes += 1
          waits = outcome === 'wait'
          if (waits) run.isComplete = false
        }
        if (waits) break
        cursor = cursorAt(item)
        // Each stored message waits for the disk; a page of them in one turn would hold up a ringing call.
        await nextTurn()
      }
      if (!me.isCurrent()) return
      if (!waits && page.next) cursor = page.next
      if (cursor) meta.set(feedMeta(me).cursor, cursor)
      if (waits || !page.more || page.items.length === 0) break
    }
  }

  /** What a line's feed holds back to the first message that is stored, oldest first. */
  async function missingOf(me: Member, run: SyncRun, lineId: string): Promise<SealedTeamMessage[]> {
    const missing: SealedTeamMessage[] = []
    let cursor: string | null = null
    for (let pages = 0; pages < LINE_PAGES; pages += 1) {
      const page = await fetchPage(run, linePath(lineId, '/team'), 100, cursor)
      // With the newest page alone stored, no later run would read on behind it.
      if (!me.isCurrent() || 'status' in page) return []
      const fresh = page.items.filter(({ message_id }) => !store.has(message_id))
      missing.push(...fresh)
      if (fresh.length < page.items.length || !page.more || !page.next) break
      cursor = page.next
    }
    return missing.toReversed()
  }

  /**
   * Colleagues with the line-only build send everything through a line's feed, which the whole line can open: also what
   * is for one person, or for a private channel. Only those see it, marked as such. Null for everybody else.
   */
  function markOf(
    { email }: Member,
    { recipient_id, channel_id }: SealedTeamMessage,
    channels: readonly TeamChannel[],
  ): string | null {
    if (recipient_id) return recipient_id.toLowerCase() === email.toLowerCase() ? 'To you alone: ' : null
    if (!channel_id) return ''
    const channel = channels.find(({ id }) => id === channel_id)
    return channel ? `#${channel.name}: ` : null
  }

  async function syncLine(me: Member, run: SyncRun, lineId: string): Promise<void> {
    const missing = await missingOf(me, run, lineId)
    const channels = missing.some(({ channel_id }) => channel_id) ? await listChannels(deps, me) : []
    if (missing.length > 0)
      await keys.hasLineKey(lineId, Math.max(...missing.map(({ key_version }) => key_version ?? 0)))
    for (const item of missing) {
      if (!me.isCurrent()) return
      const mark = markOf(me, item, channels)
      if (mark === null) continue
      const open = () => {
        const payload = recordOf(keys.openLine(lineId, item.ciphertext_b64, item.key_version))
        return { ...payload, body: mark + textOf(payload.body) }
      }
      // Only a mention counts, and raises a notice, in a line's conversation.
      const toMe = { ...item, mentions_me: item.mentions_me || item.recipient_id !== null }
      const outcome = await take(me, toMe, lineThread(lineId), open)
      if (!me.isCurrent()) return
      if (outcome === 'stored') run.changes += 1
      if (outcome === 'wait') {
        run.isComplete = false
        return
      }
      await nextTurn()
    }
  }

  /** Removes what the service no longer lists. What is too new to tell is left to the next run. */
  function removeUnlisted(run: SyncRun, ...listed: Parameters<typeof store.unlisted>): void {
    for (const { id, created_at } of store.unlisted(...listed))
      if (created_at > now() - LISTED_AFTER_MS) run.isComplete = false
      else {
        store.remove(id)
        run.changes += 1
      }
  }

  /**
   * The feeds don't name deletions, and a computer that was off heard of none. So the last 30 days are listed anew, and
   * what is stored but no longer listed goes.
   */
  async function removeDeleted(me: Member): Promise<SyncRun> {
    const run: SyncRun = { changes: 0, isComplete: true }
    const { practiceId } = me
    const from = now() - DELETIONS_MS
    const listed: string[] = []
    let cursor: string | null = `${new Date(from).toISOString()}|`
    for (let pages = 0; cursor && pages < FEED_PAGES; pages += 1) {
      const page = await fetchPage(run, '/team/feed', 200, cursor)
      if (!me.isCurrent()) return run
      // Without the whole list, nothing is known to be deleted.
      if ('status' in page) break
      listed.push(...page.items.map(({ message_id }) => message_id))
      const last = page.items.at(-1)
      cursor = page.more && last ? (page.next ?? cursorAt(last)) : null
      if (!page.more) removeUnlisted(run, { practiceId, from }, listed)
    }
    for (const { id: lineId } of deps.lines(practiceId)) {
      const page = await fetchPage(run, linePath(lineId, '/team'), 100, null)
      if (!me.isCurrent()) return run
      if ('status' in page) continue
      const oldest = Math.min(...page.items.map(({ created_at }) => timeOrNull(created_at) ?? now()))
      removeUnlisted(
        run,
        { practiceId, thread: lineThread(lineId), from: page.more ? oldest : 0 },
        page.items.map(({ message_id }) => message_id),
      )
    }
    return run
  }

  return {
    save,
    /** The next run fetches a stored message again that no longer opens. */
    readAgain: (row: MessageRow) => void damaged.push(row),
    removeDeleted,
    async syncAll(me: Member): Promise<SyncRun> {
      const run: SyncRun = { changes: 0, isComplete: true }
      dropDamaged(me)
      await syncFeed(me, run)
      for (const { id } of deps.lines(me.practiceId)) if (me.isCurrent()) await syncLine(me, run, id)
      return run
    },
    forget: (messageId: string): void => {
      deleted.add(messageId)
      store.remove(messageId)
    },
    clear: () => {
      deleted.clear()
      damaged.length = 0
    },
  }
}
