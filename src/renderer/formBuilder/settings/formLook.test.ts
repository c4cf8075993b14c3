/*
 * Checks the rules of a form's look: what survives when a look starts or ends, which colour pairs
 * bring a warning, and how the switches for the surroundings explain themselves. The helpers are
 * pure, so each test builds a small theme and compares the result.
 */
import { expect, test } from 'vitest'

import type { ThemeSpec } from '#shared/formspec/formSpec.ts'

import { contrastWarnings, endOwnLook, ownLookSummary, setThemeValue, startOwnLook } from './formLook.ts'
import { showState, showSummary } from './showSwitches.ts'

const BRAND = '#3F6E5E'
const own = (rest: Partial<ThemeSpec> = {}): ThemeSpec => ({ schema_version: 1, custom_look: true, ...rest })

// toEqual on the whole theme also catches leftovers. Clearing button.color must take the then
// empty button group with it.
test('a look changes without leaving anything of the other behind', () => {
  const colored = setThemeValue({ schema_version: 1 }, 'button.color', '#112233')
  expect(colored).toEqual({ schema_version: 1, button: { color: '#112233' } })
  expect(setThemeValue(colored, 'button.color', '')).toEqual({ schema_version: 1 })

  // Holds values that must not pass into an own look: an empty logo, a radius, and a button colour
  // that is expected to count as not chosen, unlike #112233 below.
  const unchosen: ThemeSpec = { schema_version: 1, logo_url: '', button: { color: '#2FB5A8' }, shape: { radius: 12 } }
  expect(startOwnLook(unchosen)).toEqual(own())
  const kept = { show: { form_title: false }, button: { label: 'Go' } }
  const started = startOwnLook({ ...unchosen, ...kept, button: { label: 'Go', color: '#112233' } })
  expect(started).toEqual(own({ ...kept, button: { label: 'Go', color: '#112233' } }))
  // The label and the show settings outlive the own look; the colour and the font don't.
  expect(endOwnLook({ ...started, typography: { font_family: 'serif' } })).toEqual({ schema_version: 1, ...kept })
  expect(ownLookSummary({ ...started, appearance: { text_color: BRAND } })).toBe('Own look: colours')
})

// Grey #777777 on white gives 4.48, just under the limit, and less on the darker standard field.
// The last case has white text, yet stays silent because custom_look is false.
test.each([
  { why: 'the standard colours', theme: own(), warns: [] },
  {
    why: 'grey on white',
    theme: own({ appearance: { background_color: '#FFFFFF', text_color: '#777777' } }),
    warns: ['Text is hard to read on the background (4.48)', 'Answers are hard to read in the fields (3.97)'],
  },
  {
    why: 'an outline in a pale colour',
    theme: own({ button: { style: 'outline', color: '#AADDCC' } }),
    warns: ['The button text is hard to read on the background (1.39)'],
  },
  {
    why: 'colours of a theme that isn’t used',
    theme: { ...own({ appearance: { text_color: '#FFFFFF' } }), custom_look: false },
    warns: [],
  },
])('clients can read the form: $why', ({ theme, warns }) =>
  expect(contrastWarnings(theme, BRAND).map(({ text, ratio }) => `${text} (${ratio})`)).toEqual(warns),
)

// The blank practice name and the absent logo are deliberate: an element can be on and still have
// nothing to show.
test('what shows around the form follows the practice until it is chosen', () => {
  const defaults = { practiceBranding: true, poweredBy: true, hipaaBadge: true, hasLogo: false, practiceName: ' ' }
  const hidden = own({ show: { practice_name: false, kivo_branding: false } })
  expect(showState(own(), 'practice_logo', defaults)).toMatchObject({
    on: true,
    note: expect.stringMatching(/^No logo/),
  })
  expect(showState(own(), 'practice_name', defaults).offer).toBe('Show on website forms too')
  expect(showState(hidden, 'kivo_branding', defaults).note).toMatch(/^This form only. Settings › Brand is on/)
  expect(showState(own(), 'privacy_note', defaults).note).toContain('Only the practice can')
  expect(showSummary(hidden)).toBe('hides practice name, powered by kivo')
})
