/*
 * Exercises the gate from its pure helpers up to its rendered screens. The service is played
 * either by handlers given to `playKivo` or by mocks passed as props, and several tests hold a
 * promise open or use fake timers to fix the order in which answers arrive. The screens are found
 * by role, label and text, so a change of wording in the copy can break a test here.
 */
import { act, render, renderHook, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
import { ONBOARDING_PRACTICE, type SessionContext } from '#shared/account/session.ts'
import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'

import { eraseDigit, pasteDigits, typeDigit } from './codePlaces.ts'
import { EphiGateOverlay } from './EphiGateOverlay.tsx'
import { EphiGateRedirect } from './EphiGateRedirect.tsx'
import { gateScreenKit } from './gateScreenKit.tsx'
import { OnboardingGate } from './OnboardingGate.tsx'
import { assembleUserState, toSessionData } from './onboardingState.ts'
import { useOnboardingState } from './useOnboardingState.ts'

// `readMe` keeps answers in localStorage by practice, so a copy left by one test could stand in
// for an answer in the next.
beforeEach(() => localStorage.clear())
// Real timers have to come back, because the tests that use `userEvent` and `waitFor` rely on
// them.
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

/**
 * The role is capitalised and the agreement status is outside the known list on purpose: they
 * should come out as 'admin' and 'none'.
 */
const session: SessionContext = {
  user_email: 'nora@example.com',
  practice_id: 'juniper',
  practice_name: 'Juniper',
  practice_role: 'Admin',
  products: [],
  baa_status: 'inactive',
  session_expires_at: null,
}
const press = async (name: string) => userEvent.click(await screen.findByRole('button', { name }))

test('the user state waits for proof of two-step sign-in, and a placeholder is no practice', () => {
  // An empty answer has no `mfaEnrolled`, and only a strict true counts as proof. Any role other
  // than 'owner' marks an invited member.
  expect(assembleUserState(toSessionData(session), {})).toMatchObject({
    activePractice: { id: 'juniper', role: 'admin', baaStatus: 'none' },
    hasMfa: false,
    isInvitedMember: true,
  })
  // The placeholder id becomes null, which takes the practice away, but the session itself still
  // counts as an account.
  expect(assembleUserState(toSessionData({ ...session, practice_id: ONBOARDING_PRACTICE }), null)).toMatchObject({
    hasAccount: true,
    hasPractice: false,
    activePractice: null,
  })
})

test('without the service the last answer of the same practice stands in, and a late one never crosses over', async () => {
  // Holds the resolvers in call order: index 0 answers for 'juniper', index 1 for 'willow'.
  const answers: ((answer: unknown) => void)[] = []
  const getMe = vi.fn<() => Promise<unknown>>(() => new Promise((answer) => answers.push(answer)))
  playKivo({ settings: { getMe } })
  const { result, rerender } = renderHook(({ practice_id }) => useOnboardingState({ ...session, practice_id }), {
    initialProps: { practice_id: 'juniper' },
  })
  // Switches practice while the first call is still open, so that its answer comes late.
  rerender({ practice_id: 'willow' })
  await act(async () => answers[1]?.({ account: { mfa_enrolled: true } }))
  // Dropped from the state, yet `readMe` has already stored it under juniper's key, and the
  // offline part below depends on that copy.
  await act(async () => answers[0]?.({ account: { mfa_enrolled: false } }))
  expect(result.current).toMatchObject({ loading: false, userState: { hasMfa: true } })

  // From here each call fails, so false for 'juniper' and true for 'willow' can only come from the
  // two stored copies.
  getMe.mockRejectedValue(new Error('offline'))
  rerender({ practice_id: 'juniper' })
  await waitFor(() => expect(result.current.userState.hasMfa).toBe(false))
  rerender({ practice_id: 'willow' })
  await waitFor(() => expect(result.current.userState.hasMfa).toBe(true))
})

test('a practice is created once, and a refusal keeps what was entered', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  // Filled in by the promise below, so the test decides when the first request fails; later calls
  // resolve at once.
  let refuse = (_error: Error) => {}
  const bootstrapPractice = vi.fn<typeof window.kivo.settings.bootstrapPractice>(async () => ({ ok: true }))
  bootstrapPractice.mockImplementationOnce(() => new Promise((_done, failed) => (refuse = failed)))
  playKivo({ settings: { bootstrapPractice } })
  const onComplete = vi.fn<() => void>()
  render(
    <OnboardingGate step={{ step: 'practice_setup' }} session={session} loading={false} onComplete={onComplete} />,
    {
      wrapper: KivoThemeProvider,
    },
  )
  await press('Continue')
  await screen.findByText('Please enter your practice name')
  // The first Enter starts the request, which stays open; the second finds `submitting` set and
  // sends nothing. The spaces around the name are trimmed.
  await userEvent.type(screen.getByLabelText('Practice name'), ' Juniper {Enter}{Enter}')
  expect(bootstrapPractice.mock.calls).toEqual([[{ practice_name: 'Juniper', practice_type: 'solo' }]])
  await act(async () => refuse(new Error('kivo_api_error|x|409|TAKEN|This name is taken.')))
  // Two places show the words: the toast from `OnboardingGate` and the alert inside the screen.
  expect((await screen.findAllByText('This name is taken.')).length).toBe(2)
  expect(onComplete).not.toHaveBeenCalled()
  // Only Enter is typed, so success here also shows that the name is still in the field.
  await userEvent.type(screen.getByLabelText('Practice name'), '{Enter}')
  await waitFor(() => expect(onComplete).toHaveBeenCalledOnce())
})

