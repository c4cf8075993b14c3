/*
 * Holds wording and small helpers for mailing lists, so that a status or a count of new people
 * reads the same wherever it is used.
 */
import { LIST_NAME_MISSING, type ListNotify, type MailingList, type MemberStatus } from '#shared/email/mailingLists.ts'
import { formatCount } from '#shared/values/words.ts'

export const CARE_WORD_WARNING =
  'This name says something about the people on the list. It shows in every email they get, and others may read it too.'
export const LISTS_LATER = 'You can’t send newsletters from Kivo yet. People can already join.'

/**
 * Null means the name will do. A name of nothing but spaces counts as missing.
 */
export const nameProblem = (name: string): string | null => (name.trim() ? null : LIST_NAME_MISSING)

export const newCountText = (count: number): string => `${formatCount(count)} new`

/**
 * Includes people who haven't confirmed and those who have left: 3 subscribed, 1 pending and 2
 * unsubscribed make 6.
 */
export const peopleOn = ({ counts }: MailingList): number => counts.subscribed + counts.pending + counts.unsubscribed

/**
 * The Record type asks for words for every status, so adding one to MemberStatus fails to compile
 * until it is named here.
 */
export const STATUS_WORDS: Record<MemberStatus, string> = {
  subscribed: 'Subscribed',
  pending: 'Waiting to confirm',
  unsubscribed: 'Unsubscribed',
}

export const NOTIFY_WORDS: Record<ListNotify, { label: string; hint: string }> = {
  off: { label: 'Never', hint: 'New subscribers still show as a number beside the list.' },
  each: { label: 'For every new subscriber', hint: 'Owners and admins see a notification on their computers.' },
  daily: { label: 'Once a day', hint: 'Owners and admins get one email with the day’s new subscribers.' },
}
