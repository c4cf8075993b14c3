/** For spoken greetings. The digits are spaced so that a voice reads them one by one. */
export const EMERGENCY_VOICE_SENTENCE =
  'If this is an emergency, hang up and call 9 1 1, or call or text 9 8 8 for the Suicide and Crisis Lifeline.'
