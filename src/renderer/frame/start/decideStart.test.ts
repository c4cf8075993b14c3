/*
 * Checks which screen decideStart picks, by handing it a fake StartCalls in place of the real
 * bridge. callsThat lays a row's answers over ANSWERS, so a row names only what differs from a
 * start that leads straight to the shell. An Error as an answer plays an outage or a value that
 * can't be read. The table compares the screen and ringOnly, and the last test looks at a request
 * that the result doesn't show.
 */
import { expect, test, vi } from 'vitest'

import type { SessionContext } from '#shared/account/session.ts'

import { decideStart } from './decideStart.ts'
import type { StartCalls } from './startCalls.ts'

/**
 * There is no practice_role here, and decideOpened lets a person without one order numbers. That
 * is why the line-only rows can reach onboarding, while the clinician row has to add a role.
 */
const session: SessionContext = {
  user_email: 'dana@example.com',
  practice_id: 'willow',
  practice_name: 'Willow',
  products: [],
  baa_status: 'active',
  session_expires_at: null,
}
/**
 * With required and practiceRequired both false, decideOpened passes on to the key recovery. The
 * reason counts only once required is true: 'invited' then opens the shell, and another reason
 * leads to link_approval.
 */
const approval = {
  required: false,
  reason: 'other_device',
  why: null,
  recoveryRequired: false,
  practiceRequired: false,
}
/**
 * The null role reaches the picker as an empty string, which the practice_selection row expects.
 */
const membership = { practice_id: 'willow', name: 'Willow', brand_color: null, role: null }
/**
 * wizardDone looks only at whether completed_at is truthy, so the exact day and the step index
 * don't matter.
 */
const wizardDone = { tours: { onboarding_wizard: { completed_at: Date.UTC(2026, 0, 2), last_step_index: 3 } } }

/** The defaults: a person with open keys who goes straight to the shell. */
const ANSWERS = {
  practiceScope: true,
  getSession: session,
  ringOnlyAvailable: false,
  renewalAvailable: { available: false },
  isUnlocked: true,
  hasLines: true,
  storedLines: [],
  refreshLines: [],
  localSettings: {},
  approvalStatus: approval,
  requestInBackground: {},
  memberships: [membership],
  recoveryState: { needed: false, backup: 'yes' },
}
/**
 * Names are checked against ANSWERS, but values are unknown, so that a row can put an Error or
 * null where the default has another type.
 */
type Answers = { [Name in keyof typeof ANSWERS]?: unknown }

/** An `Error` in place of a result makes that call reject. */
function callsThat(answers: Answers): StartCalls {
  // practiceScope is a plain value in StartCalls and is passed on as it is; the rest become
  // functions. A rejected promise is made only when its call is asked, so an Error for a call that
  // decideStart never reaches leaves no unhandled rejection.
  const calls = Object.entries({ ...ANSWERS, ...answers }).map(([name, answer]) => [
    name,
    name === 'practiceScope'
      ? answer
      : vi.fn<() => Promise<unknown>>(() =>
          answer instanceof Error ? Promise.reject(answer) : Promise.resolve(answer),
        ),
  ])
  // The cast hides a missing name from the compiler, so a call that is added to startCalls needs a
  // default in ANSWERS too.
  return Object.fromEntries(calls) as StartCalls
}

/**
 * The message lacks device_key_registration_failed, so failedState turns it into session_error
 * wherever decideStart has no fallback for the call.
 */
const down = new Error('fetch failed')
/**
 * Without practiceScope, decideOpened asks hasAnyLine. hasLines is false here and both lists are
 * empty by default, so no line is found. In the outage row refreshLines rejects instead, and the
 * result is session_error, not onboarding.
 */
const lineOnly = { practiceScope: false, hasLines: false }

