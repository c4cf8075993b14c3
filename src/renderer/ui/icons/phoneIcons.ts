/*
 * Builds the icons for calls, voicemail and numbers through pathIcon, which turns an id such as
 * phone-ai into the name PhoneAiIcon. The paths are the same throughout; some icons also set
 * mirrorRtl, which pathIcon hands on untouched to createKivoIcon.
 */
import { pathIcon } from './pathIcon.ts'
import { undrawn } from './undrawn.ts'

export const PhoneIcon = pathIcon('phone', 'Phone / call', undrawn)
export const PhoneAiIcon = pathIcon('phone-ai', 'AI receptionist', undrawn)
export const PhoneCallbackIcon = pathIcon('phone-callback', 'Call back', undrawn)
/**
 * The spread makes a new object for the flag. Setting it on the shared one would mark the other
 * icons as well.
 */
export const PhoneForwardedIcon = pathIcon('phone-forwarded', 'Forwarded call', { ...undrawn, mirrorRtl: true })
export const PhoneHangupIcon = pathIcon('phone-hangup', 'Hang up', undrawn)
export const PhoneIncomingIcon = pathIcon('phone-incoming', 'Incoming call', { ...undrawn, mirrorRtl: true })
export const PhoneLineIcon = pathIcon('phone-line', 'Phone line', undrawn)
export const PhoneMissedIcon = pathIcon('phone-missed', 'Missed call', undrawn)
export const PhoneOutgoingIcon = pathIcon('phone-outgoing', 'Outgoing call', { ...undrawn, mirrorRtl: true })
export const PhoneScreeningIcon = pathIcon('phone-screening', 'Call screening', undrawn)
export const PhoneTransferIcon = pathIcon('phone-transfer', 'Transfer call', undrawn)
export const VoicemailIcon = pathIcon('voicemail', 'Voicemail', undrawn)
export const MissedVoicemailIcon = pathIcon('missed-voicemail', 'Missed call with voicemail', undrawn)
/**
 * Flagged like the forwarded, incoming and outgoing calls, while hash-plus goes without.
 */
export const HashArrowIcon = pathIcon('hash-arrow', 'Keep my number', { ...undrawn, mirrorRtl: true })
export const HashPlusIcon = pathIcon('hash-plus', 'New number', undrawn)
export const SirenIcon = pathIcon('siren', 'Emergency (911)', undrawn)
