/*
 * Words the rows of the device list and the dialog for a waiting request. deviceRowText first asks
 * deviceStatusLine, which covers devices that have a status, and otherwise builds a plainer line
 * itself. Times arrive as text and may be missing or unreadable; the helpers turn that into
 * phrases such as “not used yet”. The caller passes in the current time.
 */
import type { AccountDevice } from '#shared/account/account.ts'
import type { PendingLinkRequest } from '#shared/account/deviceLinks.ts'
import { deviceKind, deviceWord } from '#shared/account/devices.ts'
import { DAY_MS, formatDate, HOUR_MS, MINUTE_MS, timeLabel } from '#shared/time/day.ts'
import { dots, plural } from '#shared/values/words.ts'

type Time = string | null | undefined

interface StatusLine {
  sub: string
  tone: 'ok' | 'waiting' | 'neutral'
  action: 'approve' | 'sign_out' | 'none'
}

/** The time of day within the last 24 hours, else the date; empty for a time that can't be read. */
function whenText(time: Time, now: number): string {
  // An unreadable time becomes NaN, which fails the comparison below and so goes to formatDate.
  const at = Date.parse(time ?? '')
  return now - at < DAY_MS ? timeLabel(at) : formatDate(at, 'monthDay')
}

function lastUsedText(time: Time, now: number): string {
  const when = whenText(time, now)
  return when ? `last used ${when}` : 'not used yet'
}

const notUsedSinceText = (time: Time, now: number) => `Not used since ${whenText(time, now) || 'it was reset'}`

/**
 * A time ahead of this computer's clock counts as 0, so it reads as just now. Math.max passes NaN
 * on, so an unreadable time stays recognizable.
 */
const elapsed = (time: Time, now: number) => Math.max(0, now - Date.parse(time ?? ''))

/**
 * 90 minutes give “asked 1 hour ago”, and from a day on the date is shown. NaN fails each
 * comparison and ends at “asked earlier”.
 */
function askedText(time: Time, now: number): string {
  const ms = elapsed(time, now)
  if (ms < MINUTE_MS) return 'asked just now'
  if (ms < HOUR_MS) return `asked ${Math.floor(ms / MINUTE_MS)} min ago`
  if (ms < DAY_MS) return `asked ${plural(Math.floor(ms / HOUR_MS), 'hour')} ago`
  return `asked ${whenText(time, now) || 'earlier'}`
}

function agoText(time: Time, now: number): string {
  const ms = elapsed(time, now)
  // Has to come first, or NaN would fall through to the count of days. From a day on this goes on
  // counting, unlike askedText: 50 hours give “2 days ago”.
  if (Number.isNaN(ms)) return 'earlier'
  if (ms < MINUTE_MS) return 'just now'
  if (ms < HOUR_MS) return `${plural(Math.floor(ms / MINUTE_MS), 'minute')} ago`
  return `${ms < DAY_MS ? plural(Math.floor(ms / HOUR_MS), 'hour') : plural(Math.floor(ms / DAY_MS), 'day')} ago`
}

/**
 * Null when the platform says no more than “device”, so that callers can leave it out or put other
 * words there.
 */
const kindLabel = ({ platform }: AccountDevice) => (deviceKind(platform) === 'device' ? null : deviceWord(platform))

/**
 * The order of the cases matters. A usable device that holds keys counts as approved even if it
 * has a superseded_at, and this computer is never shown as replaced. A status that fits no case
 * gets the last, neutral line.
 */
function deviceStatusLine(device: AccountDevice, now: number): StatusLine | null {
  const { status, current, last_seen_at: lastSeen } = device
  if (!status) return null
  if (status === 'waiting') {
    const sub = dots('Waiting for approval', askedText(device.pending_request?.created_at, now))
    return { sub, tone: 'waiting', action: current ? 'none' : 'approve' }
  }
  const action = current ? 'none' : 'sign_out'
  const holdings = device.holds_links ? 'can open your messages' : 'holds no keys yet'
  // Two computers can have one name.
  const used = !current && lastSeen && lastUsedText(lastSeen, now)
  const approved = { sub: dots('Approved', holdings, used), tone: 'ok', action } as const
  if (device.usable && device.holds_links) return approved
  if (!current && (status === 'replaced' || device.superseded_at))
    return { sub: notUsedSinceText(lastSeen, now), tone: 'neutral', action }
  if (status === 'approved') return approved
  const sub = current ? 'Active now' : dots(kindLabel(device) ?? 'Signed in', lastUsedText(lastSeen, now))
  return { sub, tone: 'neutral', action }
}

export function deviceRowText(device: AccountDevice, now: number): StatusLine & { title: string } {
  // A name made of spaces alone gives way to the word for the platform.
  const title = device.device_name?.trim() || deviceWord(device.platform)
  const line = deviceStatusLine(device, now)
  if (line) return { title, ...line }
  if (device.current) return { title, sub: 'Active now', tone: 'neutral', action: 'none' }
  // Without a name the title is already this word, so the line below leaves it out instead of
  // saying it twice.
  const kind = kindLabel(device)
  return {
    title,
    sub: dots(kind !== title && kind, lastUsedText(device.last_seen_at, now)),
    tone: 'neutral',
    action: 'sign_out',
  }
}

/**
 * The same kind appears in the title and in the check, so a request from a phone says “a new
 * phone” and then “their phone shows”.
 */
export function requestCopy(request: PendingLinkRequest, now: number) {
  const kind = deviceKind(request.platform)
  return {
    title: `${request.requester_name || 'A team member'} wants to use Kivo on a new ${kind}`,
    detail: dots(request.device_name || deviceWord(request.platform), `asked ${agoText(request.created_at, now)}`),
    check: `Check that their ${kind} shows`,
    deny: 'Not them',
  }
}
