import { formatLineNumber } from '#shared/clients/phone.ts'
import type { LinePortOut, LinePortOutStopped, PortOutRequest } from '#shared/lines/portOut.ts'
import { DAY_MS, dayOffset, formatDate, timeLabel, type DateStyle } from '#shared/time/day.ts'
import { dots } from '#shared/values/words.ts'

/** A move date is a calendar day, which some services send as midnight UTC. */
const DAY_ONLY = /^\d{4}-\d\d-\d\d(T00:00(:00(\.0+)?)?(Z|\+00:00))?$/

const dayWords =
  (style: DateStyle) =>
  (iso: string | null): string =>
    iso ? formatDate(Date.parse(iso), style, DAY_ONLY.test(iso) ? 'UTC' : undefined) : ''

/** "Mar 7" */
export const shortDay = dayWords('monthDay')
/** "Friday, March 7" */
export const longDay = dayWords('longWeekdayMonthDay')
/** "Friday, Mar 7" */
const weekdayAndDay = (iso: string | null) => [dayWords('weekday')(iso), shortDay(iso)].filter(Boolean).join(', ')
/** "3:05 pm" */
const clockTime = (iso: string) => timeLabel(Date.parse(iso))

/** "Today, 5:00 pm", "Tomorrow, 9:00 am", "Friday, Mar 7, 3:05 pm" */
export function answerByWords(iso: string | null, now: number): string {
  const at = Date.parse(iso ?? '')
  if (!iso || Number.isNaN(at)) return ''
  // Unlike a move date, a deadline at midnight UTC is a time: in the Americas it ends the day before.
  const day = ['Today', 'Tomorrow'][dayOffset(at, now)] ?? `${formatDate(at, 'weekday')}, ${formatDate(at, 'monthDay')}`
  return `${day}, ${timeLabel(at)}`
}

export function receivedWords(iso: string | null, now: number): string {
  const at = Date.parse(iso ?? '')
  if (!iso || Number.isNaN(at)) return ''
  const offset = dayOffset(at, now)
  if (offset !== 0 && offset !== -1) return `received ${shortDay(iso)}`
  return `received ${offset === 0 ? 'today' : 'yesterday'} at ${timeLabel(at)}`
}

export const requestTitle = (number: string): string =>
  `A request to move ${formatLineNumber(number)} to another provider`

const GOING = ['confirmed', 'moving']

/** A move that nobody at the practice asked for may be a theft of the number, and only support can still help. */
export const wentUnanswered = ({ stage, answer, decision }: Pick<PortOutRequest, 'stage' | 'answer' | 'decision'>) =>
  [...GOING, 'moved'].includes(stage) && (decision?.by === 'auto' || answer?.value !== 'mine')

/** The same for the request that a line or a fax number names. */
export const lineWentUnanswered = ({ stage, confirmedAt }: LinePortOut): boolean =>
  GOING.includes(stage) && !confirmedAt

const UNANSWERED = 'Nobody at your practice answered in time'
export const NOT_ASKED = 'If nobody there asked for it, contact support at once.'

/** What happens with a request that needs no answer any more. */
export function stageLede(request: Pick<PortOutRequest, 'stage' | 'moveDate' | 'answer' | 'decision'>): string {
  const { stage, moveDate, answer, decision } = request
  const day = longDay(moveDate)
  const wasRefused = answer?.value === 'not_mine' && decision?.by !== 'auto'
  const why = wasRefused ? 'Your practice asked to stop this, but' : `${UNANSWERED}, so`
  if (wentUnanswered(request))
    return stage === 'moved'
      ? `${why} this number moved to another provider. ${NOT_ASKED}`
      : `${why} this number is moving to another provider${day && ` on ${day}`}. Calls and texts keep coming to Kivo until then. ${NOT_ASKED}`
  switch (stage) {
    case 'needs_answer':
      return 'A phone company asked to take this number from Kivo. If you’re switching, confirm it. If nobody at your practice asked for this, stop it.'
    case 'confirmed':
      return 'You confirmed this move. The phone network is recording it; the move date follows.'
    case 'moving':
      return `This number is moving to your new provider${day && ` on ${day}`}. Calls and texts keep coming to Kivo until then. To stop it, contact your new provider.`
    case 'stopping':
      return 'You asked to stop this move. The phone network is reviewing it. The number stays with Kivo.'
    case 'needs_ops':
      return 'The phone network needs more about the request you stopped. Kivo’s team will contact you. Nothing moves until then.'
    case 'moved':
      return 'This number moved to your new provider. Its history stays in Lines › Moved away.'
    case 'stopped':
      return 'This move was stopped. The number stays with Kivo. If you still want to move it, ask your new provider to send the request again.'
  }
}

