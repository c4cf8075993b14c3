/*
 * Counts the new messages of each line, channel and direct conversation into one map by id. The
 * hook takes the person's ids from useTeamMembers, then syncs the lines, lists each conversation
 * and counts from its end. Those ids are part of the query key, so the counts load anew when the
 * team's answer replaces the email alone.
 */
import { reloadQueries } from '#renderer/data/reading/queryClient.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { myLines, type LineRecord } from '#shared/lines/lines.ts'
import type { TeamMessageRecord } from '#shared/team/teamMessages.ts'

import { useTeamMembers } from './useTeamMembers.ts'

const MOST_COUNTED = 50
const UNREAD_KEY = ['teamChat', 'lineUnread'] as const
const NONE: UnreadTeam = {}

/** How many new messages a conversation has, by the id of its line, channel or colleague. */
export type UnreadTeam = Readonly<Record<string, number>>

export const reloadUnreadTeam = (): Promise<void> => reloadQueries(UNREAD_KEY)

/** Whoever answered, on whatever device, had read what came before. */
function countNew(messages: readonly TeamMessageRecord[], myIds: readonly string[]): number {
  // Relies on the newest message being last. With five messages and the last seen or own one at
  // index 2, 5 - 1 - 2 = 2 are new; with none, findLastIndex gives -1 and all five count.
  return messages.length - 1 - messages.findLastIndex(({ seen, sender_id }) => seen || myIds.includes(sender_id))
}

async function readUnread(
  lineIds: readonly string[],
  firstLine: string | undefined,
  myIds: readonly string[],
): Promise<UnreadTeam> {
  const { teamMessages } = window.kivo
  // Must finish before the lists are read. A line that fails to sync doesn't stop the count.
  await Promise.all(lineIds.map((id) => teamMessages.sync(id).catch(() => 0)))
  const [colleagues, channels] = firstLine
    ? await Promise.all([teamMessages.listDmContacts(), teamMessages.listChannels()])
    : [[], []]
  const conversations = [
    ...lineIds.map((id) => ({ id, lineId: id })),
    ...channels.map(({ id }) => ({ id, lineId: firstLine ?? '', channelId: id })),
    ...colleagues.map(({ user_id: id }) => ({ id, lineId: firstLine ?? '', dmWith: id })),
  ]
  const counts = conversations.map(async ({ id, lineId, ...to }) => {
    const messages = await teamMessages.list(lineId, { limit: MOST_COUNTED, ...to })
    return [id, countNew(messages, myIds)] as const
  })
  // One list that fails rejects the whole load, so a partial map is never returned.
  return Object.fromEntries(await Promise.all(counts))
}

export function useUnreadTeam(lines: readonly LineRecord[], email: string): UnreadTeam {
  const { myIds } = useTeamMembers(lines, email)
  const lineIds = myLines(lines).map(({ id }) => id)
  // The page opens the conversations with colleagues on it.
  const firstLine = lineIds[0] ?? lines[0]?.id
  const { data } = useLoad({
    key: [...UNREAD_KEY, lineIds, firstLine, myIds],
    load: () => readUnread(lineIds, firstLine, myIds),
    live: { signals: ['team-messages'] },
  })
  return data ?? NONE
}