test('however often the browser is reopened, one check runs, and the first good one completes', async () => {
  vi.useFakeTimers()
  const check = vi.fn<() => Promise<boolean>>(async () => false)
  const onComplete = vi.fn<() => void>()
  render(
    <EphiGateRedirect
      ui={gateScreenKit}
      onStartEnrollment={async () => {}}
      onCheckStatus={check}
      onComplete={onComplete}
    />,
    { wrapper: KivoThemeProvider },
  )
  // A plain click inside `act`, because `userEvent` waits on timers between its actions and would
  // hang while they are faked.
  const click = (name: string) => act(async () => screen.getByRole('button', { name }).click())
  await click('Set up now')
  await click('Reopen browser')
  await click('Reopen browser')
  await act(() => vi.advanceTimersByTimeAsync(3000))
  expect(check).toHaveBeenCalledOnce()
  // A failed check must not end the waiting: the second call rejects and the third gives true. The
  // total of exactly 3 also shows that checking stops after completion.
  check.mockRejectedValueOnce(new Error('offline')).mockResolvedValue(true)
  await act(() => vi.advanceTimersByTimeAsync(12_000))
  expect([check.mock.calls.length, onComplete.mock.calls.length]).toEqual([3, 1])
})

test('the code of an authenticator app is fetched once and verified without a further press', async () => {
  const mfaService = {
    generateSecret: vi.fn<() => Promise<{ qrCodeUrl: string; secretKey: string }>>(async () => ({
      qrCodeUrl: 'otpauth://x',
      secretKey: 'ABCDEFGHIJ',
    })),
    verifyAndEnroll: vi.fn<(code: string) => Promise<{ success: boolean }>>(async (code) => ({
      success: code === '123456',
    })),
    // Rejects on purpose, so the test passes only if completion doesn't depend on the mail.
    emailRecoveryCodes: async () => Promise.reject(new Error('no mail')),
    upgradeSession: async () => {},
  }
  const onComplete = vi.fn<() => void>()
  render(<EphiGateOverlay ui={gateScreenKit} mfaService={mfaService} onComplete={onComplete} />, {
    wrapper: KivoThemeProvider,
  })
  await press('I already have one')
  await press("Can't scan? Enter code manually")
  await screen.findByText('ABCD EFGH IJ')
  await press('Next')
  // Starts in the first box and relies on the focus moving on with each digit. The sixth digit
  // completes the code, which is then checked without a press.
  await userEvent.type(await screen.findByLabelText('Digit 1'), '123457')
  await screen.findByText('Invalid code. Please try again.')
  // Replaces only the last digit: the mock accepts nothing but '123456', so the first five must
  // have survived the refusal.
  await userEvent.type(screen.getByLabelText('Digit 6'), '6')
  await press('Continue')
  expect([mfaService.generateSecret.mock.calls.length, onComplete.mock.calls.length]).toEqual([1, 1])
})

// A blank keeps its place in the text, so each `value` stays six characters long. Erasing at 3 in
// '123   ' meets a blank, so place 2 is cleared and takes the focus.
test.each([
  { why: 'a letter changes nothing', change: typeDigit('12    ', 2, 'x'), gives: null },
  { why: 'the last digit counts', change: typeDigit('12    ', 1, '23'), gives: { value: '13    ', focus: 2 } },
  { why: 'an empty box clears the one before', change: eraseDigit('123   ', 3), gives: { value: '12    ', focus: 2 } },
  { why: 'a hole stays a hole', change: eraseDigit('123456', 2), gives: { value: '12 456', focus: 2 } },
  { why: 'a paste starts at the first box', change: pasteDigits('12a3', 6), gives: { value: '123   ', focus: 3 } },
  { why: 'a long paste is cut', change: pasteDigits('12345678', 6), gives: { value: '123456', focus: 5 } },
])('code input: $why', ({ change, gives }) => expect(change).toEqual(gives))
