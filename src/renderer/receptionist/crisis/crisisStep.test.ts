/*
 * Plays lists of events through `crisisStep` and checks what would be sent and what the screen
 * would show. No request is made: effects are only collected, and the service's answers are
 * written into each case as `read`, `unread`, `saved` or `refused` events. The order of events
 * therefore stands for the timing, such as a change made before the answer to an earlier save. The
 * first table runs settings that send each change at once, the second those that wait for `save`.
 */
import { expect, test } from 'vitest'

import { crisisSummary, type CrisisConfig } from '#shared/calls/crisis.ts'

import {
  crisisStart,
  crisisStep,
  isNotOnYet,
  isUnsaved,
  knownCrisis,
  shownDraft,
  type CrisisEffect,
  type CrisisEvent,
  type CrisisState,
  type DraftContact,
} from './crisisStep.ts'

/**
 * On call by `user_id`, with no number of their own; the cases expect such a contact to be saved
 * unchanged.
 */
const ANA = { name: 'Ana', number: '', user_id: 'ana' }
const BEN = { name: 'Ben', number: '+4512345678' }
const NONE: CrisisConfig = { mode: '988_only', oncall: [], ring_secs: 25 }
const ONE: CrisisConfig = { mode: 'oncall_then_988', oncall: [ANA], ring_secs: 25 }
const TWO: CrisisConfig = { ...ONE, oncall: [ANA, BEN] }

/**
 * Numbers rows by position, as `draftOf` does when a record becomes a draft.
 */
const rows = (...contacts: CrisisConfig['oncall']): DraftContact[] =>
  contacts.map((contact, row) => ({ ...contact, row }))
const change = (fields: Partial<CrisisState['draft']>): CrisisEvent => ({ type: 'change', fields: { ...fields } })
const list = (...contacts: CrisisConfig['oncall']) => change({ oncall: rows(...contacts) })
const saved = (config: CrisisConfig): CrisisEvent => ({ type: 'saved', config })
/**
 * The number must be that of the read under way, or `crisisStep` ignores the answer. Reads count
 * up from 1: after the first opening is answered, the next read is number 2.
 */
const read = (number: number, config: CrisisConfig): CrisisEvent => ({
  type: 'read',
  read: number,
  config,
  testNumber: true,
})
const onCallFirst = change({ mode: 'oncall_then_988' })
/**
 * The two texts tell the stages apart: 'Who knows?' stands until the settings are read again, and
 * 'No.' replaces it if that read shows they weren't stored.
 */
const refused: CrisisEvent = { type: 'refused', error: 'Who knows?', refusal: 'No.' }
const lost = (number: number): CrisisEvent => ({ type: 'unread', read: number, error: 'Offline.' })

/**
 * Starts from a fresh state and hands each step's state to the next, while the effects of all
 * steps pile up in order. `sent` thus holds every config that was to be saved, not just the last,
 * and the other fields describe the state after the final event.
 */
function play(events: CrisisEvent[], live = true) {
  let state = crisisStart(live, '+15035550110')
  const effects: CrisisEffect[] = []
  for (const event of events) {
    const step = crisisStep(state, event)
    state = step.state
    effects.push(...step.effects)
  }
  // Null before this opening's read is answered and after a failed one, which gives `names: null`
  // rather than an empty list.
  const shown = shownDraft(state)
  return {
    sent: effects.flatMap((effect) => (effect.type === 'send' ? effect.config : [])),
    reads: effects.filter(({ type }) => type === 'read').length,
    summary: crisisSummary(knownCrisis(state)),
    names: shown?.oncall.map(({ name }) => name) ?? null,
    notOnYet: !!shown && isNotOnYet(shown),
    nobodyLeft: state.nobodyLeft,
    error: state.error,
    unsaved: isUnsaved(state),
  }
}

/**
 * `gives` names only the fields that matter to the case, since `toMatchObject` ignores the others.
 * Arrays in it must still match in full, so `sent: []` proves that nothing was sent.
 */
interface Case {
  why: string
  stored?: CrisisConfig
  events: CrisisEvent[]
  gives: Partial<ReturnType<typeof play>>
}

const GIVE_988 = 'Give 988 and alert you'

