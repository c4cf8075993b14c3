/*
 * Checks that LineSettingsModal saves just the field that was edited in it, even when its line
 * prop changes while it is open. A mocked update call records what would be sent.
 */
import { fireEvent, render, screen, waitFor } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
import type { LineRecord } from '#shared/lines/lines.ts'
import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'

import { LineSettingsModal } from './LineSettingsModal.tsx'

afterEach(() => void vi.unstubAllGlobals())

test('a new name leaves the time zone as a colleague has set it meanwhile', async () => {
  const update = vi.fn<typeof window.kivo.lines.update>(async () => null)
  playKivo({ lines: { update } })
  const line = { id: 'front', display_name: 'Desk', telnyx_number: '', timezone: 'America/Denver' } as LineRecord
  const modal = (shown: LineRecord) => (
    <KivoThemeProvider>
      <LineSettingsModal line={shown} admin practiceName="" onClose={() => {}} onChanged={() => {}} onOpen={() => {}} />
    </KivoThemeProvider>
  )
  const { rerender } = render(modal(line))
  fireEvent.change(screen.getByLabelText('Display name'), { target: { value: 'Front desk' } })
  // Rendering again in the same place hands the open dialog a newer line without mounting it anew,
  // so the typed name survives.
  rerender(modal({ ...line, timezone: 'America/New_York' }))
  fireEvent.click(screen.getByRole('button', { name: 'Save' }))
  // The changes are compared as a whole object, so a timezone key beside the name would fail the
  // test.
  await waitFor(() => expect(update).toHaveBeenCalledWith('front', { display_name: 'Front desk' }))
})
