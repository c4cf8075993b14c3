/*
 * Gathers calls, texts and secure chats that were begun but not answered, and gives them as one
 * row per client with an action that settles a row. All three sources are cut down to the lines
 * that concern this person before they are grouped. Settling writes to the practice's data and
 * then reloads the same sources.
 */
import { markCallDone } from '#renderer/data/kept/markCallDone.ts'
import { reloadQueries } from '#renderer/data/reading/queryClient.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import type { ShellProps } from '#renderer/frame/shell/feature.ts'
import { reloadSecureChats, useSecureChats } from '#renderer/messages/secure/useSecureChats.ts'
import { reloadRecentCalls, useRecentCalls } from '#renderer/today/recentCalls.ts'
import { linesOfOthers } from '#shared/lines/lines.ts'
import { STILL_OPEN_MS } from '#shared/messages/waiting.ts'

import { notInvited, openCalls, openChats, openTexts, stillOpenRows, type StillOpenRow } from './stillOpenRows.ts'

const TEXTS_KEY = ['today', 'openTexts'] as const

const reload = () => Promise.all([reloadRecentCalls(), reloadSecureChats(), reloadQueries(TEXTS_KEY)])

/**
 * Calls are marked one after another, and the first failure ends it: calls before it stay done,
 * texts aren't touched. A second try goes through the whole row again.
 */
async function settle({ items }: StillOpenRow) {
  for (const { kind, id, lineId } of items) {
    if (kind === 'text' || kind === 'secure') continue
    const result = await markCallDone({ callId: id, lineId })
    if (!result.ok) return result
  }
  // Secure messages go by the same route as texts, with the ids of both in one list.
  await window.kivo.messages.markTextsDone(
    items.flatMap(({ kind, id }) => (kind === 'text' || kind === 'secure' ? id : [])),
  )
  await reload()
  return { ok: true } as const
}

/** Clients whom somebody has read, heard or called back in vain, until they are answered. */
export function useStillOpen({ admin, knownLines }: Pick<ShellProps, 'admin' | 'knownLines'>, now: number) {
  const { data: calls = [] } = useRecentCalls()
  const { data: texts = [] } = useLoad({
    key: TEXTS_KEY,
    load: () => window.kivo.messages.stillOpen(),
    live: { signals: ['sms', 'calls', 'people'], pageEvents: ['kivo:need-you-stale'], pollMs: false },
  })
  const { sessions } = useSecureChats(knownLines)
  const others = linesOfOthers(knownLines, admin)
  const since = now - STILL_OPEN_MS
  // Chats are added after notInvited, since an invitation can only answer what came by phone or
  // text. Only calls and chats are limited by since here; texts are taken as the bridge gives
  // them.
  const items = [
    ...notInvited([...openCalls(calls, since), ...openTexts(texts)], sessions),
    ...openChats(sessions, since),
  ].filter(({ lineId }) => !others.has(lineId))
  const done = useAction(settle, {
    failure: 'Couldn’t mark it done. Try again.',
    // The same key as that of the row, so the card can ask whether a row is busy.
    keyOf: ({ key }) => key,
    check: reload,
  })
  return { rows: stillOpenRows(items), done }
}
