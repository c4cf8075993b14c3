/*
 * Shows two-step enrolment and the activity log to a practice's admins, and a fixed retention
 * figure to anyone signed in. The admin check wraps the signed-in check: it looks the caller up in
 * the memberships of the session's practice, then hands the practice and caller ids to the
 * handler.
 */
import { ok, refuse, type Answer, type Request, type Routes } from '#standin/router.ts'
import { signedIn, type World } from '#standin/world.ts'

import { activityOf } from './activity.ts'
import { profileOf } from './profile.ts'

const PAGE_SIZE = 20

/** Two-step sign-in, the activity log and the retention policy. */
export function securityRoutes(world: World): Routes {
  const { records } = world
  const membersOf = (practiceId: string) => records.memberships.filter((one) => one.practiceId === practiceId)
  // Any role other than 'member' passes, and a caller with no membership in the practice is
  // refused.
  const asAdmin = (answer: (request: Request, practiceId: string, sub: string) => Answer) =>
    signedIn(world, (request, { practiceId, person: { sub } }) =>
      membersOf(practiceId).some((one) => one.sub === sub && one.role !== 'member')
        ? answer(request, practiceId, sub)
        : refuse(403, 'ADMIN_REQUIRED', {}, 'Only admins can do this.'),
    )

  return {
    'GET /practice/security/two-step': asAdmin((_request, practiceId, callerSub) =>
      ok({
        members: records.people
          .filter(({ sub }) => membersOf(practiceId).some((one) => one.sub === sub))
          .map(({ sub, firstName, lastName, secondFactor = false }) => ({
            user_id: sub,
            first_name: firstName,
            last_name: lastName,
            avatar_url: profileOf(world, sub).avatarUrl,
            you: sub === callerSub,
            two_step: { enrolled: secondFactor, method: secondFactor ? 'totp' : null },
          })),
      }),
    ),
    'GET /practice/activity': asAdmin(({ query }, practiceId) => {
      const before = query.get('before')
      // `before` is exclusive, so a client passes the last `next_before` to get strictly older
      // items. Times are compared as text, which needs them all in one sortable format.
      const older = activityOf(world, practiceId)
        .filter((item) => !before || item.created_at < before)
        .toSorted((one, other) => other.created_at.localeCompare(one.created_at))
      const items = older.slice(0, PAGE_SIZE)
      // With 45 items at distinct times, the pages hold 20, 20 and 5, and the third returns null.
      // Exactly 20 remaining items also end the paging.
      return ok({ items, next_before: older.length > PAGE_SIZE ? items.at(-1)?.created_at : null })
    }),
    'GET /data/retention-policy': signedIn(world, () => ok({ server_retention_days: 90 })),
  }
}
