import { expect, test } from 'vitest'

import { phoneFieldText } from './PhoneField.tsx'

test.each([
  { why: 'a stored number', text: '+15552014477', shows: '(555) 201-4477' },
  { why: 'the leading 1 goes', text: '1 555 2', shows: '(555) 2' },
  { why: 'a number abroad stays whole', text: '+44 20 7946 0958', shows: '+44 20 7946 0958' },
  { why: 'so does its beginning', text: '+', shows: '+' },
  { why: 'nothing is cut from two numbers', text: '555-201-4477 555-201-4478', shows: '555-201-4477 555-201-4478' },
  { why: 'an emergency code is no area code', text: '911', shows: '911' },
])('phoneFieldText: $why', ({ text, shows }) => expect(phoneFieldText(text)).toBe(shows))
