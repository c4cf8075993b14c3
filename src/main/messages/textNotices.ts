import { idInPath } from '#main/core/api/paths.ts'
import { MOST_NOTICES, NOTICE_CHARACTERS, type NotifyRequest } from '#main/core/desktop/noticeRules.ts'
import { warnOf, type LogEvent } from '#main/core/logEvent.ts'
import { senderLabel } from '#shared/clients/phone.ts'
import { conversationId } from '#shared/messages/messages.ts'
import { formatDate, timeLabel } from '#shared/time/day.ts'

import type { OutgoingRow } from './threadsStore.ts'

const COLLECT_MS = 300
/** Carriers refuse the texts of a group text within seconds of each other. */
const COLLECT_REFUSED_MS = 30_000

export interface TextNotice {
  id: string
  lineId: string
  conversationId: string
  phone: string
  at: number
  body: string
  practiceId: string
  /** False once the person has left the practice. */
  isCurrent: () => boolean
}

export interface TextNoticesDeps {
  notify: (request: NotifyRequest) => unknown
  /** With a time: of whoever had the number then. */
  nameOf: (practiceId: string, phone: string, at?: number) => Promise<string | null>
  lineLabel: (lineId: string) => string
  /** Whether someone at the practice has answered that text since. */
  isAnswered: (id: string) => Promise<boolean>
  isUnread: (id: string) => boolean
  warn: LogEvent
}

/** Shows notices for clients' new texts. */
export function createTextNotices({ notify, nameOf, lineLabel, isAnswered, isUnread, warn }: TextNoticesDeps) {
  const waiting: TextNotice[] = []

  async function show(): Promise<void> {
    // After an absence, much of what comes was answered by a colleague long ago.
    const arrived = waiting.splice(0)
    const answered = await Promise.all(arrived.map(({ id }) => isAnswered(id)))
    const texts = arrived.filter((_text, index) => !answered[index])
    for (const lineId of new Set(texts.map((text) => text.lineId))) {
      const ofLine = texts.filter((text) => text.lineId === lineId)
      if (ofLine.length > MOST_NOTICES) tellOfMany(ofLine)
      else for (const text of ofLine) await tellOf(text)
    }
  }

  async function tellOf({
    id,
    lineId,
    conversationId,
    phone,
    at,
    body,
    practiceId,
    isCurrent,
  }: TextNotice): Promise<void> {
    const name = await nameOf(practiceId, phone, at)
    if (!isCurrent()) return
    const words = body.trim()
    const shown = words.length > NOTICE_CHARACTERS ? `${words.slice(0, NOTICE_CHARACTERS)}…` : words
    notify({
      kind: 'texts',
      lineId,
      title: name ?? senderLabel(phone),
      body: shown ? `“${shown}” · ${lineLabel(lineId)}` : `New message on ${lineLabel(lineId)}`,
      routeTo: `/conversations/${idInPath(conversationId)}`,
      key: id,
      isUnread: () => isUnread(id),
    })
  }

  function tellOfMany(texts: TextNotice[]): void {
    const [newest] = texts
    if (!newest?.isCurrent()) return
    const words = { title: 'Kivo', body: `${texts.length} new messages on ${lineLabel(newest.lineId)}` }
    notify({
      kind: 'texts',
      lineId: newest.lineId,
      ...words,
      generic: words,
      routeTo: '/messages',
      key: newest.id,
      isUnread: () => texts.some(({ id }) => isUnread(id)),
    })
  }

  return (text: TextNotice): void => {
    if (waiting.push(text) > 1) return
    setTimeout(() => {
      show().catch(warnOf(warn, 'text_notice_failed'))
    }, COLLECT_MS)
  }
}

/** Tells that a text reached its client otherwise than the person thinks, so that the client may need another word. */
export const createSentNotice =
  ({ notify, nameOf }: Pick<TextNoticesDeps, 'notify' | 'nameOf'>, whatHappened: string) =>
  async (
    practiceId: string,
    text: Pick<OutgoingRow, 'line_id' | 'contact_phone' | 'created_at'>,
    isCurrent: () => boolean,
  ): Promise<void> => {
    const to = (await nameOf(practiceId, text.contact_phone)) ?? senderLabel(text.contact_phone)
    if (!isCurrent()) return
    const rest = `from ${timeLabel(text.created_at)} ${whatHappened}.`
    notify({
      kind: 'other',
      title: 'Kivo',
      body: `Your text to ${to} ${rest}`,
      generic: { title: 'Kivo', body: `Your text ${rest}` },
      routeTo: `/conversations/${idInPath(conversationId(text.line_id, text.contact_phone))}`,
      evenWhenFocused: true,
    })
  }

export type UnsentText = Pick<OutgoingRow, 'line_id' | 'contact_phone' | 'created_at'>

/** Tells of texts that a carrier refused, or that waited so long for a connection that Kivo no longer sends them. */
export const createUnsentNotice =
  ({ notify, nameOf }: Pick<TextNoticesDeps, 'notify' | 'nameOf'>) =>
  async (practiceId: string, texts: readonly UnsentText[], isCurrent: () => boolean): Promise<void> => {
    const [text] = texts
    if (!text) return
    const to = (await nameOf(practiceId, text.contact_phone)) ?? senderLabel(text.contact_phone)
    if (!isCurrent()) return
    const one = texts.length === 1
    const neverWent = `from ${formatDate(text.created_at, 'monthDay')} never went out.`
    const many = `${texts.length} of your texts never went out.`
    notify({
      kind: 'other',
      title: 'Kivo',
      body: one ? `Your text to ${to} ${neverWent}` : many,
      generic: { title: 'Kivo', body: one ? `Your text ${neverWent}` : many },
      routeTo: one ? `/conversations/${idInPath(conversationId(text.line_id, text.contact_phone))}` : '/messages',
      evenWhenFocused: true,
    })
  }

/** Lets the refused texts of a group text share a notice. */
export function createRefusedInGroup(tell: ReturnType<typeof createUnsentNotice>, warn: LogEvent) {
  const waiting = new Map<string, UnsentText[]>()
  return (practiceId: string, texts: UnsentText[], isCurrent: () => boolean): void => {
    const known = waiting.get(practiceId)
    if (known) return void known.push(...texts)
    const collected = [...texts]
    waiting.set(practiceId, collected)
    setTimeout(() => {
      waiting.delete(practiceId)
      tell(practiceId, collected, isCurrent).catch(warnOf(warn, 'text_notice_failed'))
    }, COLLECT_REFUSED_MS)
  }
}
