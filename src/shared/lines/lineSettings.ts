// The records that a line keeps at the service, with their defaults.
import { EMERGENCY_VOICE_SENTENCE } from '#shared/calls/crisisHelp.ts'

export const DEFAULT_RING_SECONDS = 25

export const DEFAULT_VOICE = 'Telnyx.Qwen3TTS.81a3773a-d5ee-47df-9d7a-7d2d0a45bbd4'

/** The voices that can read a voicemail greeting, by the provider's ids. */
export const VOICE_TIERS = [
  {
    tierLabel: 'Kivo voices',
    voices: [
      { id: DEFAULT_VOICE, label: 'Eve', description: 'Warm, professional', gender: 'female' },
      {
        id: 'Telnyx.Qwen3TTS.b7592962-0c92-4597-90cc-18ecc63da6f0',
        label: 'Adam',
        description: 'Calm, reassuring',
        gender: 'male',
      },
    ],
  },
  {
    tierLabel: 'Ultra HD',
    voices: [
      {
        id: 'Telnyx.Ultra.1242fb95-7ddd-44ac-8a05-9e8a22a6137d',
        label: 'Cindy',
        description: 'Ultra HD',
        gender: 'female',
      },
      {
        id: 'Telnyx.Ultra.00967b2f-88a6-4a31-8153-110a92134b9f',
        label: 'Asher',
        description: 'Ultra HD',
        gender: 'male',
      },
      {
        id: 'Telnyx.Ultra.00a77add-48d5-4ef6-8157-71e5437b282d',
        label: 'Callie',
        description: 'Ultra HD',
        gender: 'female',
      },
    ],
  },
  {
    tierLabel: 'Natural HD',
    voices: [
      { id: 'Telnyx.NaturalHD.astra', label: 'Astra', description: 'Natural HD', gender: 'female' },
      { id: 'Telnyx.NaturalHD.albion', label: 'Albion', description: 'Natural HD', gender: 'male' },
      { id: 'Telnyx.NaturalHD.luna', label: 'Luna', description: 'Natural HD', gender: 'female' },
    ],
  },
]

/** The greeting of a line whose own greeting is empty. */
export const STANDARD = `Thank you for calling. ${EMERGENCY_VOICE_SENTENCE} Otherwise, please leave a message after the tone and we will get back to you as soon as possible.`

/** How long a line rings before voicemail answers, in seconds. */
export const RING_OPTIONS = [15, 20, 25, 30, 45, 60].map((value) => ({ value, label: `${value} seconds` }))

export const greetingTemplates = (practiceName: string) => [
  { label: 'Standard', value: STANDARD.replace('calling.', () => `calling ${practiceName}.`) },
  {
    label: 'After hours',
    value: `You have reached ${practiceName} outside of business hours. ${EMERGENCY_VOICE_SENTENCE} Otherwise, please leave your name, number, and a brief message and we will return your call on the next business day.`,
  },
  {
    label: 'Friendly',
    value: `Hi there! You've reached ${practiceName}. We are sorry we missed your call. ${EMERGENCY_VOICE_SENTENCE} Otherwise, please leave us a message and we will call you back shortly. Thank you!`,
  },
  {
    label: 'Clinical',
    value: `Thank you for calling ${practiceName}. We are currently unavailable. ${EMERGENCY_VOICE_SENTENCE} Otherwise, please leave your name, callback number, and a brief message.`,
  },
  { label: 'Custom', value: '' },
]

export interface HourSlot {
  days: string[]
  start_time: string
  end_time: string
}

export interface CustomRule {
  name: string
  enabled: boolean
  message: string
  trigger: 'always' | 'keyword' | 'first_message'
  keywords?: string[]
}

export interface AutoReplyRules {
  /** The master switch: while it is off, none of the replies is sent. */
  enabled: boolean
  acknowledgment: { enabled: boolean; message: string }
  /** Without slots in `schedule`, the practice's hours apply. */
  after_hours: { enabled: boolean; message: string; schedule?: HourSlot[] }
  /** The times are ISO 8601, or empty. */
  out_of_office: { enabled: boolean; message: string; starts_at: string; ends_at: string }
  custom_rules: CustomRule[]
  cooldown_minutes: number
}

