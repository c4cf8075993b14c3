import { act, fireEvent, render, renderHook, screen, waitFor } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
import type { KivoBridge } from '#shared/ipcChannels/index.ts'
import type { LineRecord } from '#shared/lines/lines.ts'
import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'

import { NewText } from './NewText.tsx'
import { useSendNewText, type SendSummary } from './useSendNewText.ts'

afterEach(() => void vi.unstubAllGlobals())

const line = { id: 'front', display_name: 'Desk', sms_enabled: 1 } as LineRecord

test('the words of a text that the daily limit refused can still be copied', async () => {
  playKivo({ messages: { send: async () => ({ error_code: 'texting_paused' }) as never } })
  render(
    <KivoThemeProvider>
      <NewText lines={[line]} initialPhone="+15035550142" onClose={() => {}} onSent={async () => {}} />
    </KivoThemeProvider>,
  )
  fireEvent.change(screen.getByRole('textbox', { name: 'Message' }), { target: { value: 'We open at ten' } })
  fireEvent.click(screen.getByRole('button', { name: 'Send' }))
  await screen.findByText('Outgoing texts are paused')
  expect(screen.getByText('We open at ten').tagName).toBe('BLOCKQUOTE')
})

test('nothing is sent while a name is typed that isn’t on the text', async () => {
  const send = vi.fn<() => Promise<never>>()
  playKivo({ messages: { send } })
  render(
    <KivoThemeProvider>
      <NewText lines={[line]} initialPhone="+15035550142" onClose={() => {}} onSent={async () => {}} />
    </KivoThemeProvider>,
  )
  fireEvent.change(screen.getByRole('textbox', { name: 'Message' }), { target: { value: 'We open at ten' } })
  fireEvent.change(screen.getByRole('combobox', { name: /^Add a person/ }), { target: { value: 'Priya' } })
  fireEvent.click(screen.getByRole('button', { name: 'Send' }))
  await screen.findByText(/“Priya” isn’t on this text yet/)
  expect(send).not.toHaveBeenCalled()
})

test('a text to many leaves out whoever it names as left out, whatever the service knows of them', async () => {
  const sendBroadcast = vi.fn<KivoBridge['lines']['sendBroadcast']>(async () => ({ sent: 1 }) as never)
  playKivo({ lines: { sendBroadcast } })
  const onSummary = vi.fn<(summary: SendSummary) => void>()
  const reports = { onSummary, onSent: async () => {}, onPaused: () => {} }
  const { result } = renderHook(() => useSendNewText(reports), { wrapper: KivoThemeProvider })
  const [ana, ben] = ['+15035550142', '+15035550143']
  const skipped = [{ phone: ben, reason: 'opted_out' }]
  act(() => result.current.send.run({ lineId: 'front', phones: [ana, ben], skipped, body: 'Hi', sendAt: null }))
  await waitFor(() => expect(onSummary.mock.calls[0]?.[0].leftOut).toEqual(skipped))
  expect(sendBroadcast.mock.calls[0]?.[1]).toEqual([ana])
})
