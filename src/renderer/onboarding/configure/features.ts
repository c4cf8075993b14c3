/*
 * Holds the list of features that can be configured and works out from stored records which are
 * already set up. The keys and their type derive from the list, and progress is counted over the
 * line's own features, with practice information treated apart.
 */
import { listOf, recordOf } from '#shared/values/read.ts'
import {
  AiIcon,
  BuildingIcon,
  MessageReplyIcon,
  MusicIcon,
  PhoneForwardedIcon,
  PhoneMissedIcon,
  VoicemailIcon,
} from '#ui/icons/icons.ts'

import type { StoredRecords } from './useLineRecords.ts'

/**
 * The order here is also the order of the keys that setUpFeatures returns. The const assertion
 * keeps each key literal, so a new entry won't compile until setUpFeatures has a rule for it.
 */
export const FEATURES = [
  {
    key: 'practice_info',
    title: 'Practice Information',
    description: 'Your hours, address, services and insurance. The features below use them.',
    Icon: BuildingIcon,
    recommended: false,
  },
  {
    key: 'voicemail',
    title: 'Voicemail',
    description: 'What callers hear when nobody answers',
    Icon: VoicemailIcon,
    recommended: true,
  },
  {
    key: 'call_routing',
    title: 'Call Routing',
    description: 'Where calls go during and outside business hours',
    Icon: PhoneForwardedIcon,
    recommended: true,
  },
  {
    key: 'auto_reply',
    title: 'Auto-Reply',
    description: 'Answers texts at once or after hours',
    Icon: MessageReplyIcon,
    recommended: false,
  },
  {
    key: 'missed_call_text',
    title: 'Missed-Call Text',
    description: 'Texts callers whom you couldn’t answer',
    Icon: PhoneMissedIcon,
    recommended: false,
  },
  {
    key: 'ai_receptionist',
    title: 'AI Receptionist',
    description: 'Answers the calls that Call Routing sends it',
    Icon: AiIcon,
    recommended: false,
  },
  {
    key: 'hold_music',
    title: 'Ringback Music',
    description: 'What callers hear while your line rings',
    Icon: MusicIcon,
    recommended: false,
  },
] as const

export type FeatureKey = (typeof FEATURES)[number]['key']
export type CardStatus = 'pending' | 'configuring' | 'completed' | 'skipped'

/** The practice's information is shared, so it isn't one of the line's own features. */
export const LINE_FEATURE_KEYS = FEATURES.map(({ key }) => key).filter((key) => key !== 'practice_info')

/** What the line already has. A record that couldn't be read counts as nothing set up. */
export function setUpFeatures({ settings, rule, replies, missedCall, assistant }: StoredRecords): FeatureKey[] {
  // Voicemail that was switched off still counts as set up, since false is a stored choice; the
  // features judged by their enabled flag need an explicit true.
  const hasVoicemail = settings?.voicemail_enabled !== undefined
  // Practice information has no flag, so any one trace is enough: a voicemail choice, a routing
  // schedule or hours the assistant knows.
  const found: Record<FeatureKey, boolean> = {
    practice_info: hasVoicemail || listOf(rule?.schedule).length > 0 || !!recordOf(assistant?.knowledge_base).hours,
    voicemail: hasVoicemail,
    call_routing: !!rule?.default_mode,
    auto_reply: replies?.enabled === true,
    missed_call_text: missedCall?.enabled === true,
    ai_receptionist: assistant?.enabled === true,
    hold_music: recordOf(settings?.hold_music).enabled === true,
  }
  return FEATURES.map(({ key }) => key).filter((key) => found[key])
}

/**
 * With two of the six line features completed, one skipped and three pending, this gives total 6,
 * configured 2, resolved 3 and allResolved false.
 */
export function progressOf(statuses: Record<FeatureKey, CardStatus>) {
  const own = LINE_FEATURE_KEYS.map((key) => statuses[key])
  const configured = own.filter((status) => status === 'completed').length
  const resolved = configured + own.filter((status) => status === 'skipped').length
  // Practice information may stay pending or skipped, but an open form there still holds the step
  // back.
  const allResolved = resolved === own.length && statuses.practice_info !== 'configuring'
  return { total: own.length, configured, resolved, allResolved }
}
