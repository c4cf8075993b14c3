/*
 * Builds the messaging icons as the module loads, each from a short name, a label in words and the
 * shared undrawn settings; two of them add mirrorRtl.
 */
import { pathIcon } from './pathIcon.ts'
import { undrawn } from './undrawn.ts'

export const MessageIcon = pathIcon('message', 'Text message', undrawn)
export const MessageCheckIcon = pathIcon('message-check', 'Texting registered', undrawn)
export const MessageGlobeIcon = pathIcon('message-globe', 'Website chat', undrawn)
export const MessageGroupIcon = pathIcon('message-group', 'Group text', undrawn)
export const MessageLockIcon = pathIcon('message-lock', 'Secure chat', undrawn)
export const MessageOffIcon = pathIcon('message-off', 'Texting off', undrawn)
/**
 * The spread makes a new object, so mirrorRtl is set for this icon and the undrawn object that its
 * neighbours use stays unchanged.
 */
export const MessageReplyIcon = pathIcon('message-reply', 'Auto-reply', { ...undrawn, mirrorRtl: true })
export const MessagesIcon = pathIcon('messages', 'Team chat', undrawn)
export const MailIcon = pathIcon('mail', 'Email', undrawn)
export const MailCheckIcon = pathIcon('mail-check', 'Email confirmed', undrawn)
export const MailPlusIcon = pathIcon('mail-plus', 'Subscribe', undrawn)
export const MailStackIcon = pathIcon('mail-stack', 'Mailing list', undrawn)
export const AtSignIcon = pathIcon('at-sign', 'Mention', undrawn)
/**
 * mirrorRtl stands after the spread so that it wins over a value of the same name in undrawn.
 */
export const MegaphoneIcon = pathIcon('megaphone', 'Announcement', { ...undrawn, mirrorRtl: true })
export const BellIcon = pathIcon('bell', 'Notifications', undrawn)
export const SpamIcon = pathIcon('spam', 'Spam', undrawn)
