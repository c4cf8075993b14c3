/*
 * Checks the rules behind the knowledge page without rendering it: refusals turned into sentences,
 * the limit on suggested answers, parsing of lists and links, the parts of an address that callers
 * hear, the lines that use the knowledge, and the merge on saving. The tests share no changing
 * state. `refused` and `answers` build their input, and times and service calls are passed in as
 * arguments, so the results don't depend on the clock or a network.
 */
import { expect, test } from 'vitest'

import { saveLists } from '#renderer/receptionist/saveLists.ts'
import type { ServerLine } from '#shared/lines/lines.ts'
import type { PracticeKnowledge } from '#shared/practice/receptionist.ts'

import { addressLabel, addressSegments, displayParts } from './addressSegments.ts'
import { videoErrors, withScheme } from './helpVideos.ts'
import { fieldsErrorText, savedFieldErrors } from './knowledgeErrors.ts'
import { restoreAnswer, suggestHelp, toggleSuggest } from './practiceAnswers.ts'
import { changesIn, parseList, textsOf } from './serviceTexts.ts'
import { usedBy } from './usedBy.ts'

/**
 * The details follow the marker as JSON. The text before the marker imitates what an Electron IPC
 * call puts in front of an error, and the reader has to skip it.
 */
const refused = (...details: { path: unknown[]; message: string }[]) =>
  new Error(`Error invoking remote method 'x': Error: INVALID_FIELDS: ${JSON.stringify(details)}`)

test('a refusal is shown at the field of the edited video, and names any other video', () => {
  // The dialog edits index 0, so the first detail lands at its `url` field, where a message
  // mentioning https is swapped for the fixed sentence. Index 2 is another video and goes to
  // `other`, counted from one: 2 + 1 gives "Video 3".
  const error = refused(
    { path: ['help_videos', 0, 'url'], message: 'Must use HTTPS' },
    { path: ['help_videos', 2, 'title'], message: 'Too long' },
  )
  expect(savedFieldErrors(error, 0)).toEqual({
    fields: { url: 'Use a link that starts with https://' },
    other: 'Video 3: Too long',
  })
  // The message is empty, so the path alone has to identify the suggestion limit.
  expect(fieldsErrorText(refused({ path: ['faqs', 4, 'suggest'], message: '' }))).toBe(
    'You can suggest up to 3. Turn one off first.',
  )
  // The marker is there but the JSON is broken. That still counts as a refusal, with no details,
  // and gives the general sentence.
  expect(fieldsErrorText(new Error('INVALID_FIELDS: [oops'))).toBe('Couldn’t save. Check what you entered.')
  // Without the marker the result is null, which leaves the wording to the caller.
  expect(savedFieldErrors(new Error('ADMIN_REQUIRED: Only admins.'), 0)).toBeNull()
})

/**
 * An unmarked answer has no `suggest` key at all, since `toEqual` would tell `false` from a
 * missing key.
 */
const answers = (...marks: boolean[]) =>
  marks.map((suggest, index) => ({ question: `${index}?`, answer: 'Yes', ...(suggest && { suggest: true as const }) }))

test('at most three answers are suggested, also after an undo', () => {
  expect(toggleSuggest(answers(true, true, true, false), 3)).toHaveProperty('error')
  expect(toggleSuggest(answers(true, true, true), 0)).toEqual({ list: answers(false, true, true) })
  const [removed] = answers(true)
  // Position 9 lies past the end, where `toSpliced` appends, so `at(-1)` finds the restored
  // answer. With three marks present it loses its own; with two it keeps it.
  const restored = (...marks: boolean[]) => removed && restoreAnswer(answers(...marks), 9, removed).at(-1)?.suggest
  expect([restored(true, true, true), restored(true, true)]).toEqual([undefined, true])
  expect(suggestHelp(answers(false))).toMatch(/your first one shows\.$/)
  expect(suggestHelp(answers(false, false, false, false))).toMatch(/your first 3 show\.$/)
})

test('only edited lists are saved, tidied', () => {
  const stored = textsOf({ services: ['Aetna'], custom_info: 'Parking' })
  // Only `services` differs from the stored text, so the other two keys are missing from the
  // result.
  expect(changesIn({ ...stored, services: 'Aetna,, Cigna ,,' }, stored)).toEqual({ services: ['Aetna', 'Cigna'] })
  // The text holds 51 items and an empty piece after the last comma; the list is cut to 50.
  expect(parseList('x,'.repeat(51))).toHaveLength(50)
})

