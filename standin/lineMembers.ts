/*
 * Keeps a practice's memberships, the member lists of its lines and its invites in step, all of
 * them in the records of one world. The routes change these records in place, so a later request
 * works on what an earlier one left. Whoever is signed in can read the people and the invites;
 * changing them takes an administrator. An invite becomes a membership through acceptInvite, which
 * has no route here and is handed the invite's own record.
 */
import { randomUUID } from 'node:crypto'

import { TEAM_ROLES } from '#shared/team/team.ts'
import { DAY_MS } from '#shared/time/day.ts'
import { oneOf, recordOf, textOf, textsIn } from '#shared/values/read.ts'

import { recordActivity } from './account/activity.ts'
import { profileOf } from './account/profile.ts'
import { endMembership } from './keys.ts'
import { isAdmin, lineRecords, memberRows, ofLine, ofLineAsAdmin } from './lines.ts'
import { handOverAddresses } from './practice/handover.ts'
import { ok, refuse, type Answer, type Handler, type Request, type Routes } from './router.ts'
import {
  type Caller,
  endSessions,
  fullName,
  membershipOf,
  type Person,
  signedIn,
  timestamp,
  type World,
} from './world.ts'

/**
 * The role is kept in upper case here but in lower case in a membership; acceptInvite converts it.
 * Ids in line_ids that no line has are skipped on acceptance.
 */
interface Invite {
  invite_id: string
  practiceId: string
  intended_email: string
  role: string
  line_ids: string[]
  status: 'OPEN' | 'REVOKED' | 'ACCEPTED'
  created_at: string
  expires_at: string
}

const WEEK_MS = 7 * DAY_MS

/**
 * One array holds the invites of every practice, so readers have to filter by practiceId. Callers
 * push onto the returned array and change its entries, which works only as long as the same array
 * comes back each time.
 */
export const invitesOf = (world: World) => world.feature<Invite[]>('invites', () => [])

/** What the link in the e-mail does. Someone new gets an account, with the password of the other demo people. */
export function acceptInvite(world: World, invite: Invite): Person {
  const { people, memberships } = world.records
  const { practiceId, intended_email: email, line_ids } = invite
  const mailbox = email.split('@')[0] ?? ''
  // Names are made from the part before the @: "ana.lee" gives Ana Lee, "ana" gives Ana Park, and
  // a third part is dropped.
  const [firstName = '', lastName = 'Park'] = mailbox
    .split('.')
    .map((part) => part.charAt(0).toUpperCase() + part.slice(1))
  // Someone who already has an account keeps it unchanged, with its sub, name and password.
  const known = people.find((one) => one.email === email)
  const person = known ?? { sub: `kivo:${mailbox}`, email, password: people[0]?.password ?? '', firstName, lastName }
  if (!known) people.push(person)
  // "ADMIN" becomes "admin"; a role that oneOf doesn't find among the team's roles ends up as
  // "member".
  const role = oneOf(TEAM_ROLES, invite.role.toLowerCase()) ?? 'member'
  // Whoever is already in the practice keeps their present role; the invite's role doesn't replace
  // it.
  if (!membershipOf(world, practiceId, person.sub)) memberships.push({ sub: person.sub, practiceId, role })
  // Sets nothing in line.roles, so memberRows lists the person as "member" of the line, even if
  // they are an admin of the practice.
  for (const line of lineRecords(world))
    if (line_ids.includes(line.id) && !line.members.includes(person.sub)) line.members.push(person.sub)
  invite.status = 'ACCEPTED'
  return person
}

