import { act, render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
import type { SectionProps } from '#renderer/frame/shell/feature.ts'
import type { EmailSettings, EmailSettingsAnswer } from '#shared/emailSettings.ts'

import { EmailSettingsSection } from './EmailSettingsSection.tsx'

afterEach(() => vi.unstubAllGlobals())

test('outdated terms open once, and a passing failure leaves the settings on screen', async () => {
  const settings = { status: 'ready', address: 'w@mail.example', terms_current: false } as EmailSettings
  let answer: EmailSettingsAnswer = { state: 'ok', access: 'full', settings: { ...settings, domain: null } }
  const get = vi.fn<() => Promise<EmailSettingsAnswer>>(async () => answer)
  const terms = { terms_version: '2', aup_version: '1', terms_url: '', aup_url: '', accepted: false }
  playKivo({ emailSettings: { get }, emailSetup: { terms: async () => ({ ok: true, terms }) } })
  const shell = { session: { practice_id: 'willow' }, focusWord: null } as Partial<SectionProps> as SectionProps
  render(<EmailSettingsSection {...shell} />)

  await screen.findByText('These terms have been updated. Read the current version and agree again.')
  await userEvent.click(screen.getByRole('button', { name: 'Cancel' }))
  await waitFor(() => expect(get.mock.calls.length).toBeGreaterThan(2))

  answer = { state: 'offline' }
  const reads = get.mock.calls.length
  act(() => void window.dispatchEvent(new Event('focus')))
  await waitFor(() => expect(get.mock.calls.length).toBeGreaterThan(reads))
  await act(async () => void (await get.mock.results.at(-1)?.value))
  expect(screen.getAllByText('w@mail.example')).not.toEqual([])
  expect(screen.queryByRole('dialog')).toBeNull()
})
