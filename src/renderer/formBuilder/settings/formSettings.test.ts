/*
 * Checks the helpers behind a form's settings: who gets email alerts, whether a link name or web
 * address is acceptable, and what clients can do after sending. The cases feed in untidy input,
 * such as stray spaces, capitals and duplicates, and expect tidy values or the exact message
 * shown.
 */
import { expect, test } from 'vitest'

import { formOf } from '#renderer/formspec/edit/testForms.ts'
import type { FormRow } from '#shared/forms/forms.ts'

import {
  alertList,
  emailProblem,
  linkProblem,
  normalizeSlug,
  recipientsOf,
  recipientsSummary,
  setSubmitError,
  slugProblem,
  successActions,
} from './formSettings.ts'

/**
 * The capital and the trailing space are intended: the address must be trimmed and matched without
 * regard to case.
 */
const ana = { id: 'ana', name: 'Ana Ruiz', email: 'Ana@willow.example ' }
const ben = { id: 'ben', name: null, email: null }
const form = (rest: Partial<FormRow>) =>
  ({ recipient_mode: 'all', recipients: [], notify_emails: [], ...rest }) as unknown as FormRow

test('alerts go to the recipients and to the added addresses, once each', () => {
  // Ana's address is stored as an added one too; as she is already a recipient, only the desk
  // address remains in extras.
  const stored = form({ notify_emails: ['ana@willow.example', 'desk@willow.example'] })
  const recipients = recipientsOf(stored, [ana, ben])
  expect(recipients).toEqual({ mode: 'all', chosen: [], alerts: true, extras: ['desk@willow.example'] })
  // The repeated address and the invalid one drop out. Ana plus 60 generated addresses would make
  // 61, and the list stops at 50.
  const extras = ['ANA@willow.example', 'not an address', ...Array.from({ length: 60 }, (_, at) => `a${at}@b.example`)]
  const list = alertList({ ...recipients, extras }, [ana, ben], stored)
  expect([list.length, list[0], list[1]]).toEqual([50, 'Ana@willow.example', 'a0@b.example'])
  // Ben has no email, so choosing only him leaves just the extras. In the summary below he appears
  // as "Someone", having no name either.
  expect(alertList({ ...recipients, mode: 'selected', chosen: ['ben'] }, [ana, ben], stored)).toEqual(recipients.extras)
  expect(recipientsSummary({ ...recipients, mode: 'selected', chosen: ['ana', 'ben'] }, [ana, ben], stored)).toBe(
    'Ana Ruiz, Someone · email alerts on',
  )
  expect(emailProblem('Desk@willow.example', recipients.extras)).toBe('That address is already on the list.')
  expect(emailProblem('desk@willow', [])).toMatch(/^Enter an email address/)
})

// Cleaning and judging are separate steps: the slug of 81 letters is not cut short, but reported
// as too long.
test.each([
  ['  Intake Form 2024!', 'intake-form-2024', null],
  ['!!', '', 'Use at least 3 letters or numbers.'],
  ['Contact us', 'contact-us', 'Another form already uses this address.'],
  ['a'.repeat(81), 'a'.repeat(81), 'Use 80 characters or fewer.'],
])('the link of %s', (typed, slug, problem) => {
  expect(normalizeSlug(typed)).toBe(slug)
  expect(slugProblem(slug, ['contact-us'])).toBe(problem)
})

test.each([
  ['https://www.willow.example/thanks', ''],
  ['willow.example', 'Enter a full address, starting with https://'],
  ['http://willow.example', 'Use a secure address (https://).'],
  ['javascript:alert(1)', 'Use a secure address (https://).'],
  ['https://willow', 'Enter a full address, like https://www.example.com.'],
])('a page to go on to: %s', (address, problem) => expect(linkProblem(address) ?? '').toBe(problem))

// The new link replaces the old one and the close button goes. Without a link only the restart
// button is left.
test('after sending, the button to start again stands first, and a blank retry label goes', () => {
  const again = { type: 'reset_form', label: 'Again' } as const
  const link = { type: 'link', label: 'Site', href: 'https://willow.example' } as const
  const spec = formOf()
  spec.states.success.actions = [{ ...link, label: 'Old' }, again, { type: 'close', label: 'Close' }]
  expect(successActions(spec, 'link', link)).toEqual([again, link])
  expect(successActions(spec, 'link', undefined)).toEqual([again])
  expect(setSubmitError(spec, { retry_label: ' ' }).states.submit_error).not.toHaveProperty('retry_label')
})
