/*
 * Tells how a call was screened: a subtitle for lists, the steps for a timeline, and the label
 * that leads to the matching setting. There are two modes with different signs of a result: in
 * basic mode the caller passed if the action is "ring", otherwise a label shows that the caller
 * was placed. The lead says how screening went, and the subtitle and the steps then add what
 * became of the call according to its kind.
 */
import type { CallHistoryRow } from '#shared/calls/callHistory.ts'
import { DEFAULT_CATEGORIES, type CallScreening } from '#shared/calls/callScreening.ts'
import { dots, plural } from '#shared/values/words.ts'

import type { CallItem } from './callItems.ts'
import { answeredLabel, calledBackLabel, fmtDuration, voicemailClock, voicemailLabel } from './callLabels.ts'

const BASIC = 'Screened (basic)'
const BASIC_NO_RESPONSE = 'Screened (basic) → Voicemail (no response)'
const BASIC_CALLER_LEFT = 'Screened (basic) · Caller hung up'
const BEFORE_THE_AI_KNEW = 'Before the AI could tell who it was'

export interface ScreeningStep {
  kind: 'screen' | 'whisper' | 'answered' | 'voicemail' | 'ended' | 'missed'
  title: string
  sub: string
}

/**
 * In basic mode, whatever isn't "ring" counts as not passing the prompt. A call without a
 * screening record gives false.
 */
const failedBasicPrompt = (screening: CallScreening | null) =>
  screening?.mode === 'basic' && screening.action !== 'ring'

/** The caller hung up before screening had a result. */
const leftEarly = (screening: CallScreening | null) =>
  !!screening?.caller_left && (screening.mode === 'basic' ? screening.action !== 'ring' : !screening.label)

export function screenedLead({ screening }: CallHistoryRow): string {
  // A label wins over a hang-up, so a caller who left after being placed is still shown by label.
  // A missing record also comes through here and gives plain "Screened".
  if (screening?.mode !== 'basic')
    return dots('Screened', screening?.label ?? (screening?.caller_left && 'Caller hung up'))
  if (screening.action !== 'ring') return screening.caller_left ? BASIC_CALLER_LEFT : BASIC
  return screening.method === 'say_name' ? 'Screened (basic) · Said their name' : 'Screened (basic) · Pressed 1'
}

/** The lead, or what became of a caller who didn't answer the basic prompt. */
const screeningTitle = (call: CallHistoryRow) =>
  failedBasicPrompt(call.screening) && !call.screening?.caller_left ? BASIC_NO_RESPONSE : screenedLead(call)

/**
 * The default category's own name comes first, found by id; the label serves for an id that isn't
 * among the defaults.
 */
function screeningCategoryName({ category_id, label }: CallScreening): string {
  return DEFAULT_CATEGORIES.find(({ id }) => id === category_id)?.name ?? label ?? 'this category'
}

/** Null when screening has nothing to say about the call. */
export function screenedSubtitle(item: CallItem, lineName: string): string | null {
  const { call, kind } = item
  const { screening } = call
  if (kind === 'crisis' || kind === 'outgoing') return null
  // Asked before the record is looked at, so a call still being screened isn't given an outcome.
  if (call.outcome === 'screening') return dots('Screening now', lineName)
  // A call that was screened out goes on even without a record, and its lead is then plain
  // "Screened".
  if (!screening && call.outcome !== 'screened_out') return null
  // Here the title already holds the ending, so the kind isn't added. A basic call with action
  // "voicemail" whose caller stayed reads "Screened (basic) → Voicemail (no response)".
  if (failedBasicPrompt(screening) || (screening?.caller_left && !screening.label))
    return dots(screeningTitle(call), calledBackLabel(item))

  const lead = screenedLead(call)
  switch (kind) {
    case 'screened':
      return `${lead} → Ended`
    case 'voicemail':
      return `${lead} → ${voicemailLabel(item)}`
    case 'answered':
      return dots(lead, answeredLabel(item))
    case 'missed':
      return dots(lead, 'Missed', calledBackLabel(item) || 'no voicemail')
    case 'ai':
      return dots(lead, 'AI receptionist', lineName)
    case 'forwarded':
      return dots(lead, 'Forwarded', lineName)
  }
}

function settingWords(screening: CallScreening): string {
  if (screening.mode === 'basic') return 'They didn’t answer the prompt'
  if (screening.action === 'unclear') return 'Your setting for when it can’t tell'
  return `Your setting for ${screeningCategoryName(screening)}`
}

/**
 * The order matters: an answered call is settled first, and an early hang-up comes before
 * voicemail and the other kinds, so that it isn't put down to a setting the caller never reached.
 */
function stepsAfterScreening(item: CallItem, screening: CallScreening, place: string): ScreeningStep[] {
  const hungUp = (sub: string): ScreeningStep[] => [{ kind: 'ended', title: 'The caller hung up', sub }]
  if (item.kind === 'answered') {
    const sub = `${item.answeredBy ?? 'They'} heard it before the call connected`
    // The whisper gets a step only if it has text, and stands before the answer because it was
    // heard first.
    const whisper: ScreeningStep[] = screening.whisper
      ? [{ kind: 'whisper', title: `Whisper: “${screening.whisper}”`, sub }]
      : []
    return [
      ...whisper,
      { kind: 'answered', title: dots(answeredLabel(item), fmtDuration(item.call.duration_s)), sub: place },
    ]
  }
  if (leftEarly(screening)) return hungUp(screening.mode === 'basic' ? 'During the prompt' : BEFORE_THE_AI_KNEW)
  if (item.kind === 'voicemail')
    return [{ kind: 'voicemail', title: dots('Sent to voicemail', voicemailClock(item)), sub: settingWords(screening) }]
  if (item.kind === 'screened')
    return screening.caller_left
      ? hungUp(BEFORE_THE_AI_KNEW)
      : [{ kind: 'ended', title: 'Call ended', sub: settingWords(screening) }]
  // The remaining kinds, such as "ai" or "forwarded", add nothing after the screening step.
  if (item.kind !== 'missed') return []
  // A missed call whose action was "voicemail" did go to voicemail, but no message came of it.
  const title = screening.action === 'voicemail' ? 'Sent to voicemail · no message' : 'Nobody answered'
  return [{ kind: 'missed', title, sub: dots(place, calledBackLabel(item)) }]
}

export function screeningSteps(item: CallItem, lineName: string, when: string): ScreeningStep[] {
  const { screening } = item.call
  if (!screening) return []
  const place = dots(when, lineName)
  // Zero seconds, like a missing time, leaves the duration out.
  const took = screening.seconds ? `took ${plural(screening.seconds, 'second')}` : ''
  return [
    { kind: 'screen', title: screeningTitle(item.call), sub: dots(place, took) },
    ...stepsAfterScreening(item, screening, place),
  ]
}

export function screeningChangeLabel({ kind, call: { screening } }: CallItem): string {
  // Only a category's own action can be changed by category, so basic mode is ruled out. A missed
  // call with action "ring" was let through, and gets the general label as well.
  const turnedAway = screening?.mode !== 'basic' && (screening?.action === 'voicemail' || screening?.action === 'end')
  return turnedAway && (kind === 'voicemail' || kind === 'screened' || kind === 'missed')
    ? `Change what ${screeningCategoryName(screening)} do`
    : 'Change Call screening'
}
