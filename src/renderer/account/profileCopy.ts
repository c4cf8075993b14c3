import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import type { MyCalls } from '#shared/lines/lines.ts'
import { dayOffset, formatDate, timeLabel } from '#shared/time/day.ts'
import { capitalize, dots } from '#shared/values/words.ts'

export interface ProfileLink {
  key: 'profile' | 'sign-in' | 'notifications' | 'sounds' | 'shortcuts'
  label: string
  path: string
}

const link = (key: ProfileLink['key'], label: string): ProfileLink => ({ key, label, path: `/settings?tab=${key}` })

/** The settings that belong to the person, and those that belong to the computer, as far as the build has them. */
export const PROFILE_LINKS = {
  you: [link('profile', 'Profile'), link('sign-in', 'Sign-in and devices')],
  computer: [
    link('notifications', 'Notifications'),
    link('sounds', 'Sounds'),
    link('shortcuts', 'Keyboard shortcuts'),
  ].filter(({ key }) => kivoConfig.practiceScope || key === 'sounds'),
}

export const PROFILE_COPY = {
  pause: 'Pause my calls',
  pauseFailed: 'Couldn’t pause your calls. Try again.',
  resumeFailed: 'Couldn’t resume your calls. Try again.',
  paused: 'Your calls don’t ring on any of your lines or devices. ',
  resume: 'Resume',
  notPaused: 'Stops your calls ringing on all your lines and devices. ',
  changeLength: 'Change how long',
  you: 'You',
  computer: 'This computer',
  signOut: 'Sign out',
}

/** The end of the pause while one runs, in ms since 1970. */
export function pausedUntil(calls: MyCalls | null, now: number): number | null {
  const end = Date.parse(calls?.paused_until ?? '')
  return end > now ? end : null
}

/** Without a line, or before the record is known, nothing is said about calls. */
export function presence(calls: MyCalls | null, hasLine: boolean, now: number) {
  if (pausedUntil(calls, now)) return { text: 'Calls paused', tone: 'paused' } as const
  return hasLine && calls
    ? ({ text: 'Available', tone: 'on' } as const)
    : ({ text: 'Signed in', tone: 'quiet' } as const)
}

export function pauseSwitchSub(calls: MyCalls, now: number): string {
  const end = pausedUntil(calls, now)
  if (!end) return calls.pause_hours === 1 ? 'For 1 hour' : `For ${calls.pause_hours} hours`
  const clock = timeLabel(end)
  return dayOffset(end, now) === 0 ? `Until ${clock}` : `Until ${formatDate(end, 'monthDay')}, ${clock}`
}

export function roleLine(role: string | undefined, practiceName: string): string {
  return dots(role && capitalize(role.toLowerCase()), practiceName)
}
