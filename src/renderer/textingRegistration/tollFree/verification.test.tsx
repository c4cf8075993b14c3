/*
 * Renders the toll-free dialog over a faked `window.kivo` and follows the fee from unknown to
 * known. The dialog has to read the record again by itself, since nothing in the test asks for it
 * after the one click.
 */
import { fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
import type { TollFreeVerificationRecord } from '#shared/lines/textingRegistration.ts'
import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'

import { TollFreeVerificationModal } from './TollFreeVerificationModal.tsx'

// Fake timers and stubbed globals outlive a test unless they are undone, and would reach the next
// one.
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

const record: TollFreeVerificationRecord = {
  status: null,
  stage: 'new',
  reason: null,
  submitted_at: null,
  can_submit: false,
  message: null,
  fee_cents: null,
  blockers: [],
  business: { registered: true },
  options: { use_cases: ['Mixed'], volumes: ['100'], use_case_default: 'Mixed', volume_default: '100' },
  contact_defaults: {
    contact_first_name: 'Dana',
    contact_last_name: 'Reyes',
    contact_email: 'dana@example.com',
    contact_phone: '+15032550110',
  },
  content: null,
  defaults: {
    description: 'Willow texts its clients about their appointments.',
    message_flow: 'Clients tick an empty box on the intake form.',
    sample1: 'Willow: See you tomorrow. Reply STOP to opt out.',
    sample2: 'Willow: We are closed on Monday. Reply STOP to opt out.',
  },
  consent_text: '',
  opt_in_page_url: '',
  consent_form: null,
}

test('a fee that the service doesn’t know yet is asked for until it does', async () => {
  // The fake clock also moves along with real time. Without that, the `findBy` queries could wait
  // on timers that nobody advances.
  vi.useFakeTimers({ shouldAdvanceTime: true })
  // The two `Once` answers are used up first, in this order: a record without a fee, then a
  // failure. Later reads get 1500. So the test passes only if the dialog asks again both after a
  // null fee and after a failed read.
  const getTollFreeVerification = vi
    .fn<typeof window.kivo.lines.getTollFreeVerification>()
    .mockResolvedValue({ ...record, fee_cents: 1500 })
    .mockResolvedValueOnce(record)
    .mockRejectedValueOnce(new Error('toll_free_verification_failed'))
  const checks = [{ id: 'samples', status: 'pass' as const, title: 'Samples', detail: '' }]
  playKivo({
    lines: {
      getTollFreeVerification,
      getBusinessInfo: async () => ({}),
      checkTollFreeVerification: async () => ({ checks }),
    },
  })
  render(
    <KivoThemeProvider>
      <TollFreeVerificationModal
        line={{ id: 'a', telnyx_number: '+18335550130' }}
        onClose={() => {}}
        onChanged={() => {}}
      />
    </KivoThemeProvider>,
  )
  fireEvent.click(await screen.findByRole('button', { name: 'Check details' }))
  await screen.findByText('Checking the fee…')
  // The async form lets promises settle between timers, so a read that ends can set the next timer
  // within the same 6500 ms.
  await vi.advanceTimersByTimeAsync(6500)
  // 1500 cents read as $15.00.
  expect(await screen.findByRole('button', { name: 'Pay $15.00 and submit' })).toBeTruthy()
})
