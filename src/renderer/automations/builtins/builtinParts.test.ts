/*
 * Checks how mergeBuiltinChange joins one person's change of times or channels with what the
 * service holds by then. Each row sets a change and the newest settings against the same `shown`
 * state, and `sends` holds the part of the result that matters.
 */
import { expect, test } from 'vitest'

import type { BuiltinAutomation, BuiltinChange } from '#shared/email/emailAutomations.ts'

import { mergeBuiltinChange } from './builtinParts.ts'

/**
 * The cast lets the rows leave out the fields that the merge doesn't read.
 */
const withSettings = (settings: BuiltinAutomation['settings']) =>
  ({ channels: { email: true, sms: true }, timing: {}, settings }) as BuiltinAutomation

/**
 * What the person saw in each row. In the third row they turned sms on and left email as it was,
 * so email follows the newest value, false.
 */
const shown = withSettings({ hours_before: [48, 24], channels: { email: true, sms: false } })

test.each<{ why: string; change: BuiltinChange; newest: BuiltinAutomation['settings']; sends: object }>([
  {
    why: 'a colleague’s new time stays beside one’s own',
    change: { key: 'appointment_emails', hours_before: [48, 24, 1] },
    newest: { hours_before: [24, 2] },
    sends: { hours_before: [24, 2, 1] },
  },
  {
    why: 'one time always remains',
    change: { key: 'appointment_emails', hours_before: [24] },
    newest: { hours_before: [48] },
    sends: { hours_before: [24] },
  },
  {
    why: 'a channel that a colleague turned off stays off',
    change: { key: 'welcome_packet', channels: { email: true, sms: true } },
    newest: { channels: { email: false, sms: true } },
    sends: { channels: { email: false, sms: true } },
  },
  {
    why: 'turning the forms reminder on always turns its channel on',
    change: { key: 'forms_reminder', enabled: true, channels: { email: true } },
    newest: { channels: { email: false } },
    sends: { channels: { email: true } },
  },
])('$why', ({ change, newest, sends }) => {
  // Spreading the change first also checks that its other fields, such as enabled, come through
  // unaltered.
  expect(mergeBuiltinChange(change, shown, withSettings(newest))).toEqual({ ...change, ...sends })
})
