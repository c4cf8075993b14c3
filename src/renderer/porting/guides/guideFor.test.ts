/*
 * Checks the guides against the forms they describe, mostly by building one for each source and
 * variant and looking for contradictions in its wording. `faultsOf` does that sweep, so a new
 * carrier listed in `SOURCES` is covered without a new test. The other tests fix single examples:
 * titles, the lookup by field, when a PIN is required and the words for uploading proof.
 */
import { expect, test } from 'vitest'

import { accountHints, guideFor, itemForField, proofCopy } from './guideFor.ts'
import type { GuideField, PortingGuide } from './guideParts.ts'
import { GUIDE_STEPS, type GuideStepKey } from './guideSteps.ts'
import { SOURCES } from './sources.ts'

const context = { phone: '(512) 555-0123', fax: false }
/**
 * A source without variants is built once with null; an empty list would drop it from the sweep.
 */
const guides = SOURCES.flatMap(({ id, variants }) =>
  (variants.length > 0 ? variants : [null]).map((variant) => guideFor(id, variant, context)),
)

/**
 * Being a `Record` over `GuideField`, it won't type-check until a newly added field is given its
 * step.
 */
const STEP_OF: Record<GuideField, GuideStepKey> = {
  account_number: 'account',
  pin: 'account',
  btn: 'account',
  address: 'address',
  signer: 'address',
  proof: 'bill',
}

/**
 * Returns sentences instead of asserting, so that one failed run names every guide and item at
 * fault.
 */
function faultsOf(guide: PortingGuide): string[] {
  const hints = accountHints(guide, { wireless: false }, context.phone)
  return guide.items.flatMap(({ id, title, field, goesIn, shots = [], thumb }) => {
    // Reads the step numbers out of the wording: "(step 3)" gives "3", and "(steps 3–4)" gives "3"
    // and "4". The range has to be written with an en dash, and only its two ends are captured.
    const steps = /steps? (\d)(?:–(\d))?/.exec(goesIn)?.slice(1) ?? []
    // `findIndex` counts from 0 and the wording from 1, hence the + 1. An item with no field gives
    // null and skips the step check.
    const step = field && GUIDE_STEPS.findIndex(({ key }) => key === STEP_OF[field]) + 1
    // An item whose `goesIn` ends with the phone number tells people the value itself, so it
    // needn't name a step.
    const filledIn = goesIn.endsWith(context.phone)
    const faults = [
      step && !filledIn && !steps.includes(`${step}`) && 'names the wrong step',
      /passcode/.test(goesIn) && !hints.passcode && 'names a passcode that nobody asks for',
      /username/.test(goesIn) && !hints.username && 'names a username that nobody asks for',
      thumb && !shots.includes(thumb) && 'has a thumbnail that the viewer doesn’t show',
      guide.items.filter((item) => item.id === id).length > 1 && 'shares its id',
    ]
    return faults.filter(Boolean).map((fault) => `${guide.subtitle}, ${title}: ${fault}`)
  })
}

test('each item sends people to the step that asks for it, and to a field that is there', () => {
  // Comparing with an empty list makes the failure message print the faults themselves.
  expect(guides.flatMap(faultsOf)).toEqual([])
})

test.each([
  { source: 'att', variant: null, subtitle: 'AT&T · mobile number', title: 'What to get from AT&T' },
  { source: 'google_voice', variant: 'mobile', subtitle: 'Google Voice · personal account' },
  { source: 'spruce', variant: null, fax: true, subtitle: 'Spruce · fax number' },
  { source: 'a newer source', variant: null, subtitle: 'Something else', title: 'What to ask your provider for' },
])('$source $variant gives "$subtitle"', ({ source, variant, fax = false, ...gives }) => {
  // "a newer source" stands for one that this code doesn't know: it has to give the general guide,
  // not throw.
  expect(guideFor(source, variant, { ...context, fax })).toMatchObject(gives)
})

test('a field finds its item, and none where the guide has none', () => {
  // `index` counts from 0, so 1 is the second item on the checklist.
  expect(itemForField(guideFor('spruce', null, context), 'pin')).toMatchObject({ index: 1, item: { id: 'details' } })
  expect(itemForField(guideFor('ringcentral', null, context), 'proof')).toBeNull()
})

test('the transfer PIN is required for mobile numbers and for Google Voice', () => {
  // Google Voice needs the PIN even when the port isn't wireless; for Ooma, `wireless` alone
  // decides.
  const required = (source: string, wireless: boolean) =>
    accountHints(guideFor(source, null, context), { wireless }, context.phone).pinRequired
  expect([required('google_voice', false), required('ooma', true), required('ooma', false)]).toEqual([
    true,
    true,
    false,
  ])
})

test.each([
  {
    source: 'google_voice',
    type: 'screenshot' as const,
    title: 'Upload a screenshot of Google Voice showing your number unlocked',
  },
  { source: 'att', type: 'screenshot' as const, title: 'Upload a screenshot of your AT&T account showing the number' },
  {
    source: 'other',
    type: 'screenshot' as const,
    title: 'Upload a screenshot of your online account showing the number',
  },
  { source: 'other', type: null, title: 'Upload a recent bill' },
  { source: 'spruce', type: null, title: 'Upload a recent Spruce bill' },
])('the proof of $source as $type: $title', ({ source, type, title }) => {
  const copy = proofCopy(guideFor(source, null, context), type)
  expect(copy.title).toBe(title)
  // The switch offers the other kind of proof, and a `type` of null counts as a bill.
  expect(copy.switchTo.type).toBe(type === 'screenshot' ? 'bill' : 'screenshot')
})
