/*
 * Puts a call into words in three forms: a subtitle for a list of mixed things, one for the calls
 * list, and a title with detail for the history with a number. Both subtitles first ask whether an
 * open callback or screening overrides the call's kind, and fall back to the wording by kind when
 * that gives null. The history row skips that step and goes by kind straight away. Optional parts
 * are handed to `dots` as they come, so empty, null or false ones rely on it to leave them out.
 */
import { nobodyAnswered } from '#shared/calls/callKind.ts'
import { dots, fmtClock } from '#shared/values/words.ts'

import { hasOpenCallback, type CallItem } from './callItems.ts'
import {
  aiTransferLabel,
  answeredLabel,
  callbackLabel,
  calledBackLabel,
  doneWords,
  fmtDuration,
  handledWords,
  voicemailClock,
  voicemailLabel,
} from './callLabels.ts'
import { crisisSubtitle } from './crisisLabels.ts'
import { screenedLead, screenedSubtitle } from './screeningLabels.ts'

/** A waiting callback request, then screening, say more about a call than its kind does. */
function overridingSubtitle(item: CallItem, lineName: string): string | null {
  // A possible crisis keeps its own wording even with a callback waiting: it falls through to
  // `screenedSubtitle`, which returns null for that kind, and so reaches the crisis case of the
  // caller.
  if (hasOpenCallback(item) && item.kind !== 'crisis')
    return dots(callbackLabel(item.callback?.bestTime), lineName, calledBackLabel(item))
  return screenedSubtitle(item, lineName)
}

/**
 * There is no default case on purpose of the types: under strict null checks a new kind without a
 * case fails to compile, as the function must return a string.
 */
function kindSubtitle(item: CallItem, lineName: string): string {
  const { call } = item
  const duration = fmtDuration(call.duration_s)
  switch (item.kind) {
    case 'crisis':
      return crisisSubtitle(call)
    // `||` rather than `??`, so an empty label also ends in "no voicemail".
    case 'missed':
      return dots('Missed', aiTransferLabel(call.ai_transfer), lineName, calledBackLabel(item) || 'no voicemail')
    case 'voicemail':
      return dots('Missed', voicemailLabel(item), lineName, calledBackLabel(item))
    case 'outgoing':
      return dots('You called', lineName, nobodyAnswered(call) ? 'no answer' : duration)
    case 'ai':
      return dots('AI receptionist', aiTransferLabel(call.ai_transfer), lineName, duration)
    case 'forwarded':
      return dots('Forwarded', lineName, duration)
    case 'answered':
    case 'screened':
      return dots(answeredLabel(item), lineName, duration)
  }
}

/** For a call among other things, such as on Today. */
const rowSubtitle = (item: CallItem, lineName: string): string =>
  overridingSubtitle(item, lineName) ?? kindSubtitle(item, lineName)

/** For the Calls page's own list. */
export function callSubtitle(item: CallItem, lineName: string): string {
  const overriding = overridingSubtitle(item, lineName)
  if (overriding) return overriding
  const { call } = item
  // Zero seconds becomes null, so a call with no length is treated like one whose length is
  // unknown.
  const clock = fmtClock(call.duration_s || null)
  switch (item.kind) {
    case 'crisis':
      // How the crisis was handled comes before the call back; the latter shows only when there
      // are no handled words.
      return dots(
        call.screening ? 'Screened' : 'Kivo answered',
        'flagged as a possible crisis',
        handledWords(item) ?? calledBackLabel(item),
      )
    case 'voicemail':
      return dots('Voicemail', lineName, voicemailClock(item), calledBackLabel(item) || doneWords(item))
    case 'outgoing':
      return dots('Outgoing', lineName, nobodyAnswered(call) ? 'no answer' : clock)
    case 'ai':
      return dots('Kivo answered', aiTransferLabel(call.ai_transfer), lineName, clock)
    case 'answered':
      return dots(item.answeredBy ? answeredLabel(item) : 'Incoming', lineName, clock)
    case 'missed':
      // The override was already ruled out above, so this yields the wording by kind. The done
      // words are added only while nobody has called back, so the two never stand side by side.
      return dots(rowSubtitle(item, lineName), !item.calledBack && doneWords(item))
    case 'forwarded':
    case 'screened':
      return rowSubtitle(item, lineName)
  }
}

/** One call in the history with a number. */
export function historyRow(item: CallItem, lineName: string, when: string): { title: string; detail: string } {
  const { call } = item
  const duration = fmtDuration(call.duration_s)
  const detail = dots(when, lineName)
  switch (item.kind) {
    case 'missed':
      return { title: 'Missed call', detail: dots(detail, 'no voicemail', calledBackLabel(item)) }
    case 'voicemail':
      return { title: 'Missed call', detail: dots(detail, voicemailLabel(item), calledBackLabel(item)) }
    case 'outgoing':
      return {
        title: dots('You called', nobodyAnswered(call) ? 'no answer' : duration),
        detail: dots(when, lineName && `from ${lineName}`),
      }
    case 'answered':
      return { title: dots(answeredLabel(item), duration), detail }
    case 'forwarded':
      return { title: dots('Forwarded', duration), detail }
    case 'ai':
      return { title: dots('AI receptionist', duration), detail: dots(detail, aiTransferLabel(call.ai_transfer)) }
    case 'crisis':
      return { title: crisisSubtitle(call), detail }
    case 'screened': {
      // A hang-up counts as the ending only if screening had reached no label. With `caller_left`
      // and no label the lead stands alone; with the label "Sales" the title is that lead followed
      // by "→ Ended", even if the caller left.
      const callerLeft = call.screening?.caller_left && !call.screening.label
      return { title: callerLeft ? screenedLead(call) : `${screenedLead(call)} → Ended`, detail }
    }
  }
}
