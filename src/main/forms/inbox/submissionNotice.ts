/*
 * Turns an incoming signal frame into a desktop notice that leads to the forms inbox, or into null
 * when `mySub` is missing or not among the recipients.
 */
import type { NotifyRequest } from '#main/core/desktop/noticeRules.ts'
import { noticeKeyOf, type SignalMessage } from '#main/lines/signal/signalRecords.ts'
import { listOf } from '#shared/values/read.ts'

/** For those who receive the form. */
export function submissionNotice(frame: SignalMessage, mySub: string | null): NotifyRequest | null {
  if (!mySub || !listOf(frame.recipient_subs).includes(mySub)) return null
  return {
    kind: 'forms',
    title: 'Form submission',
    body: 'A form was sent to you.',
    routeTo: '/forms/inbox',
    ...noticeKeyOf(frame),
  }
}