test.each([
  { typed: ' youtu.be/abc', gives: 'https://youtu.be/abc', error: undefined },
  { typed: 'http://a.example', gives: 'http://a.example', error: 'Use a link that starts with https://' },
  { typed: 'javascript:alert(1.5)', gives: 'javascript:alert(1.5)', error: 'Use a link that starts with https://' },
  { typed: 'parking', gives: 'parking', error: 'Use a link that starts with https://' },
])('the link "$typed" is read as $gives', ({ typed, gives, error }) => {
  const url = withScheme(typed)
  expect(url).toBe(gives)
  expect(videoErrors({ title: 'A', url, about: '' }).url).toBe(error)
})

const address = '12 Main St, Suite 4, Austin, tx 78701-1234'

test.each([
  { mode: 'full', shared: '12 Main St, Suite 4, Austin, TX 78701-1234', label: 'full address' },
  { mode: 'city_state', shared: 'Austin, TX', label: 'Austin, TX' },
] as const)('callers hear "$shared" of an address in the mode $mode', ({ mode, shared, label }) => {
  const segments = addressSegments(mode, displayParts({ business_address: address }), address)
  // Shared pieces must come out as one segment, while all segments joined must still read as the
  // whole address, with "tx" in capitals.
  expect(segments.filter((segment) => segment.shared).map(({ text }) => text)).toEqual([shared])
  expect(segments.map(({ text }) => text).join('')).toBe('12 Main St, Suite 4, Austin, TX 78701-1234')
  expect(addressLabel(mode, segments)).toBe(`Shared with callers: ${label}`)
})

test('an address that can’t be split stays private, unless all of it is shared', () => {
  const segments = addressSegments('city_state', displayParts({ address: 'Room 5.' }), 'Room 5.')
  expect(segments).toEqual([{ text: 'Room 5', shared: false }])
  expect(addressLabel('city_state', segments)).toBe('Not shared with callers')
  expect(displayParts({ business_address_parts: { zip: '78701' } })?.postal_code).toBe('78701')
})

test('the lines listed are those whose calls reach the AI now or at some hours', () => {
  const now = Date.parse('2026-03-04T12:00:00Z')
  // The spread comes last, so a test line can override the defaults, which alone route nothing to
  // the AI.
  const line = (id: string, more: Partial<ServerLine>): ServerLine => ({
    id,
    display_name: id,
    telnyx_number: '',
    ...more,
  })
  const closure = (until: string) => ({ mode: 'ai', until }) as unknown as NonNullable<ServerLine['closure']>
  // "was closed" has an AI closure that ended a day before `now`. "turned off" would reach the AI
  // by its default mode and is left out only because its id is in the set.
  const lines = [
    line('after hours', { forwarding_rule: { hours: 'practice', open_mode: 'ring', closed_mode: 'ai' } }),
    line('rings', {}),
    line('closed', { closure: closure('2026-03-05T00:00:00Z') }),
    line('was closed', { closure: closure('2026-03-03T00:00:00Z') }),
    line('turned off', { forwarding_rule: { default_mode: 'ai' } }),
  ]
  const names = usedBy(lines, true, now, new Set(['turned off'])).map(({ name }) => name)
  expect(names).toEqual(['after hours', 'closed', 'Website chat'])
})

test('a list is saved with what was changed here, and with a colleague’s changes to the rest', async () => {
  const bio = (name: string, ...specialties: string[]) => ({ name, title: 'LPC', specialties })
  const before: PracticeKnowledge = { therapist_bios: [bio('Ana'), bio('Bo')] }
  const newest: PracticeKnowledge = { therapist_bios: [bio('Ana'), bio('Bo', 'Teens')] }
  const changes: PracticeKnowledge = { therapist_bios: [bio('Ana', 'EMDR'), bio('Bo')] }
  // `save` returns what it was sent, so the result shows the merge itself: Ana's change from here,
  // and Bo's from the newest read.
  const saved = await saveLists(changes, before, { save: async (sent) => sent, read: async () => newest })
  expect(saved.therapist_bios).toEqual([bio('Ana', 'EMDR'), bio('Bo', 'Teens')])
})
