/*
 * Runs the whole list against a fake bridge whose setters write back to the data its getters read.
 * That makes every fix visible to the next read, so the list can be seen shrinking to nothing.
 */
import { fireEvent, render, screen, waitFor } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'

import { OnOtherHours } from './OnOtherHours.tsx'

afterEach(() => vi.unstubAllGlobals())

test('each line, AI receptionist and after-hours reply with other hours is named, and can follow the practice’s', async () => {
  const knowledge_base = { hours: 'Mon 09:00–17:00', services: ['Couples'] }
  let assistant: unknown = { enabled: true, knowledge_base }
  let replies: unknown = {
    enabled: true,
    after_hours: { enabled: true, message: 'Closed.', schedule: [{ days: ['mon'] }] },
  }
  // Desk follows the practice's hours itself, so its needs come from its AI and its reply. Intake
  // rings at all hours and has neither, which makes three needs in total.
  const rules: Record<string, object> = {
    Desk: { hours: 'practice' },
    Intake: { hours: 'always', default_mode: 'ring' },
  }
  playKivo({
    lineControls: {
      all: async () => Object.keys(rules).map((id) => ({ id, display_name: id, forwarding_rule: rules[id] })) as never,
    },
    lines: {
      getAutoReply: async (id) => (id === 'Desk' ? replies : null),
      // The assignment both stores the saved rules and returns them as the answer.
      updateAutoReply: async (_id, saved) => (replies = saved),
      updateForwarding: async (id, rule) => void (rules[id] = rule),
    },
    aiPanel: {
      config: async (id) => (id === 'Desk' ? assistant : null) as never,
      save: async (_id, saved) => (assistant = saved) as never,
    },
  })
  render(<OnOtherHours />, { wrapper: KivoThemeProvider })
  await screen.findByText(/^Intake doesn’t follow these hours: it rings day and night\./)
  screen.getByText(/^The AI on Desk doesn’t follow these hours/)
  screen.getByText(/^The after-hours reply of Desk doesn’t follow these hours/)
  // Each fix is followed by a new read, so the test waits for the count to fall from three to 2, 1
  // and 0 before the next click.
  for (const left of [2, 1, 0]) {
    fireEvent.click(screen.getAllByRole('button', { name: 'Use these hours' })[0] ?? document.body)
    await waitFor(() => expect(screen.queryAllByRole('button', { name: 'Use these hours' })).toHaveLength(left))
  }
  // Besides the new hours, these check that the fixes kept what they had no business changing,
  // such as the services and the reply's message.
  expect(rules.Intake).toMatchObject({ hours: 'practice' })
  expect(assistant).toMatchObject({ enabled: true, knowledge_base: { hours: '', services: ['Couples'] } })
  expect(replies).toMatchObject({ after_hours: { enabled: true, message: 'Closed.', schedule: [] } })
})
