/*
 * Checks the line-only transfer screens through what the user sees, with window.kivo played by
 * stubs. The rail is tested as plain data from an opened flow, while the wizard and the transfer
 * list are rendered in the theme provider. Stub errors use the pipe-separated form that the
 * screens turn into readable text. The last test covers the reading of dates.
 */
import { fireEvent, render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
import { openFlow } from '#renderer/porting/flow/flowSteps.ts'
import { testPort } from '#shared/account/testPort.ts'
import type { PortRecord } from '#shared/lines/porting.ts'
import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'

import { PortTransfers } from './PortTransfers.tsx'
import { PortWizard } from './PortWizard.tsx'
import { moveDay } from './transferDates.ts'
import { wizardRail } from './wizardRail.ts'

// The played bridge must not leak from one test into the next.
afterEach(() => void vi.unstubAllGlobals())

type Porting = typeof window.kivo.porting
const wrapper = KivoThemeProvider
/**
 * Finding the button waits for it to appear, so a press can directly follow a step that renders
 * later.
 */
const press = async (name: string | RegExp) => userEvent.click(await screen.findByRole('button', { name }))

/**
 * A correction the user can act on: neither flag is set and it belongs to the account step. The
 * table below overrides the step where needed.
 */
const correction = {
  code: 'X',
  title: 'Wrong PIN.',
  fix: '',
  step: 'account',
  carrier_action: false,
  no_action: false,
  detail: null,
}
const signed = { signed: true, stale: false, typed_name: 'Dana Reyes', signed_at: null, signed_by_email: null }

// Each row holds a name, the fields laid over a test port, and the expected marks as one string,
// so a failure shows the whole rail at once. In the last row both address and account need fixing,
// but address is the open step and "current" wins over "fix". The stale signature puts the letter
// among the fixes.
test.each<[string, Partial<PortRecord>, string]>([
  [
    'a draft without its bill',
    { loa: signed, missing: ['bill'] },
    'number done, account done, address done, loa done, bill current, review waiting',
  ],
  [
    'a letter that ran out',
    { loa: signed, missing: ['loa_expired'] },
    'number done, account done, address done, loa current, bill done, review waiting',
  ],
  [
    'a request that was sent back',
    {
      loa: { ...signed, stale: true },
      stage: 'needs_corrections',
      corrections: [{ ...correction, step: 'address' }, correction],
    },
    'number done, account fix, address current, loa fix, bill done, review waiting',
  ],
])('the wizard’s steps for %s', (_why, fields, marks) => {
  const { flow } = openFlow({ look: 'lineOnly', resume: testPort(fields) })
  expect(
    wizardRail(flow)
      .map(({ key, mark }) => `${key} ${mark}`)
      .join(', '),
  ).toBe(marks)
})

test('a wrong file is refused before it is sent, and a lost upload keeps the step', async () => {
  // Rejects whenever it is called, so the first half of the test can only pass if the wrong file
  // is stopped before the upload.
  const uploadBill = vi
    .fn<Porting['uploadBill']>()
    .mockRejectedValue(new Error('kivo_api_error|x|422|BAD|Scan it again.'))
  playKivo({ porting: { uploadBill } })
  // With the letter signed and just the bill missing, the wizard opens on the bill step, where the
  // file input is.
  const resume = testPort({ loa: signed, missing: ['bill'] })
  render(<PortWizard open resume={resume} onClose={() => {}} onChanged={() => {}} />, { wrapper })
  const chooser = document.querySelector('input[type=file]') as HTMLInputElement
  // Firing the change event directly gets a text file past any filter on the input, so the
  // wizard's own check is what is tested.
  fireEvent.change(chooser, { target: { files: [new File(['x'], 'bill.txt', { type: 'text/plain' })] } })
  await screen.findByText('Upload the bill as a PDF, PNG or JPEG.')
  expect(uploadBill).not.toHaveBeenCalled()
  // This file has no type, so the expected application/pdf must come from its name. Its content is
  // the single letter x, which is eA== in base64.
  fireEvent.change(chooser, { target: { files: [new File(['x'], 'bill.pdf')] } })
  await screen.findByText('Scan it again.')
  expect(uploadBill).toHaveBeenCalledExactlyOnceWith('p1', {
    name: 'bill.pdf',
    mime: 'application/pdf',
    dataB64: 'eA==',
  })
})

test('a reply goes out once, at most 2,000 characters long, and the notes are read again', async () => {
  // Reassigned by the comment stub and returned by get, so the note can reach the screen only
  // through a new read.
  let port = testPort({ stage: 'with_carrier' })
  // The note's body is the length of the text received, which lets the test check the cut by
  // looking for "2000 characters".
  const comment = vi.fn<Porting['comment']>(async (_id, body) => {
    port = { ...port, comments: [{ id: 'c', body: `${body.length} characters`, from: 'you', created_at: null }] }
  })
  // The refusal carries a code and the text "No"; the screen is expected to show its own sentence
  // for that code.
  const cancel = vi.fn<Porting['cancel']>().mockRejectedValue(new Error('kivo_api_error|x|403|ADMIN_REQUIRED|No'))
  playKivo({ porting: { get: async () => port, comment, cancel } })
  const onChanged = vi.fn<() => void>()
  render(<PortTransfers ports={[port]} onContinue={() => {}} onChanged={onChanged} />, { wrapper })
  await press('Details')
  const reply = await screen.findByLabelText('Reply to the transfer team')
  fireEvent.change(reply, { target: { value: 'x'.repeat(2500) } })
  await press('Send')
  await screen.findByText('2000 characters')

  await press('Cancel transfer')
  // The details dialog and the confirmation both have a button of this name. The confirmation's
  // comes last in the document.
  await userEvent.click((await screen.findAllByRole('button', { name: 'Cancel transfer' })).at(-1) as HTMLElement)
  await screen.findByText('Only the practice owner or an admin can transfer a number.')
  // A refused cancellation must not be reported to the parent as a change.
  await waitFor(() => expect(onChanged).not.toHaveBeenCalled())
})

test('a move date without a time is the same day in every time zone', () => {
  // Exactly midnight UTC counts as a day without a time and is formatted in UTC. Local formatting
  // would give Nov 2 anywhere west of Greenwich.
  expect(moveDay('2026-11-03T00:00:00.000Z')).toBe('Nov 3')
})
