/*
 * Turns activity records into sentences and groups them under day headings. For each item
 * groupActivity asks activityText for the sentence, which is looked up by kind in a table built
 * from that item's target and device. Items without a sentence or a valid time, or by someone
 * other than the chosen person, are left out.
 */
import type { ActivityItem } from '#shared/account/account.ts'
import { roleLabel } from '#shared/team/roles.ts'
import { dayOffset, formatDate } from '#shared/time/day.ts'
import { plural, possessive } from '#shared/values/words.ts'

/**
 * Matches a name that already says whose device it is, such as 'Sam’s iPhone' or 'Chris’ phone',
 * so no second possessive is put before it.
 */
const HOLDS_POSSESSIVE = /['’]s\b|s['’] /

/**
 * Without a device record, someone acting on their own account gets 'a new phone'. The id must be
 * present as well as equal, or two missing ids would count as the same person.
 */
function deviceOf({ device, actor, target }: ActivityItem, them: string): string {
  if (!device) return actor.user_id && actor.user_id === target.user_id ? 'a new phone' : `a phone for ${them}`
  // The fallback uses || because a name of spaces is trimmed to '', which ?? would keep.
  const name = device.name?.trim() || device.kind || 'phone'
  return HOLDS_POSSESSIVE.test(name) ? name : `${possessive(them)} ${name}`
}

/**
 * The whole table is built for each item though one entry is used, so the values need fallbacks
 * whatever the kind.
 */
function predicatesOf(item: ActivityItem): Record<string, string> {
  const { target, removed_count: removed } = item
  const them = target.name ?? 'a team member'
  const email = target.email ?? 'someone'
  const device = deviceOf(item, them)
  return {
    'user.role_updated': `changed ${possessive(them)} role`,
    'user.removed': `removed ${them} from the practice`,
    'invite.sent': `invited ${email}${target.role ? ` as ${roleLabel(target.role).toLowerCase()}` : ''}`,
    'invite.resent': `sent ${possessive(email)} invite again`,
    'invite.revoked': `cancelled ${possessive(email)} invite`,
    'mfa.reset_by_admin': `reset ${possessive(them)} two-step sign-in`,
    'mfa.reset_with_recovery_code': 'used a recovery code to reset two-step sign-in',
    'practice.updated': 'changed the practice details',
    'practice.slug_updated': 'changed the form link',
    'practice.logo_updated': 'changed the logo',
    'baa.reaccepted': 'signed the updated Business Associate Agreement',
    'api_key.created': 'created an API key',
    'api_key.revoked': 'turned off an API key',
    'api_key.rotated': 'replaced an API key',
    'data.export_requested': 'exported practice data',
    device_link_approved: `approved ${device}`,
    device_link_denied: `refused ${device}`,
    device_link_self_declared: `linked ${device}`,
    device_link_revoked: `unlinked ${device}`,
    device_removed_by_admin: `removed ${device}`,
    device_revoked: `signed out ${device}`,
    device_link_recovered: `used a recovery code on ${device}${removed > 0 ? ` and removed ${plural(removed, 'other device')}` : ''}`,
  }
}

/** Null for a kind of change that this version can't describe. */
export function activityText(item: ActivityItem): string | null {
  const predicates = predicatesOf(item)
  // hasOwn keeps inherited keys out: a plain lookup of 'constructor' would find a function instead
  // of undefined.
  return Object.hasOwn(predicates, item.kind) ? `${item.actor.name ?? 'Someone'} ${predicates[item.kind]}` : null
}

function dayLabel(at: number, now: number): string {
  const offset = dayOffset(at, now)
  if (offset === 0) return 'Today'
  if (offset === -1) return 'Yesterday'
  // The year is named only when it differs from the current one, both taken in local time: seen in
  // 2026, a change of March 3, 2025 reads 'Mar 3, 2025'.
  return formatDate(at, new Date(at).getFullYear() === new Date(now).getFullYear() ? 'monthDay' : 'date')
}

interface ActivityDay {
  day: string
  rows: { item: ActivityItem; text: string; at: number }[]
}

export function groupActivity(items: readonly ActivityItem[], actorId: string | null, now: number): ActivityDay[] {
  const days: ActivityDay[] = []
  for (const item of items) {
    const text = activityText(item)
    // A missing created_at is parsed as '', which gives NaN and drops the item in the next check.
    const at = Date.parse(item.created_at ?? '')
    if (!text || Number.isNaN(at) || (actorId && item.actor.user_id !== actorId)) continue
    const day = dayLabel(at, now)
    // A day opens whenever the label differs from the last one, and nothing here sorts, so items
    // must arrive in time order: Today, Yesterday, Today would make three groups.
    if (days.at(-1)?.day !== day) days.push({ day, rows: [] })
    days.at(-1)?.rows.push({ item, text, at })
  }
  return days
}
