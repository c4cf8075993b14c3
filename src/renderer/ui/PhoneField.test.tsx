/*
 * Checks the text that the phone field shows for stored, typed and pasted input, first on the
 * plain function and then by typing into the drawn field.
 */
import { render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { useState } from 'react'
import { expect, test } from 'vitest'

import { PhoneField, phoneFieldText } from './PhoneField.tsx'

test.each([
  { why: 'a stored number', text: '+15552014477', shows: '(555) 201-4477' },
  { why: 'the leading 1 goes', text: '1 555 2', shows: '(555) 2' },
  { why: 'a number abroad stays whole', text: '+44 20 7946 0958', shows: '+44 20 7946 0958' },
  { why: 'so does its beginning', text: '+', shows: '+' },
  { why: 'nothing is cut from two numbers', text: '555-201-4477 555-201-4478', shows: '555-201-4477 555-201-4478' },
  { why: 'an emergency code is no area code', text: '911', shows: '911' },
])('phoneFieldText: $why', ({ text, shows }) => expect(phoneFieldText(text)).toBe(shows))

test('a number abroad is typed in one go', async () => {
  // The field is controlled, so it needs a parent that hands each changed value back. With a fixed
  // value, every key press would be undone.
  function Form() {
    const [value, setValue] = useState('')
    return <PhoneField value={value} onChange={setValue} />
  }
  render(<Form />)
  await userEvent.click(screen.getByRole('textbox'))
  // After the first key the value is a lone "+", which must stay for the rest to follow.
  await userEvent.keyboard('+44 20')
  expect(screen.getByRole('textbox')).toHaveProperty('value', '+44 20')
})
