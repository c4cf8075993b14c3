/*
 * Turns the service's untyped answers into the records that the team code uses. The list readers
 * take their array from the body and pass its rows through one helper, which drops a row that
 * lacks what identifies it. Other missing fields become null, empty or false, so one incomplete
 * row doesn't spoil the list.
 */
import type { DeviceRemoval, MemberDevice, PersonalAddress, TeamInvite, TeamMember } from '#shared/team/team.ts'
import { listOf, oneOf, RECORD_ID, recordOf, textOf, textOrNull, textsIn } from '#shared/values/read.ts'

/**
 * 'OWNER' reads as 'owner' and a missing role as 'member'. Unknown words are kept, so the result
 * isn't limited to the known roles.
 */
const roleOf = (value: unknown): string => textOf(value).toLowerCase() || 'member'

/** An entry that its reader gives null for is left out. */
const sound = <Entry>(list: unknown, read: (row: Record<string, unknown>) => Entry | null): Entry[] =>
  listOf(list).flatMap((row) => read(recordOf(row)) ?? [])

export const membersFrom = (body: unknown, mySub: string | null): TeamMember[] =>
  sound(recordOf(body).users, ({ user_id, email, name, role, avatar_url }) => {
    // The id can't be null past the next check, so a null mySub marks nobody as oneself.
    const id = textOrNull(user_id)
    if (!id) return null
    return {
      user_id: id,
      email: textOrNull(email),
      name: textOrNull(name),
      role: roleOf(role),
      avatar_url: textOrNull(avatar_url),
      me: id === mySub,
    }
  })

/** Those that nobody has accepted or withdrawn. */
export const invitesFrom = (body: unknown): TeamInvite[] =>
  sound(recordOf(body).invites, (row) => {
    const id = textOrNull(row.invite_id)
    // A row with another status, or with none, is left out, which is how accepted and revoked
    // invites disappear.
    const status = oneOf(['sent', 'expired', 'failed_acceptance'], row.status)
    if (!id || !status) return null
    return {
      invite_id: id,
      status,
      email: textOrNull(row.invited_email) ?? textOf(row.email),
      role: roleOf(row.role),
      expires_at: textOrNull(row.expires_at),
      line_ids: textsIn(row.line_ids),
    }
  })

/**
 * Looks at the raw rows, because invitesFrom has already dropped the accepted ones.
 */
export const wasAccepted = (body: unknown, inviteId: string): boolean =>
  listOf(recordOf(body).invites)
    .map(recordOf)
    .some(({ invite_id, status }) => invite_id === inviteId && status === 'accepted')

export const addressesFrom = (body: unknown): PersonalAddress[] =>
  sound(recordOf(body).addresses, (row) => {
    const [id, localPart] = [textOf(row.sender_id), textOrNull(row.local_part)]
    // A malformed id or a missing local part drops the whole address, not just the field.
    if (!RECORD_ID.test(id) || !localPart) return null
    // no_reader keeps only whether the service gave an object. Null is excluded separately, as its
    // typeof is 'object' too.
    return {
      sender_id: id,
      local_part: localPart,
      domain: textOrNull(row.domain),
      successor_sub: textOrNull(row.successor_sub),
      handover_complete: row.handover_complete === true,
      no_reader: typeof row.no_reader === 'object' && row.no_reader !== null,
    }
  })

export const devicesFrom = (body: unknown): MemberDevice[] =>
  sound(recordOf(body).devices, (row) => {
    const id = textOrNull(row.device_id)
    if (!id) return null
    // Only a literal true counts as linked; a missing field reads as false.
    return {
      device_id: id,
      device_name: textOrNull(row.device_name),
      platform: textOf(row.platform),
      linked: row.linked === true,
      line_ids: textsIn(row.line_ids),
      scopes: textsIn(row.scopes),
      last_seen_at: textOrNull(row.last_seen_at),
    }
  })

/**
 * Anything but a literal true reads as false, so an empty or odd body means not removed, and
 * removeMemberDevice has to find out from the device list.
 */
export function deviceRemovalFrom(body: unknown): DeviceRemoval {
  const { removed, emailed, scope } = recordOf(body)
  return { removed: removed === true, emailed: emailed === true, scope: oneOf(['practice', 'device'], scope) }
}
