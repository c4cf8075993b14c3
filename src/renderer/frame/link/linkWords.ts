/*
 * Turns the device lists and flags of a link request into sentences, and decides from them which
 * way of linking to offer. The functions are pure and get the current time as an argument, so a
 * caller can refresh them and a test can fix the moment. An absent list isn't the same as an empty
 * one: null means unknown, and the wording and decisions stay careful then. Names typed by people
 * win over platform words, and a blank name counts as none.
 */
import type { ApproverDevice, OwnLinkRequest, WaitingFor } from '#shared/account/deviceLinks.ts'
import { dayOffset, formatDate } from '#shared/time/day.ts'
import { andList, capitalize } from '#shared/values/words.ts'

type NamedDevice = Pick<ApproverDevice, 'device_name' | 'platform'>
type Approvers = OwnLinkRequest['approver_devices']

const SHOWN_APPROVERS = 3
const SHOWN_WAITING = 5

/**
 * These carry their article, since they stand alone in a sentence.
 */
const OTHER_DEVICE: Readonly<Record<string, string>> = {
  ios: 'an iPhone',
  android: 'an Android phone',
  electron: 'a computer',
}
/**
 * Without an article, as these go in brackets after a name.
 */
const PLATFORM_WORD: Readonly<Record<string, string>> = {
  ios: 'iPhone',
  android: 'Android',
  electron: 'computer',
  web: 'browser',
}
/**
 * The keys are lower case; waitingForLabel trims and lowers the platform before it looks here.
 */
const WAITING_DEVICE: Readonly<Record<string, string>> = {
  macos: 'Mac',
  darwin: 'Mac',
  windows: 'Windows computer',
  win32: 'Windows computer',
  electron: 'a computer',
  linux: 'a computer',
  ios: 'iPhone',
  android: 'Android phone',
}

/**
 * NaN stands for both an absent and an unreadable time, so callers need a single check.
 */
const timeOf = (time: string | null | undefined): number => (time ? Date.parse(time) : NaN)

const otherDeviceLabel = ({ device_name, platform }: NamedDevice): string =>
  device_name?.trim() || (OTHER_DEVICE[platform ?? ''] ?? 'a device')

/** "a, b and c"; of more than three, the rest as a number. */
export function otherDevicesList(devices: readonly NamedDevice[]): string {
  const labels = devices.map(otherDeviceLabel)
  // Four labels become "a, b, c and 1 more"; three are shown in full.
  const shown = labels.length > 3 ? [...labels.slice(0, 3), `${labels.length - 3} more`] : labels
  return andList(shown)
}

/**
 * Counts calendar days, not spans of 24 hours. With 20 March as today, 7 March gives "13 days ago"
 * and 6 March gives "on Mar 6". Null means there is no usable time, and the caller leaves the
 * phrase out.
 */
export function lastUsedWords(time: string | null | undefined, now: number): string | null {
  const used = timeOf(time)
  if (Number.isNaN(used)) return null
  // dayOffset is negative for past days, hence the sign. A time ahead of this computer's clock is
  // held at 0 and reads "today".
  const days = Math.max(0, -dayOffset(used, now))
  if (days === 0) return 'today'
  if (days === 1) return 'yesterday'
  return days < 14 ? `${days} days ago` : `on ${formatDate(used, 'monthDay')}`
}

const platformWord = (platform: string | null): string | undefined => PLATFORM_WORD[platform ?? '']

/**
 * The platform is added in brackets when there is a name, as in "Dana (iPhone), last used
 * yesterday". Without a name the platform becomes the name, as in "An Android phone", and isn't
 * repeated. An unknown platform leaves the name alone.
 */
function approverLine(device: ApproverDevice, now: number): string {
  const name = device.device_name?.trim()
  const platform = name && platformWord(device.platform)
  const who = platform ? `${name} (${platform})` : name || capitalize(otherDeviceLabel(device))
  const used = lastUsedWords(device.last_seen_at, now)
  return used ? `${who}, last used ${used}` : who
}

/**
 * Drops the computer that is asking; an unknown list comes out empty, so hasNoApprover checks for
 * null before it calls this.
 */
