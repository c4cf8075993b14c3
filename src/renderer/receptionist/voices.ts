import { spokenUrl } from '#renderer/lines/spokenUrl.ts'

export const AI_VOICES = [
  { id: 'eve', label: 'Eve', tone: 'Warm', telnyx: 'Telnyx.Ultra.f786b574-daa5-4673-aa0c-cbe3e8534c02' },
  { id: 'adam', label: 'Adam', tone: 'Calm', telnyx: 'Telnyx.Ultra.1df0b2fe-acb0-4484-8f32-9e231d9e7a90' },
] as const

export type AiVoice = (typeof AI_VOICES)[number]

/** The voice of a stored value. Older records name a gender. */
export const voiceOf = (stored: unknown): AiVoice => AI_VOICES[stored === 'adam' || stored === 'male' ? 1 : 0]

const SAMPLE = 'Hello, thank you for calling. I’m the practice’s AI assistant. How can I help you today?'

/** The same sentence in each voice, so that they can be compared. */
export const voiceSample = ({ telnyx }: AiVoice): Promise<string> => spokenUrl(telnyx, SAMPLE)
