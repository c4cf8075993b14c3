/*
 * Pins down how a name is folded, checked, shortened and picked for a line. Everything under test
 * is a pure function, so the cases share no state and can run in any order. The tables pair one
 * input with one expected result.
 */
import { expect, test } from 'vitest'

import { foldNoteText } from './callerIdCopy.ts'
import {
  callerIdFromPerson,
  checkCallerId,
  foldCallerIdInput,
  initialsWithKeyWord,
  lineCallerId,
  suggestionReason,
} from './callerIdRules.ts'
import { practiceInitials } from './nameWords.ts'

/**
 * FOR is a stopword, so the initials are CMW. CENTER is generic and MENTAL a modifier, which
 * leaves WELLNESS as the key word.
 */
const WELLNESS = 'Center for Mental Wellness'

// The note shows É although é was typed, because it quotes capitals. "Harbor" loses only its lower
// case, which is no accent, so there is no note.
test('what is typed becomes what phones can show, and says so', () => {
  expect(foldCallerIdInput('Dr. Zoë & Co ').text).toBe('DR ZOE AND CO ')
  const cafe = foldCallerIdInput('café & co')
  expect([cafe.text, foldNoteText(cafe)]).toEqual(['CAFE AND CO', expect.stringContaining('É becomes E')])
  expect(foldNoteText(foldCallerIdInput('Müller'))).toBe('Phones can’t show accents, so Ü reads U.')
  expect(foldNoteText(foldCallerIdInput('Harbor'))).toBeNull()
})

// The comma row and the one after it are both 16 characters long, one over the limit. A nudge
// advises but doesn't block saving.
test.each([
  ['  ', 'empty', false],
  ['ABCDEFGHIJKLMN,P', 'error', false],
  ['ABCDEFGHIJKLMNOP', 'error', false],
  ['1234', 'error', false],
  ['CMW', 'nudge', true],
  ['ABCDEFGHIJKLMNO', 'max', true],
  ['HARBOR POINT', 'ok', true],
])('"%s" is %s', (name, level, canSave) =>
  expect(checkCallerId(name, initialsWithKeyWord(WELLNESS))).toMatchObject({ level, canSave }),
)

// The first name is both too long and holds a comma; the comma is reported because it is checked
// before the length.
test('a check names the first thing that is wrong, and offers a better name', () => {
  expect(checkCallerId('ABCDEFGHIJKLMN,P').message).toContain('“,”')
  expect(checkCallerId('CMW', initialsWithKeyWord(WELLNESS)).useInstead).toBe('CMW WELLNESS')
})

// PLLC falls away at the end, so it adds no letter. "RN NEUROPSYCHOLOGY" would be 18 characters,
// hence no suggestion. Without THE, "The Clinic" is a single word, which gives null.
test.each([
  [WELLNESS, { initials: 'CMW', suggestion: 'CMW WELLNESS' }],
  ['Harbor Point Family Therapy PLLC', { initials: 'HPFT', suggestion: 'HPFT THERAPY' }],
  ['The Neuropsychological Institute', { initials: 'NI', suggestion: 'NI INSTITUTE' }],
  ['Rehabilitation and Neuropsychology', { initials: 'RN', suggestion: null }],
  ['The Clinic', null],
])('the initials of %s', (name, initials) => expect(initialsWithKeyWord(name)).toEqual(initials))

// The full practice name is recognised first, whatever its length: here it has 26 characters.
test.each([
  ['CENTER FOR MENTAL WELLNESS', 'Your practice name'],
  ['CMW WELLNESS', 'Initials and what you do'],
  ['WELLNESS', 'First word'],
  ['MENTAL WELLNESS', 'Shortened'],
])('%s is proposed as "%s"', (name, reason) => expect(suggestionReason(name, WELLNESS)).toBe(reason))

// A title alone stays as it is, since there is no last name to put after DR. The hyphen splits a
// name: all three words make 31 characters, so the first initial and WHITFIELD are used.
test.each([
  ['Dr. Robin Vale', 'DR VALE'],
  ['Doctor', 'DOCTOR'],
  ['Robin Vale, LCSW', 'ROBIN VALE'],
  ['Alexandria Montgomery-Whitfield', 'A WHITFIELD'],
  ['...', ''],
])('the line of %s shows "%s"', (person, name) => expect(callerIdFromPerson(person)).toBe(name))

// The last case has the status "listed" and is still toll-free, because the number alone is
// enough.
test('a line shows its own name, else the practice’s, else what the carrier lists; toll-free ones show none', () => {
  const line = { telnyx_number: '+15551234567', cnam_status: 'listed', cnam: 'OLD NAME' }
  expect(lineCallerId({ ...line, caller_id_name_override: ' DESK ' }, 'HARBOR')).toMatchObject({ name: 'DESK' })
  expect(lineCallerId(line, 'HARBOR')).toMatchObject({ name: 'HARBOR', source: 'practice' })
  expect(lineCallerId(line, null)).toMatchObject({ name: 'OLD NAME', source: 'practice' })
  expect(lineCallerId({ ...line, telnyx_number: '+18005551234' }, 'HARBOR')).toEqual({ tollFree: true })
})

// Both names begin with H and P, so each falls back to the first two letters of its first word. A
// name without letters or digits gives "?".
test('practices with the same initials are told apart', () => {
  const [harbor, hill] = ['Harbor Point Therapy', 'Hill Pond Counseling']
  expect([
    practiceInitials(harbor, []),
    practiceInitials(harbor, [hill]),
    practiceInitials(hill, [harbor]),
    practiceInitials('***', []),
  ]).toEqual(['HP', 'HA', 'HI', '?'])
})