/** Of an e-mail to support. */
export const stopSubject = (number: string | null): string => `Nobody asked to move ${formatLineNumber(number)}`

/** Who decided, and when. Empty while nobody did. */
export function answeredWords({ answer, decision }: Pick<PortOutRequest, 'answer' | 'decision'>): string {
  if (decision?.by === 'auto') return `Nobody answered by ${clockTime(decision.at)}, so Kivo let the move go ahead.`
  if (!answer) return ''
  const did = answer.value === 'mine' ? 'confirmed' : 'asked to stop'
  return `${answer.byName ?? 'Someone at your practice'} ${did} this at ${clockTime(answer.at)} on ${shortDay(answer.at)}.`
}

const GRACE_MS = 10 * DAY_MS

/** The last day on which the new provider can finish the move. */
function graceEnd(moveDate: string | null): string {
  const at = Date.parse(moveDate ?? '')
  return Number.isNaN(at) ? '' : shortDay(new Date(at + GRACE_MS).toISOString())
}

export interface NoticeWords {
  title: string
  text?: string
  /** What the notice's button opens. */
  opens?: 'request' | 'details' | 'support'
}

const KEEPS_RINGING = 'Calls and texts keep coming to Kivo until the move.'
const STOPPED_SHOWN_MS = 7 * DAY_MS
const STOPPED_BY = { practice: 'your practice', new_provider: 'your new provider', network: 'the phone network' }

/** The notice on the page of a number; null when there is nothing to tell. */
export function noticeWords(
  number: string,
  portOut: LinePortOut | null,
  stopped: LinePortOutStopped | null,
  now: number,
): NoticeWords | null {
  if (portOut && lineWentUnanswered(portOut)) {
    const day = weekdayAndDay(portOut.moveDate)
    return {
      title: `Moving to another provider${day && ` on ${day}`}`,
      // A line doesn't tell whether its practice refused the move or never answered.
      text: `Nobody at your practice confirmed it. ${KEEPS_RINGING} ${NOT_ASKED}`,
      opens: 'support',
    }
  }
  switch (portOut?.stage) {
    case 'needs_answer': {
      const by = answerByWords(portOut.answerBy, now)
      return {
        title: requestTitle(number),
        text: by
          ? `Answer by ${by}. If we don’t hear from you by then, the move goes ahead.`
          : 'If we don’t hear from you, the move goes ahead.',
        opens: 'request',
      }
    }
    case 'confirmed':
      return {
        title: 'Moving to another provider',
        text: `You confirmed the request. The move date follows once the phone network records it. ${KEEPS_RINGING}`,
        opens: 'details',
      }
    case 'moving': {
      const { confirmedAt, moveDate } = portOut
      const day = weekdayAndDay(moveDate)
      const text = [
        `You confirmed it on ${shortDay(confirmedAt)}.`,
        KEEPS_RINGING,
        day && `The new provider can finish any day up to ${graceEnd(moveDate)}.`,
        'To stop it, contact them.',
      ]
      return {
        title: `Moving to another provider${day && ` on ${day}`}`,
        text: text.filter(Boolean).join(' '),
        opens: 'details',
      }
    }
    case 'stopping':
      return {
        title: 'Stopping a request to move this number',
        text: 'You told us nobody at your practice asked for it. The phone network is reviewing it; the number stays with Kivo.',
        opens: 'request',
      }
    case 'needs_ops':
      return {
        title: 'Kivo is checking a request to move this number',
        text: 'The phone network needs more about the request you stopped. Kivo’s team will contact you. Nothing moves until then.',
        opens: 'request',
      }
    case 'moved':
    case 'stopped':
    case undefined: {
      if (!stopped || !(now - Date.parse(stopped.at) <= STOPPED_SHOWN_MS)) return null
      const what = `The move of ${formatLineNumber(number)} was stopped`
      return { title: dots(what, `by ${STOPPED_BY[stopped.by]}`, shortDay(stopped.at)) }
    }
  }
}

/** In place of a line's status in the list; null without an open request. */
export function lineMoveWords(portOut: LinePortOut | null, now: number): string | null {
  switch (portOut?.stage) {
    case 'needs_answer': {
      const by = answerByWords(portOut.answerBy, now)
        .replace(/^Today, /, '')
        .replace(/^Tomorrow, (.+)$/, '$1 tomorrow')
      return dots('Move requested', by && `answer by ${by}`)
    }
    case 'confirmed':
      return portOut.confirmedAt ? 'Move confirmed · waiting for the date' : 'Moving away · not confirmed'
    case 'moving':
      return dots('Moving away', shortDay(portOut.moveDate))
    case 'stopping':
      return 'Move being stopped'
    case 'needs_ops':
      return 'Move request · Kivo is checking'
    case 'moved':
    case 'stopped':
    case undefined:
      return null
  }
}
