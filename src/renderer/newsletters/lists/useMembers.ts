/*
 * Loads the people on a list page by page and merges three things into one array: the first page,
 * the later pages and the changes made on screen. Later pages are tied to the first page they were
 * read after, and a new first page discards them along with the local changes. The first
 * successful read also marks the list as seen.
 */
import { useRef, useState } from 'react'

import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { markListSeen } from '#renderer/messages/useMailingLists.ts'
import type { MailingListMember, MembersPage, MemberStatus } from '#shared/email/mailingLists.ts'

export type StatusFilter = 'all' | MemberStatus

/** Later pages hold only as long as the first one stands. */
interface Further extends MembersPage {
  after: MembersPage
}

/** The people on a list, a page at a time. Its visit marks the list as seen, and who was new stays marked until it ends. */
export function useMembers(listId: string, filter: StatusFilter, search: string) {
  const [further, setFurther] = useState<Further | null>(null)
  const [newIds, setNewIds] = useState<ReadonlySet<string>>(new Set())
  // By member id: a member replaces the loaded row, and null hides it.
  const [changed, setChanged] = useState<ReadonlyMap<string, MailingListMember | null>>(new Map())
  const isSeen = useRef(false)

  async function read(cursor: string | null): Promise<MembersPage> {
    const status = filter === 'all' ? null : filter
    const page = await window.kivo.mailingLists.members(listId, { status, q: search || null, cursor })
    const fresh = page.members.filter(({ is_new }) => is_new).map(({ member_id }) => member_id)
    // Ids are added and never taken out, because a read after the list was marked as seen may no
    // longer report the same people as new.
    if (fresh.length > 0) setNewIds((all) => new Set([...all, ...fresh]))
    return page
  }

  const first = useLoad({
    key: ['newsletters', 'members', listId, filter, search],
    load: async () => {
      const page = await read(null)
      // Runs after the read has succeeded, so a failed reload keeps the local changes. Marking the
      // list as seen also has to wait, or this page could come back with nobody new.
      setChanged(new Map())
      if (!isSeen.current) void markListSeen(listId)
      isSeen.current = true
      return page
    },
    live: { pollMs: false },
    keepPrevious: true,
  })

  // Compares the objects themselves, so a first page that was replaced for whatever reason lets go
  // of the pages behind it.
  const later = further?.after === first.data ? further : null
  const cursor = (later ?? first.data)?.next_cursor ?? null
  const showMore = useAction(
    async () => {
      // Taken before the wait. If the first page changes meanwhile, the result carries the old one
      // and is ignored by the comparison above.
      const after = first.data
      if (!after || !cursor) return
      const page = await read(cursor)
      setFurther({ after, members: [...(later?.members ?? []), ...page.members], next_cursor: page.next_cursor })
    },
    { failure: 'Subscribers couldn’t be loaded.' },
  )

  const members = first.data && [...first.data.members, ...(later?.members ?? [])]
  return {
    first,
    members: members?.flatMap((member) => {
      // Null and undefined differ here: null means taken out, undefined means unchanged.
      const now = changed.get(member.member_id)
      return now === null ? [] : [now ?? member]
    }),
    isNew: ({ member_id }: MailingListMember) => newIds.has(member_id),
    hasMore: cursor !== null,
    showMore,
    /** Shows a change at once; null takes the person out. */
    change: (memberId: string, now: MailingListMember | null) =>
      setChanged((all) => new Map([...all, [memberId, now]])),
  }
}
