// The short phrases that subtitles, steps and history rows are put together from.
import type { AiTransfer } from '#shared/callHistory.ts'
import { dots, fmtClock } from '#shared/words.ts'

import { isOpenCrisis, type CallItem } from './callItems.ts'

export function fmtDuration(seconds: number | null | undefined): string {
  if (!seconds) return ''
  return seconds >= 60 ? `${Math.floor(seconds / 60)} min` : `${seconds} s`
}

const first = (name: string | null | undefined) => name?.trim().split(/\s/, 1)[0] || null
const by = (action: string, name: string | null | undefined) => (name ? `${action} by ${name}` : action)

/** Empty while the caller hasn't been called back. */
export function calledBackLabel(item: Pick<CallItem, 'call' | 'calledBack' | 'calledBackBy' | 'spokenWith'>): string {
  if (!item.calledBack) return ''
  const words = by('called back', item.calledBackBy)
  if (!isOpenCrisis(item)) return words
  return `${words}, ${item.spokenWith ? 'perhaps only briefly' : 'not reached'}`
}

export const answeredLabel = (item: CallItem): string => by('Answered', item.answeredBy)

export const callbackLabel = (bestTime: string | null | undefined): string => dots('Wants a call back', bestTime)

export const voicemailClock = (item: CallItem): string => fmtClock(item.voicemail?.durationS ?? item.call.duration_s)

export const voicemailLabel = (item: CallItem): string => `Voicemail ${voicemailClock(item)}`.trim()

export const doneWords = ({ done }: CallItem): string | null => (done ? by('done', first(done.by)) : null)

export const handledWords = ({ handled }: CallItem): string | null =>
  handled ? by('handled', first(handled.by)) : null

export function aiTransferLabel(transfer: AiTransfer | null): string | null {
  if (!transfer) return null
  const { status, to_name: to, answered_by_name: answeredBy } = transfer
  if (status === 'ringing') return `Transferring to ${to}`
  if (status === 'missed') return `Transfer to ${to} not answered`
  return dots(`Transferred to ${to}`, first(answeredBy) && by('Answered', first(answeredBy)))
}
