/*
 * Plays the dialog from search to close against a faked bridge whose first order is refused
 * because the number is gone and whose second succeeds without one member. It checks that the
 * refused number disappears while the other entries stay, and that closing afterwards counts as
 * completion.
 */
import { render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
import type { SessionContext } from '#shared/account/session.ts'
import type { NewLine } from '#shared/lines/lines.ts'
import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'

import { ProvisionWizard } from './ProvisionWizard.tsx'

afterEach(() => vi.unstubAllGlobals())

const session = { user_email: 'dana@example.com', practice_id: 'willow', practice_name: 'Willow' } as SessionContext
const NUMBERS = ['+15415550130', '+15415550131']
/**
 * Waits for the button to appear, so a press can directly follow a change of step.
 */
const button = (name: string) => screen.findByRole<HTMLButtonElement>('button', { name })
const press = async (name: string) => userEvent.click(await button(name))

test('a number that was taken meanwhile is chosen anew, and whoever couldn’t be added is named', async () => {
  // Taken from the front, one per order: first the refusal, then the new line. A third order would
  // find the list empty and be rejected.
  const answers = [
    new Error('kivo_api_error|line_provision_failed|409|NUMBER_UNAVAILABLE|'),
    { id: 'new', display_name: 'Intake', telnyx_number: NUMBERS[1], members_not_added: ['kivo:sam'] } as NewLine,
  ]
  const saved = vi.fn<() => Promise<void>>(async () => {})
  playKivo({
    auth: { getSession: async () => session },
    lines: {
      // These stored details are enough to complete the name step, so the test types only the
      // display name.
      getBusinessInfo: async () => ({ legal_name: 'Willow PLLC', entity_type: 'pllc', ein_last4: '4821' }),
      saveBusinessInfo: saved,
      searchAvailable: async () => NUMBERS.map((phone_number) => ({ phone_number })),
      provision: async () => {
        const answer = answers.shift()
        return answer instanceof Error || !answer ? Promise.reject(answer) : answer
      },
    },
    users: {
      list: async () => [{ user_id: 'kivo:sam', email: 'sam@example.com', name: 'Sam Okafor', role: 'member' }],
    },
  })
  const onComplete = vi.fn<() => void>()
  const onClose = vi.fn<() => void>()
  render(<ProvisionWizard open onClose={onClose} onComplete={onComplete} />, { wrapper: KivoThemeProvider })

  await press('Search')
  await userEvent.click(await screen.findByRole('radio', { name: /0130/ }))
  await press('Next')
  await userEvent.type(screen.getByLabelText('Display name'), 'Intake')
  // The business details arrive asynchronously, so Next may still be disabled right after typing.
  await waitFor(async () => expect((await button('Next')).disabled).toBe(false))
  await press('Next')
  // Moving on from the name step asks for a save, but unchanged details must not be written again.
  expect(saved).not.toHaveBeenCalled()
  await userEvent.click(await screen.findByRole('checkbox', { name: /Also add me/ }))
  await press('Next')
  await press('Provision Number')

  await press('Search Again')
  expect(screen.queryByRole('radio', { name: /0130/ })).toBeNull()
  // The dropped number was the selection, so the first step is no longer ready.
  expect((await button('Next')).disabled).toBe(true)
  await userEvent.click(screen.getByRole('radio', { name: /0131/ }))
  // Three presses are enough because name, details and members outlast the return to the search.
  for (const _step of ['name', 'members', 'confirm']) await press('Next')
  await press('Provision Number')
  await screen.findByText('Number Provisioned!')
  await screen.findByText(/Sam Okafor couldn’t be added/)
  await press('Close')
  expect([onClose.mock.calls.length, onComplete.mock.calls.length]).toEqual([0, 1])
})
