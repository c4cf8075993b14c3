import { dmThread, type TeamChatPerson, type TeamChatThreadSummary } from '#shared/team/teamChat.ts'

/** "general" stands first, whatever the others are called. */
export const channelRows = (threads: readonly TeamChatThreadSummary[], kind: 'channel' | 'line') =>
  threads
    .filter((thread) => thread.kind === kind)
    .toSorted(
      (one, other) =>
        Number(other.name === 'general') - Number(one.name === 'general') || one.name.localeCompare(other.name),
    )

/** Newest first; people without messages follow by name. */
export const peopleRows = (threads: readonly TeamChatThreadSummary[]) =>
  threads
    .filter(({ kind }) => kind === 'dm')
    .toSorted(
      (one, other) =>
        (other.last_at ?? 0) - (one.last_at ?? 0) || one.name.localeCompare(other.name, 'en', { sensitivity: 'base' }),
    )

export const firstThread = (threads: readonly TeamChatThreadSummary[]): string | null =>
  (threads.find(({ kind, name }) => kind === 'channel' && name.toLowerCase() === 'general') ?? threads[0])?.thread ??
  null

/** The conversation that a link or a click names, also while nobody has written in it. */
export function findThread(
  threads: readonly TeamChatThreadSummary[],
  people: readonly TeamChatPerson[],
  me: string | null,
  thread: string | null,
): TeamChatThreadSummary | null {
  const listed = threads.find((one) => one.thread === thread)
  const person = listed ? undefined : people.find(({ id }) => me && dmThread(me, id) === thread)
  if (!person || !thread) return listed ?? null
  return { thread, kind: 'dm', name: person.name, unread: 0, mentions: 0, last_at: null }
}
