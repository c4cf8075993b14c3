/*
 * Reads the conversations and people along with the person's own id, both for the live hook and
 * for useChosenThread, which reads afresh when a link names a conversation it doesn't know.
 */
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import type { TeamChatOverview } from '#shared/team/teamChat.ts'

export type TeamOverview = TeamChatOverview & { me: string | null }

/** Null while this computer waits for the practice key. */
export async function readOverview(): Promise<TeamOverview | null> {
  const { teamChat } = window.kivo
  const { ready, me } = await teamChat.state()
  return ready ? { me, ...(await teamChat.overview()) } : null
}

export const useTeamOverview = () =>
  useLoad({ key: ['teamChat', 'overview'], load: readOverview, live: { signals: ['team-messages'] } })
