/*
 * Gives the demo practice phone lines that it no longer has, along with the texts and calls that
 * came in on them. `releasedLinesOf` adds the lines as soon as it is called, so they exist before
 * any demo is seeded from its list. Its `seed` then writes the texts, the calls, a voicemail and a
 * callback request. At the end it marks every envelope on these lines as backfilled.
 */
import { leaveVoicemail, logCall, requestCallback } from '#standin/calls/history/callLogs.ts'
import type { Demo, DemoService } from '#standin/demo/demo.ts'
import { CLIENTS, DAY, DEMO, HOUR, minutesAgo } from '#standin/demo/demoPractice.ts'
import { addPastText, type DemoText } from '#standin/demo/textsDemo.ts'
import { envelopes } from '#standin/envelopes.ts'
import { releasedLines } from '#standin/lines.ts'
import type { World } from '#standin/world.ts'

import { FORMER } from './formerColleagues.ts'
import { FAMILY_PHONE, PAST_CLIENTS } from './pastContacts.ts'

const { maya, jordan, theo, grace } = CLIENTS
const { siobhan } = PAST_CLIENTS

/** Two that were given up, one of them yesterday, and one that moved to another phone company. */
const LINES = [
  { id: 'willow-intake', displayName: 'Intake', number: '+15035550112', created_at: '2024-02-05T17:00:00.000Z' },
  { id: 'willow-eastside', displayName: 'Eastside', number: '+15035550113', created_at: '2026-06-15T17:00:00.000Z' },
  {
    id: 'willow-bookkeeping',
    displayName: 'Bookkeeping',
    number: '+15035550114',
    created_at: '2026-03-02T17:00:00.000Z',
  },
] as const

/**
 * Taken from the list itself, so a text for an unknown line doesn't compile. Without `as const`
 * this would be any string.
 */
type LineId = (typeof LINES)[number]['id']

/**
 * The number in each text is its age in minutes, so a larger one is older: `400 * DAY - 20` is the
 * reply that came twenty minutes after `400 * DAY`.
 */
const TEXTS: [LineId, phone: string, DemoText[]][] = [
  [
    'willow-intake',
    maya.phone,
    [
      [400 * DAY, 'client', 'Hi, is this the right number for a first appointment?'],
      [400 * DAY - 20, 'practice', 'It is. We’ll call you this afternoon.'],
    ],
  ],
  ['willow-bookkeeping', jordan.phone, [[40 * DAY, 'practice', 'Hi Jordan, your receipt for October is ready.']]],
  [
    'willow-eastside',
    grace.phone,
    [
      [DAY + 7 * HOUR, 'practice', 'Hi Grace, we’re moving back to the main office on Monday.'],
      [DAY + 6 * HOUR, 'client', 'Thanks for telling me. Is parking free there?'],
    ],
  ],
  ['willow-eastside', theo.phone, [[DAY + 5 * HOUR, 'client', 'See you at the new place!']]],
  [
    'willow-eastside',
    FAMILY_PHONE,
    [[DAY + 4 * HOUR, 'client', 'It’s Lena. Please don’t tell my mother that I come to see you.']],
  ],
]

/**
 * The marking has to stay the last step, because it reaches only the envelopes that are there by
 * then. It spreads the old `meta`, so direction and the like survive.
 */
function seed(world: World): void {
  for (const [lineId, phone, texts] of TEXTS) for (const text of texts) addPastText(world, lineId, phone, text)

  const eastside = 'willow-eastside'
  const ago = (minutes: number) => ({ at: minutesAgo(world, minutes) })
  // A day after the texts with the same client, as 399 days is less than 400.
  logCall(world, 'willow-intake', {
    phone: maya.phone,
    outcome: 'answered',
    answeredBy: FORMER.name,
    duration_s: 420,
    ...ago(399 * DAY),
  })
  logCall(world, 'willow-bookkeeping', { phone: jordan.phone, outcome: 'missed', ...ago(39 * DAY) })
  logCall(world, eastside, { phone: theo.phone, outcome: 'missed', ...ago(DAY + 3 * HOUR) })
  leaveVoicemail(world, eastside, { phone: siobhan.phone, ...ago(DAY + 2 * HOUR) })
  // The logged call is kept because the callback request is attached to it.
  const asked = logCall(world, eastside, { phone: grace.phone, outcome: 'ai_handled', ...ago(DAY + HOUR) })
  requestCallback(world, eastside, asked, { caller_phone: grace.phone, reason: 'Asks where the new office is.' })
  // It comes to the feeds only now that they have a key, and is no news.
  for (const item of envelopes(world))
    if (LINES.some(({ id }) => id === item.line_id)) item.meta = { ...item.meta, backfilled: true }
}

/** The service lists them as released, and keeps what came in on them. */
export function releasedLinesOf({ world }: DemoService): Demo {
  // Nothing is added if the world has a released line already, so a second call makes no
  // duplicates. `created_at` is split off because it belongs in `fields`, not on the line itself.
  if (releasedLines(world).length === 0)
    for (const { created_at, ...line } of LINES)
      releasedLines(world).push({
        ...line,
        practiceId: DEMO.practiceId,
        members: [DEMO.owner, DEMO.colleague],
        fields: { created_at, line_status: 'released' },
      })
  return {
    title: 'Released lines',
    seed: () => seed(world),
    sealsTo: LINES.map(({ id }) => ({ scope_type: 'line', scope_id: id })),
  }
}
