/*
 * Checks the pure edit helpers of a sign-up question against one small form that holds an email
 * question and the sign-up itself. The first test chains updateSubscribe calls, so each result is
 * the input of the next and the words must survive several rewrites. The others cover the renaming
 * done before publishing and the messages that block it.
 */
import { expect, test } from 'vitest'

import { field, formOf } from '#renderer/formspec/edit/testForms.ts'
import type { FormSpec } from '#shared/formspec/formSpec.ts'
import type { SubscribeElement } from '#shared/formspec/subscribe.ts'

import { subscribeProblem, syncSubscribeNames, updateSubscribe } from './subscribeEdits.ts'

const NEWS = { list_id: 'news', name: 'News' }
const context = { practice: 'Willow', lists: [NEWS] }
/**
 * The label still holds the raw {practice} mark, as a question does before any name has been
 * filled in. Overrides are spread last, so a test states just what differs.
 */
const signUp = (rest: Partial<SubscribeElement> = {}) =>
  field('s', 'subscribe', {
    list_id: '',
    input: 'email',
    label: 'By subscribing you agree to get emails from {practice}. Unsubscribe anytime.',
    placeholder: 'Your email',
    required: true,
    ...rest,
  }) as SubscribeElement
const withEmail = formOf(field('mail', 'email'), signUp())

test('picking a list and switching the kind rewrite the default words only', () => {
  // The mark in the label and the new list_id both allow rewording here, and the practice name
  // replaces the mark.
  const listed = updateSubscribe(withEmail, signUp(), { list_id: 'news' }, context)
  expect(listed).toMatchObject({ list_name: 'News', label: expect.stringContaining('emails from Willow.') })

  // The label now reads Willow instead of the mark, yet it must still count as a default, so the
  // tick box words replace it.
  const ticked = updateSubscribe(withEmail, listed, { input: 'checkbox' }, context)
  expect(ticked).toMatchObject({ label: 'Sign me up for News from Willow.', email_field_id: 'mail' })
  expect(ticked).not.toHaveProperty('required')
  // The tick box dropped required and the placeholder, so going back to a text box has to supply
  // both again.
  const back = updateSubscribe(withEmail, ticked, { input: 'phone' }, context)
  expect(back).toMatchObject({
    placeholder: 'Your mobile number',
    required: true,
    label: expect.stringMatching(/STOP/),
  })
  expect(back).not.toHaveProperty('email_field_id')

  // This label has a mark and the kind changes, so rewording is allowed, but it equals none of the
  // default sentences and stays.
  const own = updateSubscribe(withEmail, signUp({ label: 'Join us, {practice}!' }), { input: 'phone' }, context)
  expect(own.label).toBe('Join us, {practice}!')
})

test('a renamed list reaches the words that Kivo wrote', () => {
  // Old is no longer in the lists. The label is recognised through the stored list_name alone.
  const checkbox = signUp({
    list_id: 'news',
    list_name: 'Old',
    input: 'checkbox',
    label: 'Sign me up for Old from Willow.',
  })
  const spec = syncSubscribeNames(formOf(checkbox, field('q')), [NEWS], 'Willow')
  expect(spec.elements[0]).toMatchObject({ list_name: 'News', label: 'Sign me up for News from Willow.' })
  // A second run has nothing to change and must return the very same object, hence toBe and not
  // toEqual.
  expect(syncSubscribeNames(spec, [NEWS], 'Willow')).toBe(spec)
})

// Columns are the case, the form, the overrides, the known list ids and the expected message. The
// first case also has an empty label, which fixes the order: the missing list is reported first.
test.each<[string, FormSpec, Partial<SubscribeElement>, string[] | null, string | null]>([
  ['no list', withEmail, { label: '' }, null, 'Pick a list for signups.'],
  ['a deleted list', withEmail, { list_id: 'gone' }, ['news'], 'This list was deleted. Pick another.'],
  ['lists that aren’t known yet', withEmail, { list_id: 'gone' }, null, null],
  [
    'a tick box without an address',
    formOf(signUp()),
    { list_id: 'news', input: 'checkbox' },
    ['news'],
    'Add an Email question. A checkbox signup needs one.',
  ],
])('what keeps a sign-up from being published: %s', (_why, spec, rest, listIds, problem) =>
  expect(subscribeProblem(spec, signUp(rest), listIds)).toBe(problem),
)
