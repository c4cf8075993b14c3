import type { IsBlocked } from '#main/calls/blocked/blockedNumbersCore.ts'
import { callsAt, hasCalledBack, talkAfterWords, type FollowUpsOf } from '#main/calls/waiting/followUpsCore.ts'
import { readUpTo } from '#main/lines/textIds.ts'
import { callPromisedIn } from '#main/messages/putsOff/promisedCall.ts'
import { ONE_ANSWER_MS, putsOff } from '#main/messages/putsOff/putsOff.ts'
import type { FollowUp } from '#shared/calls/callHistory.ts'
import { bareNumber, emergencyCodeOf, isNamedSender, toE164Number } from '#shared/clients/phone.ts'
import type { BegunClient, OpenedText, OpenOptOut, UnreachedByText } from '#shared/messages/messages.ts'
import { hasTemplateWords } from '#shared/messages/moments.ts'
import { endOf, FOUND_MS, isArrival, isCourtesy, isQuestion, waitsSince, wasInVain } from '#shared/messages/waiting.ts'
import { DAY_MS, HOUR_MS } from '#shared/time/day.ts'
import { fold } from '#shared/values/words.ts'

import { GROUP_TEXT_MS, type AnswersStore, type ClientText, type WrittenText } from './answersStore.ts'

/** Quiet hours may part the texts of one group text. */
const GROUP_PAUSE_MS = 12 * HOUR_MS

/** Tuesday's "Yes, 8:30" may answer what came on Friday evening. */
const LONG_WEEKEND_MS = 4 * DAY_MS

/** The service puts each client's name, day and hour into a group text, so its copies differ in some words. */
const SHARED_WORDS = 0.5

export interface AnswersDeps {
  store: AnswersStore
  followUps: () => Promise<FollowUpsOf>
  /** Null while nobody can tell. Whoever texts then may be a client. */
  whoIsBlocked: () => Promise<IsBlocked | null>
  /** The newest text of a conversation waits again if it is a client's, and from after that time. */
  reopen: (conversationId: string, since: number) => unknown
  /** The words of a stored text. */
  open: (sealed: Buffer) => Promise<string>
  /** When this computer first read the line; 0 if it hasn't. */
  knownSince: (lineId: string) => number
  /** What was scheduled from them doesn't go out. */
  releasedLines: () => string[]
  now: () => number
}

function areAlike(one: string, other: string): boolean {
  const [words, others] = [fold(one).split(/\s+/), fold(other).split(/\s+/)]
  const shared =
    words.filter((word) => others.includes(word)).length + others.filter((word) => words.includes(word)).length
  return shared >= SHARED_WORDS * (words.length + others.length)
}