test.each<{ why: string; answers: Answers; screen: object; ringOnly?: boolean }>([
  { why: 'open keys lead to work', answers: {}, screen: { state: 'ready' } },
  { why: 'closed keys ask for the password', answers: { isUnlocked: false }, screen: { state: 'unlock_required' } },
  {
    why: 'nobody signed in, and lines that ring all the same',
    answers: { getSession: null, ringOnlyAvailable: true },
    screen: { state: 'auth_required' },
    ringOnly: true,
  },
  {
    why: 'an ended sign-in that this computer can renew',
    answers: { getSession: null, renewalAvailable: { available: true }, ringOnlyAvailable: down },
    screen: { state: 'renew_required' },
  },
  {
    why: 'a renewal that nobody can tell of',
    answers: { getSession: null, renewalAvailable: down },
    screen: { state: 'auth_required' },
  },
  {
    why: 'this computer has no key at the service',
    answers: { getSession: new Error("Error invoking remote method 'x': Error: device_key_registration_failed") },
    screen: { state: 'device_key_error' },
  },
  { why: 'no network: a signed-in person stays so', answers: { getSession: down }, screen: { state: 'session_error' } },
  { why: 'lines that can’t be read', answers: { hasLines: down }, screen: { state: 'session_error' } },
  {
    why: 'a practice without lines has its shell',
    answers: { hasLines: false },
    screen: { state: 'ready' },
  },
  { why: 'line-only: no line yet', answers: lineOnly, screen: { state: 'onboarding' } },
  {
    why: 'line-only: without open keys the wizard could do nothing',
    answers: { ...lineOnly, isUnlocked: false },
    screen: { state: 'unlock_required' },
  },
  {
    why: 'line-only: an outage doesn’t sell a second number',
    answers: { ...lineOnly, refreshLines: down },
    screen: { state: 'session_error' },
  },
  {
    why: 'line-only: a colleague who may not order numbers would never get past the wizard',
    answers: { ...lineOnly, getSession: { ...session, practice_role: 'clinician' } },
    screen: { state: 'ready' },
  },
  { why: 'line-only: wizard done', answers: { ...lineOnly, localSettings: wizardDone }, screen: { state: 'ready' } },
  {
    why: 'a practice is to be chosen',
    answers: { approvalStatus: { ...approval, practiceRequired: true } },
    screen: { state: 'practice_selection', practices: [{ id: 'willow', name: 'Willow', role: '' }] },
  },
  {
    why: 'a practice is to be chosen, and none is known',
    answers: { approvalStatus: { ...approval, practiceRequired: true }, memberships: down },
    screen: { state: 'ready' },
  },
  {
    why: 'another device approves',
    answers: { approvalStatus: { ...approval, required: true, why: 'other_account' } },
    screen: { state: 'link_approval', why: 'other_account', recoveryRequired: false },
  },
  {
    why: 'an invited member works at once',
    answers: { approvalStatus: { ...approval, required: true, reason: 'invited' }, requestInBackground: down },
    screen: { state: 'ready' },
  },
  {
    why: 'the password was reset',
    answers: { approvalStatus: down, recoveryState: { needed: true, backup: 'no' } },
    screen: { state: 'keys_recovery', recovery: { needed: true, backup: 'no' } },
  },
  { why: 'a recovery that nobody can tell of', answers: { recoveryState: down }, screen: { state: 'ready' } },
])('decideStart: $why', async ({ answers, screen, ringOnly = false }) => {
  // toMatchObject ignores fields that a row doesn't name, such as the session, or the lines that
  // come with 'ready'.
  expect(await decideStart(callsThat(answers))).toMatchObject({ screen, ringOnly })
})

// The table's row for an invited member expects 'ready', which the defaults give as well, so only
// this test shows that the request goes out.
test('an invited member’s missing keys are asked for in the background', async () => {
  const calls = callsThat({ approvalStatus: { ...approval, required: true, reason: 'invited' } })
  await decideStart(calls)
  // decideStart doesn't wait for the request, but it makes the call before it returns, so it can
  // be checked at once.
  expect(calls.requestInBackground).toHaveBeenCalled()
})
