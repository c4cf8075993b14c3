/*
 * Checks two decisions against one stored rule per case: whether the line is in ring mode, and
 * whether this device rings. They can differ: a rule without targets gives true, then false.
 */
import { expect, test } from 'vitest'

import { createRingRouting } from './ringRoutingCore.ts'

const rule = (fields: object) => JSON.stringify({ ring_targets: 'both', ...fields })

test.each([
  { why: 'a line without a rule', stored: null, ringMode: true, here: true },
  { why: 'a rule without targets rings the phone only', stored: '{}', ringMode: true, here: false },
  { why: 'voicemail all day', stored: rule({ default_mode: 'voicemail' }), ringMode: false, here: false },
  { why: 'rings while open', stored: rule({ default_mode: 'ai', hours: 'practice' }), ringMode: true, here: true },
  {
    why: 'one slot rings',
    stored: rule({ default_mode: 'ai', schedule: [{ mode: 'ring' }] }),
    ringMode: true,
    here: true,
  },
  {
    why: 'practice hours replace the schedule',
    stored: rule({ default_mode: 'ai', hours: 'practice', open_mode: 'ai', schedule: [{ mode: 'ring' }] }),
    ringMode: false,
    here: false,
  },
  { why: 'an unreadable rule', stored: '{', ringMode: true, here: false },
  { why: 'the ring’s own targets win', stored: rule({}), targets: 'mobile', ringMode: true, here: false },
])('ring routing: $why', ({ stored, targets, ringMode, here }) => {
  // For the stored text "{" parsing throws, so each decision falls back on its own default, true
  // and then false. Where a case names targets, the second decision doesn't read the rule at all.
  const routing = createRingRouting({ storedRule: () => stored, warn: () => {} })
  expect([routing.isRingMode('l'), routing.shouldRingOnDevice('l', targets)]).toEqual([ringMode, here])
})
