import type { PendingLinkRequest } from '#shared/account/deviceLinks.ts'
import { deviceWord } from '#shared/account/devices.ts'
import type { DeviceLink } from '#shared/account/keyApi.ts'
import { DAY_MS, HOUR_MS, MINUTE_MS } from '#shared/time/day.ts'
import { firstName, plural, possessive } from '#shared/values/words.ts'

/** Requests for the practice's key name no line, and would otherwise be answered with this line's. */
export const asksForLine = ({ scope_type, scopes_requested = [] }: PendingLinkRequest, lineId: string): boolean =>
  (!scope_type || scope_type === 'line') && (scopes_requested.length === 0 || scopes_requested.includes(lineId))

/** Many devices are called after their owner, such as "Dana’s iPhone". */
const ownerNamed = (device: string, name: string) => device.toLowerCase().includes(firstName(name)?.toLowerCase() ?? '')

/** Always names the person: whoever asks has chosen the name of the device. */
export function requesterText({ requester_name: name, device_name, platform }: PendingLinkRequest): string {
  const device = device_name || deviceWord(platform)
  if (!name) return `A ${device}`
  return /['’]/.test(device) || ownerNamed(device, name) ? `${device} (${name})` : `${possessive(name)} ${device}`
}

export const holderName = ({ display_name, sub }: DeviceLink): string => display_name || sub
export const phoneLabel = ({ device_name }: DeviceLink): string => device_name || 'phone'
/** "Sam’s iPhone" */
export function heldPhone(link: DeviceLink): string {
  const [holder, phone] = [holderName(link), phoneLabel(link)]
  return ownerNamed(phone, holder) ? phone : `${possessive(holder)} ${phone}`
}

export function formatRelativeTime(time: string | null | undefined, now: number): string {
  const ms = now - Date.parse(time ?? '')
  if (Number.isNaN(ms)) return ''
  if (ms < MINUTE_MS) return 'just now'
  if (ms < HOUR_MS) return `${Math.floor(ms / MINUTE_MS)} min ago`
  return ms < DAY_MS ? `${Math.floor(ms / HOUR_MS)} h ago` : `${Math.floor(ms / DAY_MS)} d ago`
}

export const alsoGives = (others: number): string => (others > 0 ? ` and ${plural(others, 'other line')}` : '')