/** Tells which texts of clients the practice has answered, by whatever way and on whatever computer. */
export function createAnswers(deps: AnswersDeps) {
  const { store, followUps, whoIsBlocked, reopen, open, knownSince, now } = deps

  /** The same words to several clients are a group text, which answers none of them. */
  async function isGroupText(text: WrittenText): Promise<boolean> {
    const others = store.besides(text)
    if (others.length === 0) return false
    const words = await open(text.body_enc)
    for (const other of others) if (areAlike(words, await open(other.body_enc))) return true
    return false
  }

  /**
   * "Are you safe?" answers nothing if nobody wrote back or picked up afterwards. Whatever they wrote back waits itself. A talk
   * with a colleague on another line wasn't in vain.
   */
  const askedInVain = (text: WrittenText, body: string, phones: readonly string[], since: FollowUpsOf): boolean =>
    isQuestion(body) &&
    phones.some((phone) => callsAt(since(phone, text.at).calls, phone).some(wasInVain)) &&
    !store.isWrittenBack(text)

  /** "Yes, 8:30" to "Can you call me?", until somebody has talked with them, or was done with it. */
  async function promisesCall(
    text: WrittenText,
    body: string,
    phones: readonly string[],
    since: FollowUpsOf,
  ): Promise<boolean> {
    const readSaid = () => {
      const said = store.upTo({ ...text, phone: '' }, text.at - LONG_WEEKEND_MS)
      const handled = said.findIndex(({ isHandled }) => isHandled)
      return handled < 0 ? said : said.slice(0, handled)
    }
    const asked = await callPromisedIn(body, readSaid, open)
    return !!asked && !asked.isDone && !phones.some((phone) => hasCalledBack(since, phone, asked.at, text.line_id))
  }

  /** Whether one of these texts, the oldest first, has answered the client. A promise soon after it leaves the rest open. */
  async function hasAnswered(
    texts: readonly WrittenText[],
    phones: readonly string[],
    since: FollowUpsOf,
  ): Promise<boolean> {
    let answeredAt = Infinity
    let answer = ''
    for (const text of texts) {
      if (text.at - answeredAt > ONE_ANSWER_MS) break
      const body = await open(text.body_enc)
      if (hasTemplateWords(body) || askedInVain(text, body, phones, since)) continue
      // "Talk soon!" promises nothing after "10 works!".
      if (putsOff(`${answer}\n${body}`.trim()) || (await promisesCall(text, body, phones, since))) {
        answeredAt = Infinity
        answer = ''
      } else if (!(await isGroupText(text))) {
        answeredAt = text.at
        answer = body
      }
    }
    return answeredAt < Infinity
  }

  async function endOfText(text: ClientText, since: FollowUpsOf, repliesUntil: number): Promise<FollowUp | null> {
    const byCall = talkAfterWords(since, text.phone, text.at, text.line_id)
    if (byCall) return byCall
    const replies = store.repliesTo(text).filter(({ at }) => at < repliesUntil)
    return (await hasAnswered(replies, [text.phone], since)) ? endOf('text', [], ['reply']) : null
  }

  /** Resolves with the lines of texts whose numbers aren't blocked any more. */
  function reopenUnblocked(isBlocked: IsBlocked): string[] {
    return store.ofBlocked().flatMap(({ id, conversation_id, line_id, phone, at }) => {
      if (isBlocked(line_id, phone)) return []
      store.forgetBlocked(id)
      return reopen(conversation_id, at - 1) ? line_id : []
    })
  }

  /** Whoever reads a text may call the client from anywhere in Kivo. Resolves with the lines of those who weren't reached. */
  async function reopenCalledInVain(since: FollowUpsOf): Promise<string[]> {
    const lines: string[] = []
    for (const text of store.opened(now() - FOUND_MS, now() - DAY_MS)) {
      if (text.isDone) continue
      const { calls } = since(text.phone, text.openedAt, text.line_id)
      if (!calls.some((call) => call.fromHere && wasInVain(call)) || (await endOfText(text, since, Infinity))) continue
      if (reopen(text.conversation_id, text.at - 1)) lines.push(text.line_id)
    }
    return lines
  }

  /** The newest text of each client who was read here since then, and whom nobody has answered. */
  async function openedSince(time: number): Promise<OpenedText[]> {
    const since = await followUps()
    const isBlocked = await whoIsBlocked()
    const opened: OpenedText[] = []
    for (const text of store.opened(time - FOUND_MS, time)) {
      const { id, line_id, phone, at } = text
      if (isNamedSender(phone) || isBlocked?.(line_id, phone)) continue
      const texts = await openQuestions(text, since, time)
      if (texts.length > 0) opened.push({ id, line_id, phone, texts, created_at: at })
    }
    return opened
  }

  /** The texts that need an answer, the newest last. After them, the client may have written "ok". */
  async function openQuestions(newest: ClientText, since: FollowUpsOf, time: number): Promise<OpenedText['texts']> {
    const texts: OpenedText['texts'] = []
    let doneAt = Infinity
    for (const text of store.upTo(newest, time)) {
      // "Done" under "Still open" settles whatever is older too. Further up on Today it settles a text and those that were read
      // with it, but no promise that the client only thanked for.
      if (text.isHandled) break
      if (text.isDone) doneAt = text.at
      if (text.isDone || (text.openedAt ?? 0) > doneAt) continue
      const body = await open(text.body_enc)
      const isOpen = !(isCourtesy(body) || isArrival(body)) || (await repliesToQuestion(text))
      if (isOpen && !(await endOfText(text, since, Infinity))) texts.unshift({ body, at: text.at })
    }
    return texts
  }

  /** "Perfect" may agree to a time that nobody has booked yet. */
  async function repliesToQuestion({ conversation_id, at }: ClientText): Promise<boolean> {
    const written = store.writtenTo(conversation_id, at - FOUND_MS).find((text) => text.at < at)
    return written !== undefined && isQuestion(await open(written.body_enc)) && !(await isGroupText(written))
  }

  /** Marks the texts as read that need no answer any more. Resolves with the lines of all whose state changes. */
  async function settle(lineId: string): Promise<string[]> {
    const isBlocked = await whoIsBlocked()
    const lines = isBlocked ? reopenUnblocked(isBlocked) : []
    const ended = store.readBefore(lineId, knownSince(lineId) - FOUND_MS, now() - FOUND_MS)
    if (ended.length > 0) lines.push(...store.markRead(ended))
    const since = await followUps()
    lines.push(...(await reopenCalledInVain(since)))
    // Later texts may still turn an answer of this moment into a group text.
    const repliesUntil = now() - GROUP_TEXT_MS
    const answered: string[] = []
    for (const text of store.unread()) {
      // What blocked numbers send is kept, and waits for nobody.
      const isSilent = isBlocked?.(text.line_id, text.phone) === true
      if (isSilent) store.noteBlocked(text.id, now())
      if (isSilent || (await endOfText(text, since, repliesUntil))) answered.push(text.id)
    }
    return [...new Set([...lines, ...(answered.length > 0 ? store.markRead(answered) : [])])]
  }

  /** For a text that this computer has just received: a colleague may have answered it long ago. */
  async function isAnswered(id: string): Promise<boolean> {
    const text = store.unreadText(id)
    if (!text || (await whoIsBlocked())?.(text.line_id, text.phone)) return true
    return (await endOfText(text, await followUps(), Infinity)) !== null
  }

  /** Replies that may have cancelled a visit, until somebody has talked with the client, or the visit is over. */
  async function stillOpen(replies: readonly OpenOptOut[]): Promise<OpenOptOut[]> {
    const since = await followUps()
    return replies.filter(({ line_id, contact_phone, created_at, starts_at }) => {
      const isRecent = starts_at === null ? created_at >= waitsSince('cancel', now()) : starts_at >= now()
      return isRecent && !endOf('cancel', since(contact_phone, created_at, line_id).calls)
    })
  }

  /**
   * When somebody last wrote to each number's client alone, or talked with them, on any line; 0 for not since then. With
   * `about`, only texts like one of those count. A talk on a shared phone may have been with somebody else.
   */
  async function lastContactAt(
    phones: readonly string[],
    earliest: number,
    about?: readonly string[],
  ): Promise<Record<string, number>> {
    const since = await followUps()
    const times: Record<string, number> = {}
    for (const phone of phones)
      times[phone] = Math.max(talkedAt(since, phone, earliest), await writtenAt(phone, earliest, about))
    return times
  }

  const talkedAt = (since: FollowUpsOf, phone: string, earliest: number, lineId?: string): number =>
    since(phone, earliest, lineId).calls.find((call) => endOf('unreached', [call]))?.at ?? 0

  /** On that line, or on all. Nobody can answer on a line that was given up, or can't text. */
  const conversationsWith = (phone: string, lineId?: string) =>
    store.conversationsWith(
      toE164Number(phone) ?? bareNumber(phone),
      lineId && !deps.releasedLines().includes(lineId) ? lineId : null,
    )

  /** The same for texts alone. */
  async function writtenAt(phone: string, earliest: number, about?: readonly string[]): Promise<number> {
    const texts = conversationsWith(phone)
      .flatMap((id) => store.writtenTo(id, earliest))
      .toSorted((one, other) => other.at - one.at)
    for (const text of texts) {
      const body = await open(text.body_enc)
      const isAbout = about ? about.some((words) => areAlike(words, body)) : !hasTemplateWords(body)
      if (isAbout && !(await isGroupText(text))) return text.at
    }
    return 0
  }

  /**
   * Whether a text has answered somebody, from the line that they had turned to: whoever writes on another may not see what
   * waits there. What was written here before their voicemail was heard didn't. Whoever wrote on another computer had heard it
   * there, or still finds it there.
   */
  async function isAnsweredByText(client: BegunClient, since: FollowUpsOf): Promise<boolean> {
    const { lineId, phones, at, heardAt = at } = client
    const conversations = phones.flatMap((phone) => conversationsWith(phone, lineId))
    const texts = conversations
      .flatMap((id) => store.answersTo(id, at))
      .filter((text) => readUpTo(text) > (text.sender_id === null ? heardAt : at))
      .toSorted((one, other) => one.at - other.at)
    return hasAnswered(texts, phones, since)
  }

  async function answered(clients: readonly BegunClient[]): Promise<Record<string, boolean>> {
    const since = await followUps()
    const found: Record<string, boolean> = {}
    for (const client of clients) found[client.id] = await isAnsweredByText(client, since)
    return found
  }

  /**
   * Whoever sends the same words again, from whichever line, knows that they didn't arrive. Other words leave the client
   * without these, even if they arrive.
   */
  async function isSentAgain({ phone, at }: { phone: string; at: number }, body: string): Promise<boolean> {
    const later = conversationsWith(phone).flatMap((id) => store.triedAfter(id, at))
    for (const words of later) if (fold(await open(words)) === fold(body)) return true
    return false
  }

  /**
   * Whom texts didn't reach, until somebody has talked with them or sent the same again. The texts of a group text stay
   * together.
   */
  async function unreachedByTexts(): Promise<UnreachedByText[]> {
    const unreached: UnreachedByText[] = []
    const groups: Required<UnreachedByText>[] = []
    const since = await followUps()
    for (const text of store.refused(waitsSince('unreached', now()), now() - DAY_MS, deps.releasedLines())) {
      const { id, line_id, at, phone } = text
      if (at < waitsSince('unreached', now(), knownSince(line_id))) continue
      if (isNamedSender(phone) || emergencyCodeOf(phone) || talkedAt(since, phone, at, line_id) > at) continue
      const body = await open(text.body_enc)
      if (await isSentAgain(text, body)) continue
      const one = { ids: [id], line_id, body, created_at: at, phones: [phone], times: [at] }
      const isOfGroup = await isGroupText(text)
      // A second text to the same phone is about something else, such as another day.
      const group = groups.findLast(
        (known) =>
          known.line_id === line_id &&
          at - known.created_at < GROUP_PAUSE_MS &&
          !known.phones.includes(phone) &&
          areAlike(known.body, body),
      )
      if (isOfGroup && group) {
        group.ids.push(id)
        group.phones.push(phone)
        group.times.push(at)
        continue
      }
      unreached.push(one)
      if (isOfGroup) groups.push(one)
    }
    return unreached
  }

  return {
    settle,
    openedSince,
    unreachedByTexts,
    markTextsDone: (ids: string[]) => store.markHandled(ids, now()),
    stillOpen,
    isAnswered,
    lastContactAt,
    answered,
    writtenAt,
    isPartOfGroupText: async (id: string): Promise<boolean> => {
      const text = store.written(id)
      return text !== null && isGroupText(text)
    },
  }
}
