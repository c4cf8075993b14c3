import type { Database } from 'better-sqlite3'

import { isSettled, keepSettled } from '#main/lines/feed/settledStore.ts'
import { SAVE_CHANNEL } from '#main/teamChat/teamChatStore.ts'
import type { DmContact, LineChannel, TeamMessageQuery } from '#shared/team/teamMessages.ts'

export interface TeamMessageRow {
  id: string
  line_id: string
  sender_id: string
  sender_name: string | null
  body_enc: Buffer
  created_at: number
  recipient_id: string | null
  channel_id: string | null
}

export interface ChannelRow extends LineChannel {
  created_by: string | null
}

/** Messages name their writers by e-mail address. What stays here after a sign-out names people by their ids only. */
export interface TeamReader {
  email: string
  sub: string
}

/** What came on the practice's own feed has its id in place of a line's. */
const ofPractice = (practice: string) =>
  `${practice} IN (line_id, (SELECT practice_id FROM lines WHERE lines.id = team_messages.line_id))`
const OF_PRACTICE = ofPractice('?')

export type TeamMessagesStore = ReturnType<typeof createTeamMessagesStore>

export function createTeamMessagesStore(getDb: () => Database) {
  /** The newest that match, oldest first. Two colleagues may write to each other on different lines. */
  function list(
    lineId: string,
    { email: me, sub }: TeamReader,
    query: TeamMessageQuery,
  ): (TeamMessageRow & { seen: 0 | 1 })[] {
    const { limit = 100, offset = 0, dmWith, channelId } = query
    const [condition, values]: [string, string[]] = dmWith
      ? [
          `${ofPractice('(SELECT practice_id FROM lines WHERE id = ?)')}
           AND ((sender_id = ? AND recipient_id = ?) OR (sender_id = ? AND recipient_id = ?))`,
          [lineId, me, dmWith, dmWith, me],
        ]
      : channelId
        ? ['channel_id = ? AND recipient_id IS NULL', [channelId]]
        : ['line_id = ? AND recipient_id IS NULL AND channel_id IS NULL', [lineId]]
    return getDb()
      .prepare<unknown[], TeamMessageRow & { seen: 0 | 1 }>(
        // Earlier versions kept the mark for everybody on this computer, under the message's id alone.
        `SELECT *, ${isSettled('readBy', `? || ':' || team_messages.id`)} OR ${isSettled('item', 'team_messages.id')} AS seen
         FROM team_messages WHERE ${condition}
         ORDER BY created_at DESC, rowid DESC LIMIT ? OFFSET ?`,
      )
      .all(sub, ...values, limit, offset)
      .toReversed()
  }

  const dmContacts = (practiceId: string, me: string): DmContact[] =>
    getDb()
      .prepare<string[], DmContact>(
        `SELECT other user_id, last_message_at, COALESCE(
           (SELECT sender_name FROM team_messages WHERE sender_id = other AND sender_name <> '' AND ${OF_PRACTICE} LIMIT 1),
           other) name
         FROM (
           SELECT IIF(sender_id = ?, recipient_id, sender_id) other, MAX(created_at) last_message_at
           FROM team_messages WHERE recipient_id IS NOT NULL AND ? IN (sender_id, recipient_id) AND ${OF_PRACTICE}
           GROUP BY other
         ) ORDER BY last_message_at DESC`,
      )
      .all(practiceId, me, me, practiceId)

  const saveChannel = (practiceId: string, channel: ChannelRow) =>
    void getDb()
      .prepare(SAVE_CHANNEL)
      .run({ ...channel, practiceId })

  /** A channel that the service made anew: what refers to the old id follows, and the new row stays. */
  function renameChannel(from: string, to: string): void {
    const db = getDb()
    db.transaction(() => {
      db.prepare('UPDATE team_messages SET channel_id = ? WHERE channel_id = ?').run(to, from)
      db.prepare('UPDATE OR IGNORE channel_members SET channel_id = ? WHERE channel_id = ?').run(to, from)
      db.prepare('DELETE FROM channel_members WHERE channel_id = ?').run(from)
      db.prepare('DELETE FROM team_channels WHERE id = ?').run(from)
    })()
  }

  return {
    has: (id: string) => getDb().prepare('SELECT 1 FROM team_messages WHERE id = ?').get(id) !== undefined,
    save: (row: TeamMessageRow) =>
      void getDb()
        .prepare<[TeamMessageRow]>(
          `INSERT OR IGNORE INTO team_messages
           (id, line_id, sender_id, sender_name, body_enc, created_at, recipient_id, channel_id)
           VALUES (@id, @line_id, @sender_id, @sender_name, @body_enc, @created_at, @recipient_id, @channel_id)`,
        )
        .run(row),
    /** Outlives a sign-out, so that the message isn't new again afterwards. */
    markSeen: (id: string, sub: string, at: number) => void keepSettled(getDb(), `${sub}:${id}`, at, 'readBy'),
    remove: (id: string) => void getDb().prepare('DELETE FROM team_messages WHERE id = ?').run(id),
    /** What a feed no longer lists was deleted. What is very new may only have missed the list. */
    removeUnlisted: (lineId: string, from: number, until: number, ids: string[]) =>
      void getDb()
        .prepare(
          `DELETE FROM team_messages WHERE line_id = ? AND created_at BETWEEN ? AND ?
           AND id NOT IN (SELECT value FROM json_each(?))`,
        )
        .run(lineId, from, until, JSON.stringify(ids)),
    get: (id: string) =>
      getDb().prepare<[string], TeamMessageRow>('SELECT * FROM team_messages WHERE id = ?').get(id) ?? null,
    ofChannel: (channelId: string) =>
      getDb().prepare<[string], TeamMessageRow>('SELECT * FROM team_messages WHERE channel_id = ?').all(channelId),
    unread: (lineId: string, since: number) =>
      getDb()
        .prepare<[string, number], number>('SELECT COUNT(*) FROM team_messages WHERE line_id = ? AND created_at > ?')
        .pluck()
        .get(lineId, since) ?? 0,
    list,
    dmContacts,
    channels: (practiceId: string) =>
      getDb()
        .prepare<[string], ChannelRow>('SELECT * FROM team_channels WHERE practice_id = ? ORDER BY created_at')
        .all(practiceId),
    saveChannel,
    renameChannel,
  }
}
