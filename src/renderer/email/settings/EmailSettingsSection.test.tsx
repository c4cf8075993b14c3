/*
 * Renders the whole section on a faked bridge and follows two windows that open without a click:
 * the updated terms, and a set-up that can be finished now. The answers given to playKivo decide
 * what the service says. The tests then look at the screen, the recorded calls and local storage.
 */
import { act, render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
import { resumeKey } from '#renderer/email/setup/savedSetup.ts'
import type { SectionProps } from '#renderer/frame/shell/feature.ts'
import type { DomainCheck } from '#shared/email/emailDomains.ts'
import type { SenderChange, SenderSaved } from '#shared/email/emailSenders.ts'
import type { EmailSettings, EmailSettingsAnswer } from '#shared/email/emailSettings.ts'

import { EmailSettingsSection } from './EmailSettingsSection.tsx'

// Puts back the globals that were replaced through vi.stubGlobal, so that one test's fakes don't
// reach the next.
afterEach(() => vi.unstubAllGlobals())

test('outdated terms open once, and a passing failure leaves the settings on screen', async () => {
  const settings = { status: 'ready', address: 'w@mail.example', terms_current: false } as EmailSettings
  // The fake reads this variable at the time of each call, so assigning to it further down changes
  // what the next read returns.
  let answer: EmailSettingsAnswer = { state: 'ok', access: 'full', settings: { ...settings, domain: null } }
  const get = vi.fn<() => Promise<EmailSettingsAnswer>>(async () => answer)
  const terms = { terms_version: '2', aup_version: '1', terms_url: '', aup_url: '', accepted: false }
  playKivo({ emailSettings: { get }, emailSetup: { terms: async () => ({ ok: true, terms }) } })
  const shell = { session: { practice_id: 'willow' }, focusWord: null } as Partial<SectionProps> as SectionProps
  render(<EmailSettingsSection {...shell} />)

  await screen.findByText('These terms have been updated. Read the current version and agree again.')
  await userEvent.click(screen.getByRole('button', { name: 'Cancel' }))
  // Closing the window asks for a reload. The reads have to get past two before the answer is
  // switched to offline.
  await waitFor(() => expect(get.mock.calls.length).toBeGreaterThan(2))

  answer = { state: 'offline' }
  const reads = get.mock.calls.length
  act(() => void window.dispatchEvent(new Event('focus')))
  await waitFor(() => expect(get.mock.calls.length).toBeGreaterThan(reads))
  // Waits for the newest read inside act, so that React has worked through its result. Otherwise
  // the checks below could pass before the offline answer arrived.
  await act(async () => void (await get.mock.results.at(-1)?.value))
  // The address stays because readSettings falls back on the last good answer. No window comes
  // back, although terms_current is still false, because the terms have been offered once.
  expect(screen.getAllByText('w@mail.example')).not.toEqual([])
  expect(screen.queryByRole('dialog')).toBeNull()
})

test('a domain that connects after the set-up was closed still gets the chosen address', async () => {
  // The step has to be above 1 and the domain has to match the connected one, or the section
  // wouldn't take this run up again.
  const run = { step: 3, runKey: 'run-key-of-the-set-up', name: 'Willow', localPart: 'willow' }
  const own = { ownLocal: 'hello', ownDomain: 'willow.example', savedAt: Date.now() }
  localStorage.setItem(resumeKey('willow'), JSON.stringify({ ...run, ...own }))
  const domain = { id: 'd_1', name: 'willow.example', status: 'connected' }
  const settings = { status: 'ready', address: 'w@mail.example', domain } as EmailSettings
  const terms = { terms_version: '2', aup_version: '1', terms_url: '', aup_url: '', accepted: true }
  const save = vi.fn<(change: SenderChange) => Promise<SenderSaved>>(async () => ({ ok: true }))
  const check = { domain_id: 'd_1', domain: 'willow.example', ready: true } as DomainCheck
  playKivo({
    emailSettings: { get: async () => ({ state: 'ok', access: 'full', settings }) },
    emailSetup: { terms: async () => ({ ok: true, terms }) },
    emailDomains: {
      claim: async () => ({ ok: true, domain_id: 'd_1', domain: 'willow.example' }),
      check: async () => ({ ok: true, check }),
    },
    emailSenders: { list: async () => ({ state: 'ok', senders: [], settings: null, me: null }), save },
  })
  const shell = { session: { practice_id: 'willow' }, focusWord: null } as Partial<SectionProps> as SectionProps
  render(<EmailSettingsSection {...shell} />)
  // Nothing was clicked up to here: the section found the saved run and opened the set-up itself.
  await screen.findByText(/hello@willow\.example/)
  expect(save).toHaveBeenCalledWith(expect.objectContaining({ op: 'add', local_part: 'hello', domain_id: 'd_1' }))
  // A run left in storage would open the set-up again the next time the section is mounted.
  expect(localStorage.getItem(resumeKey('willow'))).toBeNull()
})
