// How private each kind of chat is.

export const TEXTS_NOT_ENCRYPTED = 'not encrypted'
export const SECURE_TOP_NOTE = 'Messages here are encrypted'
export const SECURE_FOOTER = 'Encrypted with your practice’s keys.'
export const TEAM_FOOTER = 'Only people in your practice see this.'
