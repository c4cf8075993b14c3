/*
 * Types into the real field, with its state held by a small parent, to check both the grouping and
 * the place of the caret.
 */
import { render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { useState } from 'react'
import { expect, test } from 'vitest'

import { RecoveryCodeField } from './RecoveryCodeField.tsx'

function Typing() {
  const [code, setCode] = useState('')
  return <RecoveryCodeField code={code} onChange={setCode} busy={false} error={null} />
}

test('a code is grouped while it is typed, and one letter in its middle can be put right', async () => {
  render(<Typing />)
  const field = screen.getByLabelText<HTMLInputElement>('Recovery code')
  // These are 18 letters and digits; the last two are cut.
  await userEvent.type(field, 'abcd efgx jkmn pqrs 99')
  expect(field.value).toBe('ABCD-EFGX-JKMN-PQRS')
  // Position 9 is just after the X. Backspace regroups the rest to ABCD-EFGJ-KMNP-QRS with the
  // caret at 8, and the h then restores the groups.
  await userEvent.type(field, '{Backspace}h', { initialSelectionStart: 9, initialSelectionEnd: 9 })
  expect([field.value, field.selectionStart]).toEqual(['ABCD-EFGH-JKMN-PQRS', 9])
})
