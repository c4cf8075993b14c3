/*
 * Answers an admin's requests about the team: its open and past invites, a colleague's role, and
 * who takes over a colleague's personal email addresses. Requests about a colleague pass through
 * `aboutMember`, which first makes sure that the person belongs to the caller's practice.
 * Successors are written to the shared handover records, from which the handover code reads them
 * when someone leaves.
 */
import { TEAM_ROLES } from '#shared/team/team.ts'
import { oneOf, listOf, recordOf, textOf } from '#shared/values/read.ts'
import { emailOf } from '#standin/email/emailRecords.ts'
import { invitesOf } from '#standin/lineMembers.ts'
import { adminsOnly } from '#standin/lines.ts'
import { ok, refuse, type Answer, type Request, type Routes } from '#standin/router.ts'
import { type Caller, type World, membershipOf } from '#standin/world.ts'

import { addressesOf, handoverOf, handoverRecords } from './handover.ts'

/** The team's roles, its open invites, and who takes over the addresses of whoever leaves. */
export function teamRoutes(world: World): Routes {
  const { records } = world

  /** For requests about a colleague. */
  const aboutMember = (answer: (sub: string, request: Request, caller: Caller) => Answer) =>
    adminsOnly(world, (request, caller) => {
      const sub = request.params.id ?? ''
      // The membership has to be in the caller's own practice, so the id of someone who works
      // elsewhere gets the same 404 as an unknown one.
      const works = records.memberships.some((one) => one.practiceId === caller.practiceId && one.sub === sub)
      return works ? answer(sub, request, caller) : refuse(404, 'MEMBER_NOT_FOUND')
    })

  const addressAnswer = (sub: string, { practiceId }: Caller) =>
    emailOf(world, practiceId).offered
      ? ok({ addresses: addressesOf(world, practiceId, sub).map((sender) => handoverOf(world, practiceId, sender)) })
      : refuse(404, 'EMAIL_OFF')

  // An invite that is still open is shown as sent until its expiry time and as expired from then
  // on. That is worked out on each request, and the stored status stays as it is.
  return {
    'GET /practice/invites': adminsOnly(world, (_request, { practiceId }) =>
      ok({
        invites: invitesOf(world)
          .filter((one) => one.practiceId === practiceId)
          .map(({ invite_id, intended_email, role, line_ids, status, expires_at }) => ({
            invite_id,
            status:
              status !== 'OPEN' ? status.toLowerCase() : Date.parse(expires_at) > world.now() ? 'sent' : 'expired',
            invited_email: intended_email,
            role,
            expires_at,
            line_ids,
          })),
      }),
    ),
    'PATCH /practice/users/:id/role': aboutMember((sub, { body }, { practiceId }) => {
      const role = oneOf(TEAM_ROLES, recordOf(body).role)
      const membership = membershipOf(world, practiceId, sub)
      if (!role || !membership) return refuse(422, 'INVALID_ROLE')
      // This looks at the role the member has now, so an owner can't be moved to another role
      // here.
      if (membership.role === 'owner') return refuse(403, 'OWNER_ROLE_FIXED', {}, 'The owner’s role can’t be changed.')
      membership.role = role
      return ok({ role })
    }),
    'POST /practice/members/:id/send-password-reset': aboutMember(() => ok()),
    'GET /practice/members/:id/personal-addresses': aboutMember((sub, _request, caller) => addressAnswer(sub, caller)),
    'POST /practice/members/:id/successors': aboutMember((sub, { body }, caller) => {
      const { successors } = handoverRecords(world)
      for (const { sender_id, successor_sub } of listOf(recordOf(body).assignments).map(recordOf)) {
        // Searching among this member's personal addresses keeps a request from naming a successor
        // for a shared address or for a colleague's.
        const sender = addressesOf(world, caller.practiceId, sub).find(({ id }) => id === sender_id)
        if (!sender) return refuse(404, 'ADDRESS_NOT_FOUND')
        successors[sender.id] = textOf(successor_sub)
      }
      // The answer is built anew from the records, so it shows the successors just named and
      // whether each already holds the keys.
      return addressAnswer(sub, caller)
    }),
  }
}
