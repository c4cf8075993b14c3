import { expect, test } from 'vitest'

import { buildElement } from './elementTypes.ts'
import { isSignupOnlyForm, subscribeLabelText } from './subscribe.ts'

const box = buildElement('subscribe', { list_id: 'news', label: 'Join {list}.' })
const older = { ...box, input: undefined, mode: 'submit' as const }
const email = buildElement('email')

test.each([
  {
    why: 'a box and a name',
    elements: [box, buildElement('text', { id: 'First_Name' }), buildElement('heading')],
    is: true,
  },
  { why: 'the older kind with an e-mail question', elements: [older, email], is: true },
  { why: 'the older kind alone', elements: [older], is: false },
  { why: 'a box and an e-mail question', elements: [box, email], is: false },
  { why: 'a box without a list', elements: [{ ...box, list_id: ' ' }], is: false },
  { why: 'a tick box', elements: [{ ...box, input: 'checkbox' as const }], is: false },
])('$why only signs up: $is', ({ elements, is }) => expect(isSignupOnlyForm({ elements })).toBe(is))

test('the consent words take names as they are, and do without them', () => {
  expect(subscribeLabelText({ ...box, list_name: ' News ' }, { practiceName: 'A$&B' })).toMatch(
    /^Join News\. Yes, send me News emails from A\$&B\. /,
  )
  expect(subscribeLabelText(box, {})).toMatch(/^Join \{list\}\. Yes, send me emails from Your Provider\. /)
  expect(subscribeLabelText({ ...box, input: 'phone' }, {})).toBe('Join {list}.')
})
