import { useSeen } from '#renderer/data/kept/useSeen.ts'
import { queryClient, setQuery } from '#renderer/data/reading/queryClient.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import type { TeamChatMessage } from '#shared/team/teamChat.ts'
import { useCovered } from '#ui/theme/covered.ts'

const messagesKey = (thread: string) => ['teamChat', 'messages', thread] as const

/** Adds a sent message to its own conversation, which may no longer be the one on screen. */
export const addMessage = (message: TeamChatMessage): void =>
  setQuery<TeamChatMessage[]>(messagesKey(message.thread), (messages) =>
    messages.some(({ id }) => id === message.id) ? messages : [...messages, message],
  )

export const dropMessage = ({ id, thread }: TeamChatMessage): void =>
  setQuery<TeamChatMessage[]>(messagesKey(thread), (messages) => messages.filter((message) => message.id !== id))

const readMessages = (thread: string) => window.kivo.teamChat.messages(thread)

/** For a row that has just got the focus: its messages are there by the time the click ends. */
export function prefetchTeamThread(thread: string): void {
  void queryClient.prefetchQuery({ queryKey: messagesKey(thread), queryFn: () => readMessages(thread), retry: false })
}

/** The conversation's messages, and its members, who need the service and so may be missing. */
export function useTeamThread(thread: string) {
  const live = { signals: ['team-messages'] } as const
  const messages = useLoad({ key: messagesKey(thread), load: () => readMessages(thread), live })
  const members = useLoad({
    key: ['teamChat', 'people', thread],
    load: () => window.kivo.teamChat.people(thread),
    live,
  })

  // A window in the tray, behind another or behind the lock screen shows nobody anything.
  const shown = useCovered() ? undefined : messages.data
  const newest = shown?.at(-1)?.created_at ?? null
  useSeen(thread, shown && newest, async () => newest && window.kivo.teamChat.markRead(thread, newest))

  return { messages, memberIds: members.data ?? [] }
}
