/*
 * Tells step by step what happened to a call, in one of three ways: a crisis, a screened call, or
 * a call the AI answered. Each branch turns its data into rows for Steps, and the first that fits
 * wins. The last has no test of its own, so it relies on the pane to pass only calls of these
 * sorts.
 */
import type { CallItem } from '#renderer/calls/model/callItems.ts'
import { crisisSteps } from '#renderer/calls/model/crisisLabels.ts'
import { screeningChangeLabel, screeningSteps } from '#renderer/calls/model/screeningLabels.ts'
import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { navigateTo } from '#renderer/frame/shell/navigation.ts'
import { timeLabel } from '#shared/time/day.ts'
import { dots, fmtClock } from '#shared/values/words.ts'
import {
  AiIcon,
  HandHeartIcon,
  PhoneAiIcon,
  PhoneHangupIcon,
  PhoneIncomingIcon,
  PhoneMissedIcon,
  PhoneOutgoingIcon,
  PhoneScreeningIcon,
  SpeakerIcon,
  VoicemailIcon,
} from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'

import { Steps, type StepRow } from './CallPane.tsx'
import { dayAndTime } from './detailWords.ts'

/**
 * Needs an entry for each kind that crisisSteps can give.
 */
const CRISIS_ICON = { ai: AiIcon, flag: HandHeartIcon, call: PhoneOutgoingIcon }

/**
 * The same for the kinds of screeningSteps.
 */
const SCREEN_ICON = {
  screen: PhoneScreeningIcon,
  whisper: SpeakerIcon,
  answered: PhoneIncomingIcon,
  voicemail: VoicemailIcon,
  ended: PhoneHangupIcon,
  missed: PhoneMissedIcon,
}

/** What the service did with the call before anyone here could. */
export function CallSteps({ item, lineName, now }: { item: CallItem; lineName: string; now: number }) {
  const { call } = item
  const when = dayAndTime(call.created_at, now)

  // Comes before screening, so a crisis call that also carries screening data is told as a crisis.
  if (item.kind === 'crisis') {
    // The flag is urgent only until someone has handled the crisis; then it drops to the plain
    // look.
    const tones = { ai: 'ai', flag: item.handled ? undefined : 'urgent', call: undefined } as const
    // The position serves as key, so two steps of one kind don't clash. A step without a time gets
    // an empty sub, which Steps leaves out.
    const rows = crisisSteps(call, lineName).map(({ kind, text, at }, key): StepRow => ({
      key,
      icon: CRISIS_ICON[kind],
      title: text,
      sub: at ? timeLabel(at) : '',
      tone: tones[kind],
    }))
    return <Steps heading="What happened" rows={rows} />
  }

  if (call.screening) {
    // Here the kind is the key, so each kind may appear only once among the steps.
    const rows = screeningSteps(item, lineName, when).map(({ kind, title, sub }) => ({
      key: kind,
      icon: SCREEN_ICON[kind],
      title,
      sub,
    }))
    const foot = (
      <p className="kivo-text-quiet kivo-call-detail__note">
        {call.screening.mode !== 'basic' && <span>Only your team sees screening labels.</span>}
        {/* The line-only build has no settings of it. */}
        {kivoConfig.practiceScope && (
          <LinkButton onClick={() => navigateTo(`/lines/${encodeURIComponent(call.line_id)}?screening=1`)}>
            {screeningChangeLabel(item)}
          </LinkButton>
        )}
      </p>
    )
    return <Steps heading="What happened" rows={rows} foot={foot} />
  }

  // A duration of 0 is passed on as null, so it isn't handed over as a real length of zero.
  const title = dots(lineName ? `Answered on ${lineName}` : 'Answered', fmtClock(call.duration_s || null))
  return <Steps heading="What Kivo did" rows={[{ key: 'ai', icon: PhoneAiIcon, tone: 'ai', title, sub: when }]} />
}
