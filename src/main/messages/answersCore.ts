import type { IsBlocked } from '#main/calls/blocked/blockedNumbersCore.ts'
import type { FollowUpsOf } from '#main/calls/waiting/followUpsCore.ts'
import { GROUP_TEXT_MS, type RepliesStore, type WrittenText } from '#main/calls/waiting/repliesStore.ts'
import { readUpTo } from '#main/lines/textIds.ts'
import type { FollowUp } from '#shared/calls/callHistory.ts'
import { bareNumber, emergencyCodeOf, isNamedSender, toE164Number } from '#shared/clients/phone.ts'
import { UNREADABLE_TEXT, type OpenedText, type OpenOptOut, type UnreachedByText } from '#shared/messages/messages.ts'
import {
  endOf,
  FOUND_MS,
  isArrival,
  isCourtesy,
  isQuestion,
  STILL_OPEN_MS,
  waitsSince,
} from '#shared/messages/waiting.ts'
import { DAY_MS } from '#shared/time/day.ts'
import { fold } from '#shared/values/words.ts'

import type { AnswersStore, ClientText } from './answersStore.ts'
import { needsLook, readOptOut } from './optOutHints.ts'
import type { CancelReply } from './textFeedStore.ts'

/** Nobody reads a text and writes an answer to it faster: the two crossed. */
const READING_MS = 10_000

export interface AnswersDeps {
  store: AnswersStore
  replies: RepliesStore
  followUps: () => Promise<FollowUpsOf>
  /** Null while nobody can tell. Whoever texts then may be a client. */
  whoIsBlocked: () => Promise<IsBlocked | null>
  /** The words of a stored text. */
  open: (sealed: Buffer) => Promise<string>
  /** When this computer first read the line; 0 if it hasn't. */
  knownSince: (lineId: string) => number
  /** What was scheduled from them doesn't go out. */
  releasedLines: () => string[]
  now: () => number
}

