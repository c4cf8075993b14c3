import type { NotificationPrefs, SwitchedNotice } from '#shared/account/computerPrefs.ts'
import { minutesOfTime } from '#shared/time/day.ts'

export type NoticeKind = SwitchedNotice | 'team_chat' | 'link_requests' | 'emergency' | 'other'

/** More than this many at once, as after a night, share one notice. */
export const MOST_NOTICES = 3
/** How much of a message a notice shows. */
export const NOTICE_CHARACTERS = 140

export interface NoticeText {
  title: string
  body: string
}

export interface NotifyRequest extends NoticeText {
  kind: NoticeKind
  /** The wording while names are hidden, if it differs from the default of its kind. */
  generic?: NoticeText
  /** Notices with the same key are shown once. */
  key?: string
  /** The screen that a click opens. */
  routeTo?: string
  lineId?: string | null
  /** Both override every preference. */
  crisis?: boolean
  alwaysThrough?: boolean
  evenWhenFocused?: boolean
  /** Tells of a notice that was held back whether it is still news. */
  isUnread?: () => boolean
  /** In the team's chat. */
  dm?: boolean
  mentionsMe?: boolean
}

const GENERIC: Record<Exclude<NoticeKind, 'emergency'>, string> = {
  missed: 'New voicemail or missed call',
  texts: 'New message',
  secure_chat: 'New secure message',
  website_chats: 'New website chat',
  forms: 'New form submission',
  faxes: 'New fax',
  team_chat: 'New message in Team chat',
  link_requests: 'A phone is asking to use a line',
  other: 'Something new in Kivo',
}

/** An emergency names a colleague and a line, never a client, so it is always shown in full. */
export function notificationContent(
  showNames: boolean,
  request: Pick<NotifyRequest, keyof NoticeText | 'kind' | 'generic'>,
) {
  const { kind, title, body, generic } = request
  if (showNames || kind === 'emergency') return { title, body }
  return generic ?? { title: 'Kivo', body: GENERIC[kind] }
}

export function inQuietHours({ enabled, start, end }: NotificationPrefs['quiet'], now = new Date()): boolean {
  if (!enabled) return false
  const minute = now.getHours() * 60 + now.getMinutes()
  const [from, to] = [minutesOfTime(start), minutesOfTime(end)]
  return from <= to ? from <= minute && minute < to : minute >= from || minute < to
}

export function shouldNotify(
  prefs: NotificationPrefs,
  { kind, lineId, crisis, alwaysThrough, dm, mentionsMe }: Omit<NotifyRequest, keyof NoticeText>,
  now = new Date(),
): boolean {
  if (crisis || alwaysThrough) return true
  if (!prefs.enabled || (lineId && prefs.lines_off.includes(lineId)) || inQuietHours(prefs.quiet, now)) return false
  if (kind === 'team_chat') return prefs.team_chat === 'all' || (prefs.team_chat === 'dms' && !!(dm || mentionsMe))
  if (kind === 'link_requests' || kind === 'emergency' || kind === 'other') return true
  return prefs[kind]
}