const askableApprovers = (devices: Approvers) => (devices ?? []).filter((device) => !device.this_computer)

export function approveFromText(devices: Approvers, now: number): string | null {
  // Filtering comes before the cut, so this computer can't use up one of the three places.
  const lines = askableApprovers(devices)
    .slice(0, SHOWN_APPROVERS)
    .map((device) => approverLine(device, now))
  return lines.length > 0 ? `Approve from: ${lines.join(' or ')}` : null
}

/** Whether none of the person's other devices can approve; false while that isn't known. */
export const hasNoApprover = ({ approver_devices }: OwnLinkRequest): boolean =>
  approver_devices !== null && askableApprovers(approver_devices).length === 0

/**
 * The year is added when it differs from the current one: in 2026, a day in 2025 reads "5 Mar
 * 2025" and one in 2026 just "5 Mar".
 */
function waitingForDate(time: string | null | undefined, now: number): string | null {
  const used = timeOf(time)
  if (Number.isNaN(used)) return null
  const year = new Date(used).getFullYear()
  const day = `${new Date(used).getDate()} ${formatDate(used, 'month')}`
  return year === new Date(now).getFullYear() ? day : `${day} ${year}`
}

const waitingForLabel = ({ device_name, platform }: NamedDevice): string =>
  device_name?.trim() || (WAITING_DEVICE[platform?.trim().toLowerCase() ?? ''] ?? 'another device')

/**
 * Names at most five devices, and the rest go unmentioned. A semicolon parts them because an entry
 * can hold a comma itself. An empty list gives null, which lets LinkWaiting show the approvers
 * instead.
 */
export function waitingForText(devices: readonly WaitingFor[], now: number): string | null {
  const entries = devices.slice(0, SHOWN_WAITING).map((device) => {
    const date = waitingForDate(device.last_used_at, now)
    return waitingForLabel(device) + (date ? `, last used ${date}` : '')
  })
  return entries.length > 0 ? `Waiting for: ${entries.join('; ')}` : null
}

/** Whether nobody but the recovery code can link this computer. */
export const straightToRecovery = (request: OwnLinkRequest): boolean =>
  request.recovery_required || (hasNoApprover(request) && request.member_can_approve !== true)

/**
 * Splits exactly six characters, so "K7M2QX" becomes "K7M 2QX"; a code of another length is just
 * trimmed.
 */
export const spacedLinkCode = (code: string): string => code.trim().replace(/^(.{3})(.{3})$/, '$1 $2')

/** Unless there is surely nothing to remove. */
export const offersRemove = (devices: readonly NamedDevice[] | null): boolean => devices?.length !== 0

/** The wording of the confirm step. `devices` is null when the list couldn't be fetched. */
export function recoveryConfirmCopy(devices: readonly NamedDevice[] | null, removing: boolean) {
  const one = devices?.length === 1
  // False for null as well, so an unknown list gets the general wording and keeps "Remove and
  // link".
  const none = devices?.length === 0
  // Empty when devices is null, but both texts return before they use it then.
  const list = otherDevicesList(devices ?? [])
  const keeping = () => {
    if (!devices) return 'Your other phones and computers stay linked and keep working.'
    if (none) return 'No other phones or computers are signed in.'
    return `${capitalize(list)} ${one ? 'stays linked and keeps' : 'stay linked and keep'} working.`
  }
  const removal = () => {
    if (!devices)
      return 'Using your recovery code signs out and removes your other phones and computers. They will need to sign in and be linked again.'
    if (none) return 'No other phones or computers are signed in, so nothing else will be removed.'
    return `Using your recovery code signs out and removes ${list}. ${one ? 'It' : 'They'} will need to sign in and be linked again.`
  }
  return {
    title: removing ? 'Remove your other devices?' : 'Link this computer?',
    text: removing ? removal() : keeping(),
    removeOthers: 'I lost a device — also remove my other devices',
    better: 'Have another device that’s signed in? Approve this one from there instead.',
    confirm: removing && !none ? 'Remove and link' : 'Link this computer',
    checking: 'Checking your devices…',
    back: 'Back',
  }
}
