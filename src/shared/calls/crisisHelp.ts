/** For spoken greetings. The digits are spaced so that a voice reads them one by one. */
export const EMERGENCY_VOICE_SENTENCE =
  'If this is an emergency, hang up and call 9 1 1, or call or text 9 8 8 for the Suicide and Crisis Lifeline.'

/** Ends what a visitor or caller reads first. */
export const EMERGENCY_TEXT_SENTENCE =
  'If this is an emergency, call 911. If you are in crisis, call or text 988, the Suicide & Crisis Lifeline, at any hour.'

/** What a screened caller hears before voicemail, and before the call ends. The service speaks both. */
export const SCREENING_VOICEMAIL_TEXT = `I’ll take you to voicemail, so please leave a message. ${EMERGENCY_TEXT_SENTENCE}`
export const SCREENING_GOODBYE_TEXT = 'Thanks for calling. Goodbye.'

/** Stands beside every question about suicide that a client answers. */
export const CRISIS_HELP =
  'If you might hurt yourself or feel unsafe, don’t wait for us: call or text 988, the Suicide & Crisis Lifeline, at any hour. In immediate danger, call 911. Nobody may read this form today.'
