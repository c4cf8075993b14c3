/*
 * Files requests to delete an account or close a practice, and reports them back. Filing changes
 * no membership or practice. An owner can't file a deletion, while closing is open to owners alone
 * and needs the practice's name typed out.
 */
import type { CloseRequest } from '#shared/account/account.ts'
import { recordOf, textOf } from '#shared/values/read.ts'
import { ok, refuse, type Routes } from '#standin/router.ts'
import { signedIn, timestamp, withToken, type World } from '#standin/world.ts'

/**
 * Deletions are keyed by the person's `sub`, closures by practice id, so each has one request at
 * most.
 */
interface Closing {
  deletions: Record<string, { requested_at: string }>
  closures: Record<string, Partial<CloseRequest>>
}

export const closingOf = (world: World) => world.feature<Closing>('closing', () => ({ deletions: {}, closures: {} }))

/**
 * Makes typed names comparable: "  O’Neil   Clinic " and "o'neil clinic" both become "o'neil
 * clinic". Punctuation and accents still count.
 */
const plain = (name: string) => name.normalize('NFKC').replaceAll('’', "'").replace(/\s+/g, ' ').trim().toLowerCase()

/** Requests to delete an account and to close a practice. They are only filed. */
export function closingRoutes(world: World): Routes {
  const { records } = world
  const ownedBy = (sub: string) =>
    records.practices.filter(({ id }) =>
      records.memberships.some((one) => one.sub === sub && one.practiceId === id && one.role === 'owner'),
    )

  return {
    'GET /account/delete-request': withToken(world, (_request, { person: { sub } }) =>
      ok({
        request: closingOf(world).deletions[sub] ?? null,
        owner_of: ownedBy(sub).map(({ displayName }) => ({ name: displayName })),
      }),
    ),
    'POST /account/delete-request': withToken(world, ({ body }, { person: { sub } }) => {
      if (recordOf(body).confirm !== 'DELETE') return refuse(400, 'CONFIRM_REQUIRED', {}, 'Type DELETE to confirm.')
      // Looks at owner memberships, not at filed closures.
      if (ownedBy(sub).length > 0) return refuse(409, 'OWNER_MUST_CLOSE_PRACTICE', {}, 'Close your practice first.')
      // `??=` keeps the first request, so asking again returns the original time.
      return ok({ request: (closingOf(world).deletions[sub] ??= { requested_at: timestamp(world) }) })
    }),
    'GET /practice/close-request': signedIn(world, (_request, { practiceId }) =>
      ok({ request: closingOf(world).closures[practiceId] ?? null }),
    ),
    'POST /practice/close-request': signedIn(world, ({ body }, { person, practiceId }) => {
      // Owning some other practice isn't enough; it must be the one of this session.
      const practice = ownedBy(person.sub).find(({ id }) => id === practiceId)
      if (!practice) return refuse(403, 'OWNER_REQUIRED', {}, 'Only the owner can close the practice.')
      if (plain(textOf(recordOf(body).confirm_name)) !== plain(practice.displayName))
        return refuse(400, 'NAME_MISMATCH', {}, 'That isn’t the name of the practice.')
      const request = { requested_at: timestamp(world), status: 'requested' }
      // A repeated request gets the stored one back, and the object just built is dropped.
      return ok({ request: (closingOf(world).closures[practiceId] ??= request) })
    }),
  }
}