/** Tells which texts of clients the practice has answered, by whatever way and on whatever computer. */
export function createAnswers(deps: AnswersDeps) {
  const { store, replies, followUps, whoIsBlocked, open, knownSince, now } = deps

  /** What was written here before the text arrived, as while this computer was offline, is no reply. */
  function endOfText(
    wish: 'unread' | 'read',
    text: ClientText,
    since: FollowUpsOf,
    written: readonly WrittenText[],
  ): FollowUp | null {
    const marks: FollowUp[] = text.is_done ? ['done'] : []
    if (written.some(({ row, sender_id }) => sender_id !== null || row > text.row)) marks.push('reply')
    const { calls } = since(text.phone, text.at)
    // A text that only says "Cancel" leaves Today together with the question whether it meant a visit.
    const isCancel = needsLook(readOptOut(text.opt_out))
    return endOf(wish, text.line_id, calls, marks) ?? (isCancel ? endOf('cancel', text.line_id, calls) : null)
  }

  const repliesToUnread = ({ line_id, phone, at }: ClientText) => replies.repliesTo(line_id, phone, at + READING_MS)

  /** What clients wrote that somebody has read here, and nobody has answered. Oldest first. */
  async function stillOpenTexts(): Promise<OpenedText[]> {
    const since = await followUps()
    const isBlocked = await whoIsBlocked()
    /** By conversation, since its oldest text. */
    const written = new Map<string, WrittenText[]>()
    const opened: OpenedText[] = []
    for (const text of store.readSince(now() - STILL_OPEN_MS)) {
      const { id, conversation_id, line_id, phone, at, opened_at } = text
      const all = written.get(conversation_id) ?? replies.repliesTo(line_id, phone, at)
      written.set(conversation_id, all)
      // An answer that crossed it was written by somebody who hadn't read it.
      const readAt = Math.min(opened_at, at + READING_MS)
      const answers = all.filter((reply) => readUpTo(reply) > readAt)
      if (isNamedSender(phone) || isBlocked?.(line_id, phone) || endOfText('read', text, since, answers)) continue
      const body = await open(text.body_enc).catch(() => UNREADABLE_TEXT)
      if ((isCourtesy(body) || isArrival(body)) && !(await repliesToQuestion(text))) continue
      opened.push({ id, line_id, phone, body, at })
    }
    return opened
  }

  /** "Perfect" may agree to a time that nobody has booked yet. */
  async function repliesToQuestion(text: ClientText): Promise<boolean> {
    const written = store.writtenBefore(text)
    if (!written || replies.isGroupText(written)) return false
    return isQuestion(await open(written.body_enc).catch(() => UNREADABLE_TEXT))
  }

  /** Marks the texts as read that need no answer any more. Resolves with the lines of all whose state changes. */
  async function settle(lineId: string): Promise<string[]> {
    const isBlocked = await whoIsBlocked()
    const allowed = isBlocked ? store.ofBlocked().filter((text) => !isBlocked(text.line_id, text.phone)) : []
    const lines = store.unblock(allowed.map(({ id }) => id))
    lines.push(...store.markRead(store.readBefore(lineId, knownSince(lineId) - FOUND_MS, now() - FOUND_MS)))
    const since = await followUps()
    // Later texts may still turn an answer of this moment into a group text.
    const repliesUntil = now() - GROUP_TEXT_MS
    const answered: string[] = []
    for (const text of store.unread()) {
      // What blocked numbers send is kept, and waits for nobody.
      const isSilent = isBlocked?.(text.line_id, text.phone) === true
      if (isSilent) store.noteBlocked(text.id, now())
      const settled = () => repliesToUnread(text).filter(({ at }) => at < repliesUntil)
      if (isSilent || endOfText('unread', text, since, settled())) answered.push(text.id)
    }
    return [...new Set([...lines, ...store.markRead(answered)])]
  }

  /** For a text that this computer has just received: a colleague may have answered it long ago. */
  async function isAnswered(id: string): Promise<boolean> {
    const text = store.unreadText(id)
    if (!text || (await whoIsBlocked())?.(text.line_id, text.phone)) return true
    return endOfText('unread', text, await followUps(), repliesToUnread(text)) !== null
  }

  /** Replies that may have cancelled a visit, until it starts. */
  async function openOptOuts(replies: readonly CancelReply[]): Promise<OpenOptOut[]> {
    const since = await followUps()
    return replies
      .filter(({ created_at, starts_at }) =>
        starts_at === null ? created_at >= waitsSince('cancel', now()) : starts_at >= now(),
      )
      .map((reply) => ({
        ...reply,
        waits: !endOf('cancel', reply.line_id, since(reply.contact_phone, reply.created_at).calls),
      }))
  }

  /**
   * When somebody last wrote to each number's client alone, or talked with them, on any line; 0 for not since then. A talk on a
   * shared phone may have been with somebody else.
   */
  async function lastContactAt(phones: readonly string[], earliest: number): Promise<Record<string, number>> {
    const since = await followUps()
    const talkedAt = (phone: string) =>
      since(phone, earliest).calls.find((call) => endOf('callback', call.lineId, [call]))?.at ?? 0
    const times: Record<string, number> = {}
    for (const phone of phones) times[phone] = Math.max(talkedAt(phone), await writtenAt(phone, earliest))
    return times
  }

  const conversationsWith = (phone: string) => store.conversationsWith(toE164Number(phone) ?? bareNumber(phone))

  /** The same for texts alone. */
  const writtenAt = async (phone: string, earliest: number): Promise<number> =>
    conversationsWith(phone)
      .flatMap((id) => store.writtenTo(id, earliest))
      .toSorted((one, other) => other.at - one.at)
      .find((text) => !replies.isGroupText(text))?.at ?? 0

  /**
   * Whoever sends the same words again, from whichever line, knows that they didn't arrive. Other words leave the client
   * without these, even if they arrive.
   */
  async function isSentAgain({ phone, at }: { phone: string; at: number }, body: string): Promise<boolean> {
    const later = conversationsWith(phone).flatMap((id) => store.triedAfter(id, at))
    for (const words of later) if (fold(await open(words)) === fold(body)) return true
    return false
  }

  /** Whom texts didn't reach, until somebody has sent the same again. The texts of a group text stay together. */
  async function unreachedByTexts(): Promise<UnreachedByText[]> {
    const unreached: UnreachedByText[] = []
    const groups: { text: UnreachedByText; lastAt: number }[] = []
    for (const text of store.refused(waitsSince('unreached', now()), now() - DAY_MS, deps.releasedLines())) {
      const { id, line_id, at, phone } = text
      if (at < waitsSince('unreached', now(), knownSince(line_id))) continue
      if (isNamedSender(phone) || emergencyCodeOf(phone)) continue
      const body = await open(text.body_enc)
      if (await isSentAgain(text, body)) continue
      const isOfGroup = replies.isGroupText(text)
      const group =
        isOfGroup && groups.findLast((one) => one.text.line_id === line_id && at - one.lastAt < GROUP_TEXT_MS)
      if (group) {
        group.text.ids.push(id)
        group.text.phones.push(phone)
        group.lastAt = at
        continue
      }
      const one = { ids: [id], line_id, body, created_at: at, phones: [phone] }
      unreached.push(one)
      if (isOfGroup) groups.push({ text: one, lastAt: at })
    }
    return unreached
  }

  return {
    settle,
    stillOpenTexts,
    unreachedByTexts,
    markTextsDone: (ids: string[]) => store.markHandled(ids, now()),
    openOptOuts,
    isAnswered,
    lastContactAt,
    writtenAt,
    isPartOfGroupText: (id: string): boolean => {
      const text = store.written(id)
      return text !== null && replies.isGroupText(text)
    },
  }
}
