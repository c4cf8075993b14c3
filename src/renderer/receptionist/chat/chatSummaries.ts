/*
 * Turns a chat's settings into one short line per part, reading position, after-hours and booking
 * through the same helpers that supply their defaults, so an unset value shows as what it counts
 * as. The weekly count looks back seven times 24 hours from now rather than to the start of a
 * calendar week, and a date that can't be parsed isn't counted.
 */
import type { ChatWidgetConfig } from '#shared/messages/webChat.ts'
// One line for each closed part of the setup, and the chat's week in numbers.
import { DAY_MS } from '#shared/time/day.ts'
import { dots } from '#shared/values/words.ts'

import { positionOf } from './chatLook.ts'
import { afterHoursOf, bookingOf } from './closedHours.ts'

/**
 * Keyed by what `bookingOf` returns.
 */
const BOOKING_WORDS = { off: 'no booking', chat: 'book in the chat', page: 'book on your booking page' }

/**
 * Texts of spaces only count as missing, because they are trimmed first.
 */
export const summaries = (config: ChatWidgetConfig) => ({
  conversation: dots(
    config.greeting?.trim() ? 'First message' : 'No first message',
    config.consent_text?.trim() ? 'notice before chatting' : 'no notice',
    `ask for name: ${config.require_name ? 'on' : 'off'}`,
  ),
  look: dots(
    config.logo_url ? 'Logo and colour' : 'Colour',
    `bubble ${positionOf(config).label.toLowerCase()}`,
    !!config.teaser_text?.trim() && 'teaser',
  ),
  closed: dots(
    afterHoursOf(config) === 'close' ? 'Closed until you open' : 'Keeps answering after hours',
    config.contact_form_enabled ? 'leave a message' : 'no messages',
    BOOKING_WORDS[bookingOf(config)],
  ),
  install: 'The code for your website · help for Squarespace, Wix, WordPress',
})

/** How many were created within the last seven days. */
export const chatsThisWeek = (rows: readonly { created_at: string }[], now = Date.now()): number =>
  rows.filter(({ created_at }) => now - Date.parse(created_at) <= 7 * DAY_MS).length
