/*
 * Answers the account, membership, settings and device requests from the records that `world`
 * holds in memory. Handlers change those records directly, so the next request sees the result. A
 * computer is registered once per device id and is never deleted when revoked: its `removed` flag
 * hides it from the list and stops it from registering again. `revokeComputer` sets that flag from
 * outside the routes and ends the computer's sessions as well.
 */
import { randomUUID } from 'node:crypto'

import { recordOf, textOf } from '#shared/values/read.ts'
import { callerIdOf } from '#standin/callerId.ts'
import { emailOf } from '#standin/email/emailRecords.ts'
import { holdsLinks } from '#standin/keyRecords.ts'
import { snapshotOfPractice } from '#standin/practice/practiceDetails.ts'
import { ok, refuse, type Routes } from '#standin/router.ts'
import { endSessions, fullName, signedIn, timestamp, withToken, type World } from '#standin/world.ts'

import { profileOf, signOutDevice } from './profile.ts'

/** People, their practices and their computers. */
export function accountRoutes(world: World): Routes {
  // Only the outer object is held here. Its lists must be read through it at each request, because
  // registering a computer puts a new array in `records.devices`.
  const { records } = world
  const practiceName = (practiceId: string | null) =>
    records.practices.find((one) => one.id === practiceId)?.displayName ?? ''

  return {
    'GET /health': () => ok({ status: 'ok' }),
    'GET /me': withToken(world, (_request, { person }) => ok({ data: { account: { primary_email: person.email } } })),
    'POST /me/change-email': withToken(world, ({ body }, { person }) => {
      const email = textOf(recordOf(body).new_email)
      // The person's own record is left out, so sending the present address again succeeds instead
      // of counting as a conflict.
      if (records.people.some((one) => one.email === email && one.sub !== person.sub))
        return refuse(409, 'EMAIL_IN_USE')
      person.email = email
      return ok()
    }),
    'GET /memberships': withToken(world, (_request, { person }) =>
      ok({
        memberships: records.memberships
          .filter((one) => one.sub === person.sub)
          .map((one) => ({
            role: one.role,
            practice: { id: one.practiceId, name: practiceName(one.practiceId) },
          })),
      }),
    ),
    'GET /settings/snapshot': withToken(world, (_request, { person, session: { practiceId } }) => {
      // The session's practice can be null, which is why the lookups below fall back to an empty
      // id.
      const members = records.memberships.filter((one) => one.practiceId === practiceId)
      // The first person with an owner membership in this practice counts as its signer. Without
      // one, `owner` is undefined and so is `signer_name`.
      const owner = records.people.find(({ sub }) => members.some((one) => one.sub === sub && one.role === 'owner'))
      const baaStatus = records.practices.find((one) => one.id === practiceId)?.baaStatus
      // Built in any case but sent only while the status is `active`; otherwise the spread below
      // gets false, which adds no fields.
      const signature = { signer_name: owner && fullName(owner), accepted_at: '2026-03-04T17:30:00Z', baa_version: '1' }
      return ok({
        user: {
          first_name: person.firstName,
          last_name: person.lastName,
          email: person.email,
          avatar_url: profileOf(world, person.sub).avatarUrl,
        },
        practice: {
          practice_id: practiceId,
          name: practiceName(practiceId),
          ...callerIdOf(world, practiceId ?? ''),
          ...snapshotOfPractice(world, practiceId ?? ''),
          role: members.find((one) => one.sub === person.sub)?.role,
        },
        security: { mfa_enabled: person.secondFactor === true, mfa_method: person.secondFactor ? 'totp' : null },
        compliance: { baa_status: baaStatus, ...(baaStatus === 'active' && signature) },
        flags: { email_enabled: emailOf(world, practiceId ?? '').offered },
      })
    }),
    'GET /devices': withToken(world, (_request, { person }) =>
      ok({
        devices: records.devices
          .filter((one) => one.sub === person.sub && !one.removed)
          .map((one) => ({
            device_id: one.deviceId,
            device_name: one.name,
            platform: one.platform,
            os: one.os,
            last_seen_at: one.lastSeenAt,
            status: 'active',
            usable: true,
            holds_links: holdsLinks(world, one.deviceId),
          })),
      }),
    ),
    'POST /devices/register': signedIn(world, ({ body }, { person, practiceId }) => {
      const given = recordOf(body)
      const deviceId = textOf(given.device_id)
      // Looked up by device id alone, whoever registered it. A second registration therefore
      // replaces the record, with the caller as its person and the caller's practice.
      const known = records.devices.find((one) => one.deviceId === deviceId)
      // Must come before the new record is built, since that one starts with `removed: false` and
      // would bring a revoked computer back.
      if (known?.removed) return refuse(409, 'DEVICE_REMOVED')
      const device = {
        deviceId,
        sub: person.sub,
        practiceId,
        appId: textOf(given.app_id),
        platform: textOf(given.platform),
        name: textOf(given.device_name) || null,
        os: textOf(given.os) || null,
        publicKey: textOf(given.public_key_b64),
        keyId: known?.keyId ?? randomUUID(),
        lastSeenAt: timestamp(world),
        removed: false,
      }
      // Drops the old record, if there was one, and appends the new one, so an id occurs once. The
      // key id is carried over: a computer that registers twice gets the same `key_id` both times,
      // while its name, public key and time are renewed.
      records.devices = [...records.devices.filter((one) => one !== known), device]
      return ok({ key_id: device.keyId })
    }),
    'POST /devices/:id/revoke': signedIn(world, ({ params }, { person, deviceId }) => {
      // Someone else's computer gets the same 404 as an unknown id. One that was removed before is
      // still found, as the flag isn't checked.
      const device = records.devices.find((one) => one.deviceId === params.id && one.sub === person.sub)
      if (!device) return refuse(404, 'DEVICE_NOT_FOUND')
      signOutDevice(world, device, deviceId)
      return ok()
    }),
  }
}

/** Revokes a computer: its next request is told to erase its data. */
export function revokeComputer(world: World, deviceId: string, reason = 'device_revoked'): void {
  // Takes any person's computer, unlike the route above, and does nothing for an unknown id.
  const device = world.records.devices.find((one) => one.deviceId === deviceId)
  if (!device) return
  device.removed = true
  // The person's other computers go on.
  endSessions(world, (one) => one.deviceId === deviceId, 'SESSION_REVOKED', { reason, practice_id: device.practiceId })
}
