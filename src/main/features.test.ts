/*
 * Checks how the application is wired together: what registers itself, which hooks are bound and
 * whether the channels are answered. Importing features.ts is what brings the registrations about,
 * so the tests only look at the result and start nothing themselves. They share that module state,
 * and the last test closes registration for good, so it has to stay at the end.
 */
import { expect, test } from 'vitest'

import * as hooks from './core/lateBound.ts'
import { closeRegistration, registrations } from './core/wiring.ts'
import { handlerTables } from './features.ts'
import { unansweredChannels } from './ipc/registerIpcHandlers.ts'
import { onSignal } from './lines/signal/signalRegistry.ts'

// A lost registration breaks nothing at once: calls just stop ringing, or keys stay in memory after sign-out.
const REGISTERED = `
feed ai_call_transcript
feed call_log
feed callback_request
feed contact_card
feed contact_delete
feed recording
feed sms_message
feed voicemail
feed voicemail_transcript
line sync after: outbound_calls_merge_failed
line sync after: secure_chat_catch_up_failed
line sync after: texts_settle_failed
line sync before: contacts_push_failed
line sync before: line_key_updates_check_failed
line sync beside: address_keys_sync_failed
line sync beside: practice_key_sync_failed
line sync last: contacts_push_failed
line sync last: forms_inbox_sync_all_failed
line sync last: team_chat_sync_failed
keys opened, inbox: forms_inbox_retry_failed
keys opened, practice: contacts_reconcile_failed
keys opened, practice: fax_contact_event_failed
keys opened, practice: fax_event_failed
keys opened, practice: practice_key_sync_failed
keys opened, practice: team_chat_sync_failed
session leaving: client journeys
session leaving: contact cards
session leaving: emergency reports
session leaving: queued texts
session leaving: step-up proof key
session leaving: the call
session left: call identities
session left: conversation changes
session left: held-back calls
session left: link previews
session left: backup check
session left: member names
session left: notices
session left: open dialogs
session left: payment links
session left: practice place
session left: unsettled requests
session left: damaged texts
session left: texts from elsewhere
signal ai_call_transcript
signal blocked_numbers
signal call_done
signal call_event
signal call_log
signal call_settings
signal callback_request
signal crisis_handled
signal device_linked_by_recovery
signal device_linked_no_approver
signal email_address_rotation_required
signal email_address_wrap_pending
signal emergency_alert
signal fax
signal fax_contact
signal form_submission
signal link_request_decided
signal link_request_expired
signal mailing_list_signup
signal opened: call logins
signal opened: emergency reports
signal opened: queued texts
signal opened: screens
signal opened: signal work
signal payment_request
signal payments
signal people
signal port_out
signal practice_todos_changed
signal quick_replies
signal recording
signal scheduling_waitlist
signal secure-chat:message
signal secure-chat:read
signal secure-chat:session-closed
signal secure-chat:session-joined
signal sms_message
signal team_message
signal team_message_deleted
signal voicemail
signal voicemail_transcript
signal website_chat
`

test('the application registers every feed processor, signal listener and session-end step', () => {
  // The list above is grouped for reading and isn't fully in order, so it is sorted here. The
  // registrations aren't sorted in this test, and toEqual compares position by position, so
  // registrations() has to return them in the same order. A new feed, signal or session step
  // therefore needs its line above, or this test fails.
  const expected = REGISTERED.trim().split('\n').toSorted()
  // Hooks are left out because the next test derives their names from the module itself.
  expect(registrations().filter((name) => !name.startsWith('hook '))).toEqual(expected)
})

test('every hook is bound', () => {
  // Each export of lateBound.ts counts as a hook here, so a helper exported from there would be
  // reported as unbound. Comparing with an empty list makes a failure show the missing names.
  expect(Object.keys(hooks).filter((name) => !registrations().includes(`hook ${name}`))).toEqual([])
})

test('every channel has one handler', () => {
  // A handler table may leave a channel to another one, as faxHandlers does with
  // FAX_SUBMISSION_PDF; this is where a channel that no table took up comes to light.
  expect(unansweredChannels(handlerTables)).toEqual([])
})

test('binding a hook twice, or registering after the start, throws', () => {
  // Loading the features has already bound this hook, so a single further bind is enough to throw.
  expect(() => hooks.wipeKeyScopes.bind(async () => {})).toThrow('already bound')
  closeRegistration()
  // The message matters: 'fax' is registered already, and 'after the start' shows that the closed
  // registration is what refused it.
  expect(() => onSignal('fax', {})).toThrow('after the start')
})
