/*
 * Puts devices into words for the list, for the question before a removal and for the message
 * after it. The functions keep no state and take the current time as an argument, so the same
 * input gives the same text.
 */
import { DESKTOP_PLATFORM } from '#shared/account/devices.ts'
import type { DeviceRemoval, MemberDevice } from '#shared/team/team.ts'
import { DAY_MS, HOUR_MS, MINUTE_MS } from '#shared/time/day.ts'
import { andList, dots, plural } from '#shared/values/words.ts'

/**
 * The keys are in lower case because the platform is lowered before the lookup; one with a capital
 * would never be found.
 */
const PLATFORMS = new Map([
  ['ios', 'iPhone'],
  ['android', 'Android phone'],
  [DESKTOP_PLATFORM, 'Computer'],
  ['darwin', 'Mac'],
  ['mac', 'Mac'],
  ['win32', 'Windows PC'],
  ['windows', 'Windows PC'],
])

/**
 * The device's own name comes first, then the platform's, then a plain word for platforms that
 * aren't in the map.
 */
export const deviceTitle = ({ device_name: name, platform }: MemberDevice): string =>
  name || PLATFORMS.get(platform.toLowerCase()) || 'Device'

/** "active 5 min ago"; empty for a device that was never seen. */
function lastSeen(iso: string | null, now: number): string {
  const elapsed = now - Date.parse(iso ?? '')
  // Without this check NaN would fail each comparison below and end as "active NaN d ago".
  if (Number.isNaN(elapsed)) return ''
  // The spans go from short to long and are rounded down, so 90 minutes give "active 1 h ago". A
  // time slightly ahead of now gives a negative span and counts as active now.
  if (elapsed < 2 * MINUTE_MS) return 'active now'
  if (elapsed < HOUR_MS) return `active ${Math.floor(elapsed / MINUTE_MS)} min ago`
  if (elapsed < DAY_MS) return `active ${Math.floor(elapsed / HOUR_MS)} h ago`
  return `active ${Math.floor(elapsed / DAY_MS)} d ago`
}

/** "Linked to 2 lines, contacts and forms · active 5 min ago" */
export function deviceDetail({ linked, line_ids, scopes, last_seen_at }: MemberDevice, now: number): string {
  const holds = [
    line_ids.length > 0 && plural(line_ids.length, 'line'),
    scopes.includes('practice') && 'contacts',
    scopes.includes('inbox') && 'forms',
  ].filter((word) => word !== false)
  // What it holds is named only for a linked device, and one that holds nothing is just "Linked".
  const link = linked ? `Linked${holds.length > 0 ? ` to ${andList(holds)}` : ''}` : 'Not linked'
  return dots(link, lastSeen(last_seen_at, now))
}

/** Only phones can be told to erase themselves. */
export const isPhone = ({ platform }: MemberDevice): boolean => platform === 'ios' || platform === 'android'

export const removeBullets = (device: MemberDevice, first: string): string[] => [
  `${deviceTitle(device)} is signed out and stops getting calls, texts and forms.`,
  ...(isPhone(device) ? ['Kivo data on that phone is erased the next time it’s online.'] : []),
  `${first} gets an email about it.`,
  `${first}’s next device links with their password if they have one saved; otherwise someone approves it.`,
]

export function removedMessage(title: string, first: string, { scope, emailed }: DeviceRemoval): string {
  // This text doesn't mention an email, whatever emailed says.
  if (scope === 'practice')
    return `${title} was removed from this practice. It still works in ${first}’s other practices.`
  return `${title} removed.${!emailed && scope === 'device' ? '' : ` ${first} has been emailed.`}`
}
