import { DAY_MS, HOUR_MS, MINUTE_MS } from '#shared/day.ts'
import type { PendingLinkRequest } from '#shared/deviceLinks.ts'
import { deviceWord } from '#shared/devices.ts'
import type { DeviceLink } from '#shared/keyApi.ts'
import { firstName, plural, possessive } from '#shared/words.ts'

/** Requests for the practice's key name no line, and would otherwise be answered with this line's. */
export const asksForLine = ({ scope_type, scopes_requested = [] }: PendingLinkRequest, lineId: string): boolean =>
  (!scope_type || scope_type === 'line') && (scopes_requested.length === 0 || scopes_requested.includes(lineId))

/** Always names the person: whoever asks has chosen the name of the device. */
export function requesterText({ requester_name: name, device_name, platform }: PendingLinkRequest): string {
  const device = device_name || deviceWord(platform)
  if (!name) return `A ${device}`
  const first = firstName(name)?.toLowerCase() ?? ''
  const namesSomeone = /['’]/.test(device) || device.toLowerCase().includes(first)
  return namesSomeone ? `${device} (${name})` : `${possessive(name)} ${device}`
}

export const holderName = ({ display_name, sub }: DeviceLink): string => display_name || sub
export const phoneLabel = ({ device_name }: DeviceLink): string => device_name || 'phone'
/** "Sam’s iPhone" */
export const heldPhone = (link: DeviceLink): string => `${possessive(holderName(link))} ${phoneLabel(link)}`

export function formatRelativeTime(time: string | null | undefined, now: number): string {
  const ms = now - Date.parse(time ?? '')
  if (Number.isNaN(ms)) return ''
  if (ms < MINUTE_MS) return 'just now'
  if (ms < HOUR_MS) return `${Math.floor(ms / MINUTE_MS)} min ago`
  return ms < DAY_MS ? `${Math.floor(ms / HOUR_MS)} h ago` : `${Math.floor(ms / DAY_MS)} d ago`
}

export const alsoGives = (others: number): string => (others > 0 ? ` and ${plural(others, 'other line')}` : '')