/** Who works in the practice, who is on a line, and who was invited. */
export function lineMemberRoutes(world: World): Routes {
  const { records } = world
  // Like adminsOnly in lines.ts, but the refusal has the code ADMIN_REQUIRED and a message.
  const asAdmin = (handler: (request: Request, caller: Caller) => Answer): Handler =>
    signedIn(world, (request, caller) =>
      isAdmin(world, caller) ? handler(request, caller) : refuse(403, 'ADMIN_REQUIRED', {}, 'Only admins can do this.'),
    )

  return {
    'GET /practice/users': signedIn(world, (_request, { practiceId }) =>
      ok({
        users: records.memberships
          .filter((one) => one.practiceId === practiceId)
          .flatMap(({ sub, role }) => {
            // A membership whose person has no record is left out of the answer.
            const person = records.people.find((one) => one.sub === sub)
            const name = person && fullName(person)
            const avatar_url = profileOf(world, sub).avatarUrl
            return person ? [{ user_id: sub, email: person.email, name, role, avatar_url }] : []
          }),
      }),
    ),
    'POST /practice/members/:sub/reset-mfa': asAdmin(({ params }, { practiceId, person: admin }) => {
      // The membership is checked first, so an admin gets the same 404 for someone in another
      // practice as for an unknown id.
      const person = membershipOf(world, practiceId, params.sub) && records.people.find((one) => one.sub === params.sub)
      if (!person) return refuse(404, 'MEMBER_NOT_FOUND')
      // Takes the open sessions by person alone, so those in other practices end as well. The list
      // is fixed before anything ends, which keeps the count in the answer right.
      const theirs = records.sessions.filter((one) => one.sub === params.sub && !one.ended)
      person.secondFactor = false
      recordActivity(world, practiceId, { kind: 'mfa.reset_by_admin', actor: admin.sub, target: person.sub })
      endSessions(world, (one) => theirs.includes(one), 'SESSION_REVOKED')
      return ok({ sessions_revoked: theirs.length })
    }),
    'DELETE /practice/members/:sub': asAdmin(({ params, body }, { practiceId }) => {
      const membership = membershipOf(world, practiceId, params.sub)
      if (!membership) return refuse(404, 'MEMBER_NOT_FOUND')
      // Only a literal true counts; the text "true" or the number 1 is taken as no.
      const withoutHandover = recordOf(body).complete_without_handover === true
      // Has to come before the removals: a refusal returns here while the membership, the lines
      // and the sessions are still untouched.
      const refusal = handOverAddresses(world, practiceId, membership.sub, withoutHandover)
      if (refusal) return refusal
      // Others hold the same list.
      records.memberships.splice(records.memberships.indexOf(membership), 1)
      // Runs for every line in lineRecords that belongs to the practice, also for those the person
      // isn't listed on.
      for (const line of lineRecords(world).filter((one) => one.practiceId === practiceId))
        endMembership(world, membership.sub, { scope_type: 'line', scope_id: line.id })
      endMembership(world, membership.sub, { scope_type: 'practice', scope_id: practiceId })
      // Unlike the reset above, this spares the person's sessions in other practices.
      endSessions(world, (one) => one.sub === membership.sub && one.practiceId === practiceId, 'SESSION_REVOKED', {
        reason: 'member_offboarded',
        practice_id: practiceId,
      })
      return ok()
    }),

    'GET /lines/:id/members': ofLine(world, (line) => ok({ members: memberRows(line) })),
    'POST /lines/:id/members': ofLineAsAdmin(world, (line, { body }) => {
      const sub = textOf(recordOf(body).user_id)
      // Only someone who belongs to the line's practice can be put on the line.
      if (!membershipOf(world, line.practiceId, sub)) return refuse(404, 'MEMBER_NOT_FOUND')
      if (!line.members.includes(sub)) line.members.push(sub)
      // Adding someone who is already on the line just sets their role, and without a role in the
      // body it goes back to "member".
      line.roles = { ...line.roles, [sub]: textOf(recordOf(body).role) || 'member' }
      return ok()
    }),
    'DELETE /lines/:id/members/:sub': ofLineAsAdmin(world, (line, { params }) => {
      // May be a user id or an email, since members can hold either; it has to match the entry
      // exactly.
      const entry = params.sub ?? ''
      if (!line.members.includes(entry)) return refuse(404, 'NOT_A_MEMBER')
      const person = records.people.find(({ sub, email }) => sub === entry || email === entry)
      // With both "kivo:sam" and Sam's email listed, removing one leaves the other in this array,
      // and the membership isn't ended.
      const left = line.members.filter((one) => one !== entry)
      // Whoever is still listed under their other name stays on the line.
      if (person && (left.includes(person.sub) || left.includes(person.email))) line.members = left
      else endMembership(world, entry, { scope_type: 'line', scope_id: line.id })
      delete line.roles?.[entry]
      // Without an owner field, lineAnswer falls back to its shared owner.
      if (recordOf(line.fields?.owner).person_user_id === params.sub) delete line.fields?.owner
      return ok()
    }),

    'POST /practice/invites': asAdmin(({ body }, { practiceId }) => {
      const { email, role, line_ids } = recordOf(body)
      // Only an open invite in the same practice blocks a new one; after REVOKED or ACCEPTED the
      // same email can be invited again.
      const isOpen = (one: Invite) => one.practiceId === practiceId && one.status === 'OPEN'
      if (invitesOf(world).some((one) => isOpen(one) && one.intended_email === textOf(email)))
        return refuse(409, 'INVITE_EXISTS', {}, 'An invite for that email is already pending.')
      const invite: Invite = {
        invite_id: randomUUID(),
        practiceId,
        intended_email: textOf(email),
        role: textOf(role).toUpperCase(),
        line_ids: textsIn(line_ids),
        status: 'OPEN',
        created_at: timestamp(world),
        expires_at: new Date(world.now() + WEEK_MS).toISOString(),
      }
      invitesOf(world).push(invite)
      return ok({ invite })
    }),
    'GET /invites': signedIn(world, ({ query }, { practiceId }) => {
      // Compared exactly, so "OPEN" matches and "open" finds nothing; without a status, all of the
      // practice's invites are listed.
      const status = query.get('status')
      return ok({
        invites: invitesOf(world).filter((one) => one.practiceId === practiceId && (!status || one.status === status)),
      })
    }),
    'POST /invites/:invite/revoke': asAdmin(({ params }, { practiceId }) => {
      const invite = invitesOf(world).find((one) => one.invite_id === params.invite && one.practiceId === practiceId)
      if (!invite) return refuse(404, 'INVITE_NOT_FOUND')
      invite.status = 'REVOKED'
      return ok()
    }),
  }
}