export interface MissedCallText {
  enabled: boolean
  message: string
  /** Sent instead during quiet hours; empty for the default. */
  after_hours_message?: string
  cooldown_minutes: number
}

/** The longest text that answers by itself. */
export const AUTO_TEXT_MAX = 1600
export const DEFAULT_COOLDOWN_MINUTES = 60

/** Short, and without characters that would make two texts of one. */
export const IN_CRISIS = 'In a crisis, call or text 988. In an emergency, call 911.'

/** Whoever writes at night may be in a crisis, and has nobody else to tell them. */
export const DEFAULT_REPLIES = {
  missed: 'Sorry we missed your call! Text us here, or we will call you back as soon as we can.',
  closed: `Our office is currently closed. We will respond during business hours. ${IN_CRISIS}`,
  away: `We are away and will reply when we are back. ${IN_CRISIS}`,
  every: `Thank you for your message. We will get back to you as soon as we can. ${IN_CRISIS}`,
  quiet: `{practice}: we are closed now and will get back to you when we open. ${IN_CRISIS} Reply STOP to opt out.`,
}

/** What the service sends during quiet hours while the line has no text of its own. */
export const DEFAULT_AFTER_HOURS_TEXT =
  "Thanks for calling {practice}. We're closed right now - we'll get back to you in the morning. Reply STOP to opt out."

/** "Save" is refused with this while a reply that is switched on has no words. */
export const WORDLESS = 'Write what clients read in each reply that is on.'

export const isWordless = (reply: { enabled: boolean; message?: string }): boolean =>
  reply.enabled && !reply.message?.trim()

/** Whoever calls at night gets the number of the crisis line, unless the practice has words of its own. */
export const withQuietWords = (text: MissedCallText): MissedCallText =>
  text.enabled ? { ...text, after_hours_message: text.after_hours_message?.trim() || DEFAULT_REPLIES.quiet } : text

export interface HoldMusic {
  enabled: boolean
  audio_url: string
  /** Only for a built-in track. */
  track_id?: string | undefined
}

export const TRACKS = [
  { id: 'happy-acoustic', name: 'Happy Acoustic', description: 'Light and cheerful guitar' },
  { id: 'motivational-piano', name: 'Motivational Piano', description: 'Uplifting piano melody' },
  { id: 'on-hold-happy', name: 'On Hold (Happy)', description: 'Classic feel-good hold music' },
  { id: 'be-happy', name: 'Be Happy', description: 'Bright and optimistic' },
  { id: 'happy-inspiration', name: 'Happy Inspiration', description: 'Warm and inspiring' },
  { id: 'hawaiian', name: 'Hawaiian', description: 'Relaxed tropical vibes' },
  { id: 'inspiring-cinematic', name: 'Inspiring Cinematic', description: 'Dramatic and uplifting' },
  { id: 'happy-120', name: 'Happy 120', description: 'Upbeat and energetic' },
]

/** The longest greeting of a voicemail box. */
export const GREETING_MAX = 500

export interface CallRecording {
  enabled: boolean
  consent_message: string
}

export const DEFAULT_RECORDING_NOTICE = 'This call may be recorded. By staying on the line, you agree to the recording.'
export const RECORDING_NOTICE_MAX = 300
/** In English, Spanish or French. */
const MENTIONS_RECORDING = /record|grab|enregistr/i

export function recordingNoticeProblem(text: string): string | null {
  const notice = text.trim()
  if (!notice) return "The notice can't be empty: callers must hear that the call is recorded."
  if (notice.length > RECORDING_NOTICE_MAX) return `Keep the notice under ${RECORDING_NOTICE_MAX} characters.`
  return MENTIONS_RECORDING.test(notice) ? null : 'The notice must say the call is recorded.'
}
