/*
 * Drives the onboarding wizard through one whole phone number order, with the bridge's calls
 * replaced by prepared answers. The order stub draws from a queue, so the first attempt fails with
 * an unknown outcome and the second returns a line. Each press builds on the step before it, and
 * the awaited lookups hold the script until the wizard has moved on.
 */
import { render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
import type { SessionContext } from '#shared/account/session.ts'
import type { NewLine } from '#shared/lines/lines.ts'
import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'

import { OnboardingWizard } from './OnboardingWizard.tsx'

afterEach(() => vi.unstubAllGlobals())

/**
 * The address differs from the one in users.list only by its capital N, and the order is still
 * expected to name kivo:nora.
 */
const session = { user_email: 'Nora@example.com', practice_id: 'juniper', practice_name: 'Juniper' } as SessionContext
const LINE = { id: 'first', display_name: 'Desk', telnyx_number: '+15415550130', members_not_added: [] as string[] }
const button = (name: string | RegExp) => screen.findByRole<HTMLButtonElement>('button', { name })
const press = async (name: string | RegExp) => userEvent.click(await button(name))

test('an order of unknown outcome holds the person at the review, and once there is a line none is ordered again', async () => {
  // Consumed from the front, one answer per order: a 504 first, then the line. A third order would
  // find the queue empty and be rejected too.
  const answers = [new Error('kivo_api_error|line_provision_failed|504||'), LINE as NewLine]
  const provision = vi.fn<typeof window.kivo.lines.provision>(async () => {
    const answer = answers.shift()
    return answer instanceof Error || !answer ? Promise.reject(answer) : answer
  })
  // Saving the local settings fails on purpose: the success heading must appear all the same,
  // after exactly one attempt to save.
  const completed = vi.fn<(given: unknown) => Promise<never>>(async () => Promise.reject(new Error('disk full')))
  playKivo({
    lines: {
      getBusinessInfo: async () => ({ entity_type: 'llc', ein_last4: '6789' }),
      searchAvailable: async () => [{ phone_number: LINE.telnyx_number }, { phone_number: '+15415550131' }],
      provision,
    },
    users: { list: async () => [{ user_id: 'kivo:nora', email: 'nora@example.com', name: 'Nora', role: 'owner' }] },
    settings: { updateLocalSettings: completed },
  })
  render(<OnboardingWizard session={session} onLine={() => {}} onComplete={() => {}} onLogout={() => {}} />, {
    wrapper: KivoThemeProvider,
  })
  await waitFor(async () => expect((await button('Continue')).disabled).toBe(false))
  await press('Continue')
  await press('Search')
  await userEvent.click(await screen.findByRole('radio', { name: /0130/ }))
  await userEvent.type(screen.getByLabelText('Line display name'), 'Desk{Enter}')
  await userEvent.click(await screen.findByRole('checkbox', { name: /Also add me/ }))
  await press('Review')

  await press('Provision Number')
  await screen.findByText(/it won’t be bought twice/)
  // While the outcome is open, the way back to the number step is shut, so the retry is for the
  // same number.
  expect((await button(/^Find a Number/)).disabled).toBe(true)
  await press('Provision Number')
  await screen.findByText('Number Provisioned!')
  expect(provision).toHaveBeenLastCalledWith(
    LINE.telnyx_number,
    'Desk',
    expect.objectContaining({ assignedMembers: [{ userId: 'kivo:nora', role: 'admin' }], addSelf: false }),
  )
  expect(completed).toHaveBeenCalledOnce()

  // Leaving the finished step and coming back must show the line that exists, with no button that
  // could order another.
  await press(/^Assign Members/)
  await press('Review')
  await screen.findByText('Number Provisioned!')
  expect(screen.queryByRole('button', { name: 'Provision Number' })).toBeNull()
})
