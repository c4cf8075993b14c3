/*
 * Renders the routing dialog on a stubbed bridge and checks what Save writes for a line that has a
 * schedule but no time zone.
 */
import { fireEvent, render, screen, waitFor } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'

import { CallRoutingModal } from './CallRoutingModal.tsx'

afterEach(() => void vi.unstubAllGlobals())

test('the hours of a line without a time zone, such as one that was moved in, are on the practice’s clock', async () => {
  // Both writes push to this one array, so the final comparison also checks their order: the time
  // zone first, then the rule.
  const saved: unknown[] = []
  const line = { id: 'front', display_name: 'Desk', telnyx_number: '', sms_enabled: true }
  const schedule = [{ days: ['mon'], start_time: '09:00', end_time: '17:00', mode: 'ring' }]
  playKivo({
    lines: {
      getForwarding: async () => ({ default_mode: 'voicemail', schedule }),
      update: async (_id: string, fields: unknown) => void saved.push(fields),
      updateForwarding: async () => void saved.push('rule'),
    } as never,
    lineControls: { all: async () => [line] },
    settings: { getSnapshot: async () => ({ practice: { timezone: 'America/Los_Angeles' } }) as never },
  })
  render(
    <KivoThemeProvider>
      <CallRoutingModal admin line={line} onClose={() => {}} onChanged={() => {}} onSetUpAi={() => {}} />
    </KivoThemeProvider>,
  )
  // The note appears once the rule and the zone are both there, so Save isn't clicked too early.
  // The schedule section starts open because the line has a slot.
  await screen.findByText('Times are in Pacific Time. Change it in Line Settings.')
  fireEvent.click(screen.getByRole('button', { name: 'Save' }))
  await waitFor(() => expect(saved).toEqual([{ timezone: 'America/Los_Angeles' }, 'rule']))
})
