import { markNeedYouStale } from '#renderer/data/kept/markNeedYouStale.ts'
import { queryClient, reloadQueries } from '#renderer/data/reading/queryClient.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { withTimeout } from '#renderer/data/reading/withTimeout.ts'
import type { KnownLine } from '#shared/lines/lines.ts'
import type { SecureChatSession } from '#shared/messages/secureChat.ts'

import { isSecureChatEvent } from './secureChatWords.ts'

interface SecureChats {
  lineIds: string[]
  sessions: SecureChatSession[]
  /** At least one line couldn't be read. */
  incomplete: boolean
}

const KEY = ['messages', 'secureChats'] as const
const NONE: SecureChatSession[] = []

export const reloadSecureChats = () => reloadQueries(KEY)

/** A message failed, or one that had failed went out: the list of chats and Today say so. */
export function tellOfUnsent(): void {
  void reloadSecureChats()
  markNeedYouStale()
}

/** A line that can't be read keeps its last list, or an open chat would close under the person who is typing in it. */
async function listSecureChats(lineIds: string[]): Promise<SecureChats> {
  const answers = await Promise.all(
    lineIds.map((id) => withTimeout(window.kivo.secureChat.listSessions(id)).catch(() => null)),
  )
  const last = queryClient.getQueryData<SecureChats>([...KEY, lineIds])?.sessions ?? []
  return {
    lineIds,
    sessions: lineIds.flatMap((id, index) => answers[index] ?? last.filter(({ line_id }) => line_id === id)),
    incomplete: answers.includes(null),
  }
}

export function useSecureChats(lines: readonly Pick<KnownLine, 'id'>[]) {
  const lineIds = lines.map(({ id }) => id)
  const { data, reload } = useLoad({
    key: [...KEY, lineIds],
    load: () => listSecureChats(lineIds),
    live: { signals: isSecureChatEvent },
    keepPrevious: true,
  })
  const { sessions = NONE, incomplete = false } = data ?? {}
  // The list for the previous lines stays on screen, but says nothing about a line that was added.
  const loading = !data || lineIds.some((id) => !data.lineIds.includes(id))
  return { sessions, loading, failed: incomplete && sessions.length === 0, stale: incomplete, reload }
}
