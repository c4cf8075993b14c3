/*
 * Renders the guide's components in a simulated DOM and checks what a person would see, click,
 * copy or type. The guides come from the real guideFor and detectSource, so a change to their
 * texts or rules can fail these tests too. Components that report through callbacks are given
 * small recorders or a stateful parent in place of the app.
 */
import { fireEvent, render, screen } from '@testing-library/react'
import { useState, type ReactNode } from 'react'
import { afterEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
import type { PortRecord } from '#shared/lines/porting.ts'
import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'

import { fixRows } from './fixRows.ts'
import { FixScreen } from './FixScreen.tsx'
import { GuideChecklist } from './GuideChecklist.tsx'
import { guideFor, itemForField } from './guideFor.ts'
import { HowToFind } from './HowToFind.tsx'
import { SourcePicker } from './SourcePicker.tsx'
import { detectSource } from './sources.ts'

// `void` keeps the hook from returning a value. Undoing the stubs keeps a global replaced in one
// test from reaching the next.
afterEach(() => void vi.unstubAllGlobals())

const show = (content: ReactNode) => render(<KivoThemeProvider>{content}</KivoThemeProvider>)
/**
 * Shared by the guides below. The phone number turns up again in the copied script, so the two
 * must change together.
 */
const context = { phone: '(512) 555-0134', fax: false }

// The detection gives AT&T as mobile, against the landline passed as the variant. AT&T must
// therefore yield 'mobile' while Verizon yields 'landline', and Google Voice and Ooma must not
// inherit either of them.
test('a pick takes the detected variant of that company only', () => {
  const picked: unknown[] = []
  show(
    <SourcePicker
      value={null}
      variant="landline"
      detection={detectSource('AT&T MOBILITY', true)}
      onChange={(...choice) => picked.push(choice)}
    />,
  )
  // The anchors tie each name to its start. An open /AT&T/ could also hit the local phone company,
  // whose description mentions AT&T.
  for (const name of [/^AT&T/, /^Verizon/, /^Google Voice/, /^Ooma/])
    fireEvent.click(screen.getByRole('radio', { name }))
  expect(picked).toEqual([
    ['att', 'mobile'],
    ['verizon', 'landline'],
    ['google_voice', 'personal'],
    ['ooma', null],
  ])
})

test('the script for a call is copied without its quotes', async () => {
  const copied: string[] = []
  // `void` turns the length that push returns into undefined, as fits a call that resolves to
  // nothing.
  playKivo({ system: { copyToClipboard: async (text) => void copied.push(text) } })
  show(<GuideChecklist guide={guideFor('verizon', 'landline', context)} />)
  fireEvent.click(screen.getByRole('button', { name: 'Copy' }))
  // Copying is asynchronous, so the test waits for the button's new name before it reads the list.
  await screen.findByRole('button', { name: 'Copied' })
  expect(copied[0]).toMatch(/^I’m moving my number \(512\) 555-0134 .* on file\?$/)
})

test('a thumbnail opens all pictures of its item, from the first one', () => {
  show(<GuideChecklist guide={guideFor('google_voice', null, context)} />)
  fireEvent.click(screen.getByRole('button', { name: 'Enlarge the picture: Unlock your number' }))
  // Looks the button up anew at each call, so the disabled state read is the one after the last
  // click.
  const button = (name: string) => screen.getByRole<HTMLButtonElement>('button', { name })
  // getByText throws when nothing matches, which makes this line a check without an expect.
  screen.getByText('Picture recreated with sample data. 1 of 2')
  expect(button('Previous').disabled).toBe(true)
  fireEvent.click(button('Next'))
  screen.getByText('Picture recreated with sample data. 2 of 2')
  // This item has two pictures, so the second is the last and Next has nowhere to go.
  expect(button('Next').disabled).toBe(true)
})

test.each([
  { source: 'other', at: 'From your checklist · 3 of 4' },
  { source: 'att', at: 'From your AT&T checklist · 4 of 4' },
])('the panel of the PIN says "$at"', ({ source, at }) => {
  const guide = guideFor(source, null, context)
  const found = itemForField(guide, 'pin')
  // When no item is found nothing is rendered, and the check below then fails on the missing text.
  show(found && <HowToFind guide={guide} {...found} onClose={() => {}} />)
  expect(screen.queryByText(at)).not.toBeNull()
})

test('two corrections of the same field share what is typed', () => {
  // Two different codes that both concern the account number, so that two rows lead to one field.
  const corrections = ['ACCOUNT_NUMBER_MISMATCH', 'ACCOUNT_NUMBER_REQUIRED'].map((code) => ({ code, title: code }))
  // The cast admits a record with just the parts this test supplies.
  const port = { corrections, details: {}, changes_since_exception: [] } as unknown as PortRecord
  const rows = fixRows(port, 'AT&T')

  // Holds the values as a parent would. Typing reaches the fields again through `values`, which is
  // how the second one learns of it.
  function Fixes() {
    const [values, setValues] = useState({})
    return (
      <FixScreen
        {...{ rows, values, errors: {}, team: null, nothing: false }}
        onValue={(field, text) => setValues({ [field]: text })}
        onGo={() => {}}
      />
    )
  }
  show(<Fixes />)
  const fields = screen.getAllByRole<HTMLInputElement>('textbox', { name: 'Account number' })
  fireEvent.change(fields[0] as HTMLInputElement, { target: { value: '287' } })
  // The change was fired on the first field alone, so '287' in the second shows that both read the
  // same value.
  expect(fields.map(({ value }) => value)).toEqual(['287', '287'])
})
