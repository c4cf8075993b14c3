/** For a setting: its request is repeated once, and its page reads again if both answers are lost. */
export const MAYBE_SAVED = { UNKNOWN: 'That may have been saved.' }
