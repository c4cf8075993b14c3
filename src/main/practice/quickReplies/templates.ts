/*
 * Holds the starter replies in their current and former wording, and the comparisons that
 * recognise them. The store seeds from the current wording and finds rows to update by the former.
 * The comparisons ignore space around label and body, but not a difference in case or punctuation.
 */
import { IN_CRISIS } from '#shared/lines/lineSettings.ts'
import type { QuickReplyWords } from '#shared/messages/quickReplies.ts'

/** What a computer offers before it has heard from the practice. `old` is the wording that earlier versions seeded. */
export const TEMPLATES: (QuickReplyWords & { old: QuickReplyWords })[] = [
  {
    label: 'Got your message',
    body: 'Thanks for your message. We’ll get back to you today.',
    old: { label: 'Calling back', body: "I'm with a client right now. I'll call you back within the hour." },
  },
  {
    label: 'Please call us',
    body: 'We tried to reach you. Please call us back when you have a moment.',
    old: { label: 'See you soon', body: 'Looking forward to seeing you at your appointment!' },
  },
  {
    label: 'Confirmed',
    body: 'You’re all set. See you at your visit.',
    old: { label: 'Confirmed', body: 'Your appointment is confirmed. See you then!' },
  },
  {
    label: 'Running behind',
    body: 'We’re running a few minutes behind today. Thanks for your patience.',
    old: { label: 'Running late', body: "I'm running about 10 minutes behind. I apologize for the delay." },
  },
  {
    label: 'Office closed',
    body: `Our office is closed right now. We’ll reply when we open. ${IN_CRISIS}`,
    old: { label: 'Office closed', body: 'Our office is currently closed. We will respond during business hours.' },
  },
]

/**
 * Builds a new object with just label and body, so an id on the given reply isn't carried along.
 */
export const trimmed = ({ label, body }: QuickReplyWords): QuickReplyWords => ({
  label: label.trim(),
  body: body.trim(),
})

export const sameReply = (one: QuickReplyWords, other: QuickReplyWords): boolean =>
  one.label.trim() === other.label.trim() && one.body.trim() === other.body.trim()

/**
 * Label and body must come from the same wording: 'Calling back' with the current body of 'Got
 * your message' doesn't count.
 */
export const isSeeded = (reply: QuickReplyWords): boolean =>
  TEMPLATES.some((template) => sameReply(reply, template) || sameReply(reply, template.old))
