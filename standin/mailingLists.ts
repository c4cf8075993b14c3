/*
 * Keeps the mailing lists of each practice and tells each administrator how many people joined
 * since they last opened a list. Sign-ups are only ever appended, so two lengths are enough to
 * work that out.
 */
import { adminsOnly } from './lines.ts'
import { ok, refuse, type Routes } from './router.ts'
import type { World } from './world.ts'

export interface ListMember {
  first_name: string
  phone: string | null
  textingConsent: boolean
}

interface MailingList {
  list_id: string
  practiceId: string
  name: string
  /** In the order in which they joined. */
  members: ListMember[]
  /** By person, how many members the list had when they last opened it. */
  seen: Record<string, number>
}

export const mailingLists = (world: World) => world.feature<MailingList[]>('mailingLists', () => [])

/** Plays someone who signs up through a form. */
export function subscribe(world: World, { list_id, practiceId, members }: MailingList, member: ListMember): void {
  // Added before the signal, so that whoever reloads on hearing it finds the new member counted.
  members.push(member)
  world.signal({ type: 'envelope:new', content_type: 'mailing_list_signup', list_id, notify: 'off' }, { practiceId })
}

export function mailingListRoutes(world: World): Routes {
  // Both routes go through this filter, so another practice's list gives the same 404 as an
  // unknown id.
  const ofPractice = (practiceId: string) => mailingLists(world).filter((list) => list.practiceId === practiceId)

  return {
    'GET /mailing-lists': adminsOnly(world, (_request, { practiceId, person }) =>
      ok({
        lists: ofPractice(practiceId).map(({ list_id, name, members, seen }) => ({
          list_id,
          name,
          counts: { subscribed: members.length },
          new_count: members.length - (seen[person.sub] ?? 0),
        })),
      }),
    ),
    'POST /mailing-lists/:id/seen': adminsOnly(world, ({ params }, { practiceId, person }) => {
      const list = ofPractice(practiceId).find(({ list_id }) => list_id === params.id)
      if (!list) return refuse(404, 'LIST_NOT_FOUND')
      // Keeps a count, not a time: with 3 noted and 5 members, new_count is 2, and opening the
      // list brings it to 0. Someone who never opened it sees all 5 as new.
      list.seen[person.sub] = list.members.length
      return ok()
    }),
  }
}
