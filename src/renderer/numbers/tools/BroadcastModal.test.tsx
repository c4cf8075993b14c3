/*
 * Renders the broadcast dialog over a stubbed bridge and drives it through its fields and buttons.
 * It checks that numbers still in the field are sent too, and that neither an unfilled placeholder
 * nor an unreadable number lets anything out.
 */
import { fireEvent, render, screen, waitFor } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
import type { LineRecord } from '#shared/lines/lines.ts'
import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'

import { BroadcastModal } from './BroadcastModal.tsx'

afterEach(() => void vi.unstubAllGlobals())

test('a broadcast goes to everyone in the number field, and to nobody while one of them can’t be read', async () => {
  const reached: string[][] = []
  // Records each recipient list and reports everyone as sent, so the dialog finds nobody left out.
  const sendBroadcast = async (_line: string, to: string[]) => {
    reached.push(to)
    return { sent: to.length, failed: 0, skipped: [], results: [] } as never
  }
  playKivo({ lines: { sendBroadcast } })
  const line = { id: 'front', display_name: 'Desk', sms_enabled: 1 } as LineRecord
  render(<BroadcastModal open lines={[line]} onClose={() => {}} />, { wrapper: KivoThemeProvider })
  const field = screen.getByRole('textbox', { name: 'Number' })
  const type = (value: string) => fireEvent.change(field, { target: { value } })
  const press = () => fireEvent.click(screen.getByRole('button', { name: 'Send Broadcast' }))

  const write = (value: string) =>
    fireEvent.change(screen.getByRole('textbox', { name: 'Message' }), { target: { value } })
  // The second number is one digit short.
  type('503 555 0142, 503 555 014')
  write('{first_name}, we are closed today')
  press()
  await screen.findByText('A broadcast can’t fill in {first_name}.')
  write('We are closed today')
  press()
  await screen.findByText('Not a US number: 503 555 014')
  expect(reached).toEqual([])
  // The first number was listed by the press before, and only the unreadable one stayed in the
  // field. Replacing that text therefore sends both.
  type('503 555 0143')
  press()
  await waitFor(() => expect(reached).toEqual([['+15035550142', '+15035550143']]))
})
