/*
 * Checks the wording rules of dataWords.ts, the wait for a running call in eraseThisComputer, and
 * what EraseModal says will be lost. The first two tests pass plain data to functions; the last
 * two set up the bridge with playKivo, and one of them then pushes call states through it by hand.
 */
import { render, screen } from '@testing-library/react'
import { createElement } from 'react'
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'

import { onPageEvent } from '#renderer/data/kept/pageEvents.ts'
import { playKivo } from '#renderer/data/testBridge.ts'
import { readSettingsSnapshot } from '#shared/account/settingsSnapshot.ts'
import type { ActiveCall } from '#shared/calls/calls.ts'
import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'

import { fieldText, isSigned, versionLine } from './dataWords.ts'
import { EraseModal } from './EraseModal.tsx'
import { eraseThisComputer } from './eraseThisComputer.ts'

// Takes back stubbed globals, so that one test's stubs don't reach the next.
afterEach(() => vi.unstubAllGlobals())

// The practice is active in each case, and `compliance` comes on top. A date alone is enough in
// the second case, because the status then comes from the practice. In the third, the agreement's
// own “inactive” wins over the practice, and the signer's name doesn't help.
test.each([
  { why: 'active without signer or date', compliance: { baa_status: 'active' }, signed: false },
  { why: 'active by the practice record', compliance: { accepted_at: '2026-03-04' }, signed: true },
  { why: 'signed, then ended', compliance: { baa_status: 'inactive', signer_name: 'Dana' }, signed: false },
])('an agreement that is $why counts as signed: $signed', ({ compliance, signed }) =>
  expect(isSigned(readSettingsSnapshot({ compliance, practice: { baa_status: 'active' } }).compliance)).toBe(signed),
)

test('the list drops a "to confirm" that its tag shows, and names an effective day only while it lies ahead', () => {
  // `baa` holds nothing but the marker and becomes null, `phi` keeps what follows it, and `data`
  // keeps its words because to_confirm doesn't list it.
  const facts = {
    id: 'n',
    name: 'N',
    baa: 'TO CONFIRM.',
    phi: 'To confirm. Likely',
    data: 'To confirm',
    to_confirm: ['baa', 'phi'],
  }
  expect((['baa', 'phi', 'data'] as const).map((field) => fieldText(facts, field))).toEqual([
    null,
    'Likely',
    'To confirm',
  ])
  // “spring” is no day and must come through as written. The effective day counts in UTC: at
  // 23:59Z on March 31 it is still ahead, and a minute later it no longer is.
  const list = { version: '3', updated: 'spring', effective: '2026-04-01', subprocessors: [] }
  expect(['2026-03-31T23:59Z', '2026-04-01T00:00Z'].map((now) => versionLine(list, Date.parse(now)))).toEqual([
    'Version 3 · updated spring · takes effect April 1, 2026',
    'Version 3 · updated spring',
  ])
})

test('the fresh start after an erase waits until the running call has ended', async () => {
  const call = { status: 'active' } as ActiveCall
  const kivo = playKivo({
    callManager: { getState: async () => call },
    settings: { eraseLocalData: async () => ({ removedFromAccount: true }) },
  })
  const startOver = vi.fn<() => void>()
  // onPageEvent returns the function that stops listening, which runs here when the test is over.
  onTestFinished(onPageEvent('kivo:erased', startOver))
  const erased = await eraseThisComputer()
  // Asked for while the call is active, so nothing may happen yet. A held call still counts as
  // running; “ended” lets the one restart through.
  erased.restart()
  kivo.push('callManager', 'onStateChange', null, { ...call, status: 'held' })
  expect(startOver).not.toHaveBeenCalled()
  kivo.push('callManager', 'onStateChange', null, { ...call, status: 'ended' })
  expect(startOver).toHaveBeenCalledOnce()
})

test('an erase names what only this computer has', async () => {
  // The email drafts alone are above zero, so the sentence must name them and nothing else.
  playKivo({
    contacts: { countUnsent: async () => 0 },
    lineKeys: { keysWait: async () => false },
    messages: { countUnsent: async () => 0 },
    secureChat: { countUnsent: async () => 0, countPhotos: async () => 0 },
    emailDrafts: { count: async () => 2 },
    forms: { countDrafts: async () => 0 },
  })
  render(createElement(EraseModal, { onClose: () => {} }), { wrapper: KivoThemeProvider })
  expect(await screen.findByText('Lost for good: unsaved words in 2 emails.')).toBeTruthy()
})