// Each case starts after an opening whose read 1 returned `stored`, or `NONE` if that is left out.
// In the case of one save at a time, adding Ben sends `TWO`; 30 and then 45 seconds only alter the
// draft while that save runs; `saved(TWO)` then sends 45, and 30 is never sent.
test.each<Case>([
  {
    why: 'on-call with nobody listed is only a draft',
    events: [onCallFirst, change({ ring_secs: 45 })],
    gives: { sent: [], notOnYet: true, summary: GIVE_988 },
  },
  {
    why: 'leaving drops the choice that was never on',
    events: [onCallFirst, { type: 'leave' }],
    gives: { sent: [], notOnYet: false },
  },
  {
    why: 'the first person stores the choice too',
    events: [onCallFirst, list(ANA)],
    gives: { sent: [ONE], summary: GIVE_988 },
  },
  {
    why: 'removing the last person stores 988 only, and the next one turns on-call back on',
    stored: ONE,
    events: [list(), saved(NONE), list(BEN)],
    gives: { sent: [NONE, { ...ONE, oncall: [BEN] }] },
  },
  {
    why: 'after the last removal the screen says so',
    stored: ONE,
    events: [list(), saved(NONE)],
    gives: { nobodyLeft: true, notOnYet: true, summary: GIVE_988 },
  },
  {
    why: 'until that is stored, the summary still names the person who would be rung',
    stored: ONE,
    events: [list()],
    gives: { nobodyLeft: false, summary: 'Call Ana first, then 988' },
  },
  {
    why: 'a removal that waits behind another save survives leaving',
    stored: NONE,
    events: [onCallFirst, list(ANA), list(), { type: 'leave' }, saved(ONE)],
    gives: { sent: [ONE, NONE] },
  },
  {
    why: 'one save at a time, then only the newest change',
    stored: ONE,
    events: [list(ANA, BEN), change({ ring_secs: 30 }), change({ ring_secs: 45 }), saved(TWO)],
    gives: { sent: [TWO, { ...TWO, ring_secs: 45 }], names: ['Ana', 'Ben'] },
  },
  {
    why: 'after a refusal the service’s record shows, as it is read again',
    stored: ONE,
    events: [list(ANA, BEN), refused, read(2, ONE)],
    gives: { reads: 2, names: ['Ana'], error: 'No.' },
  },
  {
    why: 'a save whose answer was lost is no failure once it is found stored',
    stored: ONE,
    events: [list(ANA, BEN), refused, read(2, TWO)],
    gives: { names: ['Ana', 'Ben'], error: null },
  },
  {
    why: 'the same for the removal of the last person, which is told',
    stored: ONE,
    events: [list(), refused, read(2, NONE)],
    gives: { nobodyLeft: true, error: null, summary: GIVE_988 },
  },
  {
    why: 'when that read fails too, nothing is claimed and nothing can be edited',
    stored: ONE,
    events: [list(ANA, BEN), refused, lost(2), onCallFirst],
    gives: { summary: '—', names: null, sent: [TWO] },
  },
  {
    why: 'a screen that opens during a save reads after it',
    stored: ONE,
    events: [list(ANA, BEN), { type: 'open' }, saved(TWO)],
    gives: { reads: 2, summary: '—', names: null },
  },
  {
    why: 'whom a colleague adds meanwhile is neither removed nor hidden',
    stored: ONE,
    events: [list(), saved(NONE), { type: 'reread' }, read(2, { ...ONE, oncall: [BEN] })],
    gives: { sent: [NONE], names: ['Ben'], nobodyLeft: false, notOnYet: false },
  },
  {
    why: 'an earlier opening’s read is ignored',
    events: [{ type: 'open' }, read(1, TWO)],
    gives: { names: null },
  },
  {
    why: 'with nobody listed the service gives 988, whatever the mode',
    stored: { ...ONE, oncall: [] },
    events: [],
    gives: { summary: GIVE_988 },
  },
])('crisis settings: $why', ({ stored = NONE, events, gives }) =>
  expect(play([{ type: 'open' }, read(1, stored), ...events])).toMatchObject(gives),
)

// Only the opening is played beforehand, so a case gives its own answer to read 1 and `stored` has
// no effect here. With `live` false a change sends nothing, and `save` sends only a draft that
// passes the check: '+1 503 555 014' is a digit short, so `sent` stays empty. A refusal keeps the
// draft here, while live settings drop it.
test.each<Case>([
  { why: 'settings that weren’t read have nothing to edit', events: [lost(1), list(ANA)], gives: { names: null } },
  {
    why: 'opening changes nothing, not even a number from abroad',
    events: [read(1, TWO), { type: 'save' }],
    gives: { unsaved: false, sent: [] },
  },
  {
    why: 'a colleague put on call by name and a number from abroad are saved as they are',
    events: [read(1, TWO), change({ ring_secs: 30 }), { type: 'save' }],
    gives: { sent: [{ ...TWO, ring_secs: 30 }] },
  },
  {
    why: 'an incomplete number isn’t sent',
    events: [read(1, ONE), list(ANA, { name: 'Cy', number: '+1 503 555 014' }), { type: 'save' }],
    gives: { sent: [], unsaved: true },
  },
  {
    why: 'a refusal keeps what was typed',
    events: [read(1, ONE), list(ANA, BEN), { type: 'save' }, refused, read(2, ONE)],
    gives: { names: ['Ana', 'Ben'], unsaved: true, error: 'No.' },
  },
])('crisis settings with a save button: $why', ({ events, gives }) =>
  expect(play([{ type: 'open' }, ...events], false)).toMatchObject(gives),
)
