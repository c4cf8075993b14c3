/*
 * Stores whom a line rings for a caller in crisis and plays through a test of that list. No phone
 * rings: a test is just a start time and a list of people, and each request for its progress works
 * out from the clock how far it has come. The test route needs a saved list with at least one
 * person, and its id is what the progress route asks for.
 */
import { randomUUID } from 'node:crypto'

import { crisisConfigOf, type CrisisConfig, type OnCallContact } from '#shared/calls/crisis.ts'
import { profileOf } from '#standin/account/profile.ts'
import { ofLine, ofLineAsAdmin, setFields } from '#standin/lines.ts'
import { ok, refuse, type Routes } from '#standin/router.ts'
import type { World } from '#standin/world.ts'

/** How long each person's phone rings in a test. */
const RING_MS = 1500
/**
 * The message in `problemOf` spells this number out, so the two have to change together.
 */
const MAX_CONTACTS = 3

interface CrisisTest {
  startedAt: number
  oncall: OnCallContact[]
}

const testsIn = (world: World) => world.feature<Record<string, CrisisTest>>('crisisTests', () => ({}))

/** The names of people on call who don't pick up. */
export const unreachablePeople = (world: World) => world.feature<string[]>('crisisUnreachable', () => [])

/**
 * For a contact with a `user_id` the mobile in that person's profile counts, and the contact's own
 * number is ignored. Results are worked out on each request, so a changed profile shows in a
 * running test.
 */
function resultFor(world: World, { name, number, user_id }: OnCallContact): string {
  const phone = user_id ? profileOf(world, user_id).mobile : number
  if (!phone) return 'dial_failed'
  return unreachablePeople(world).includes(name) ? 'no_answer' : 'confirmed'
}

function problemOf({ mode, oncall }: CrisisConfig): string | null {
  if (mode === 'oncall_then_988' && oncall.length === 0) return 'Add at least one person on call.'
  if (oncall.length > MAX_CONTACTS) return 'Up to 3 people can be on call.'
  // A colleague passes without a look at their mobile, and the test then reports `dial_failed` if
  // there is none. Other contacts need a plus sign and 8 to 15 digits that don't start with 0:
  // "+15035550199" passes, "5035550199" doesn't.
  const isComplete = ({ number, user_id }: OnCallContact) => user_id || /^\+[1-9]\d{7,14}$/.test(number)
  return oncall.every(isComplete) ? null : 'Each person on call needs a phone number.'
}

/** Whom a line's AI receptionist rings for a caller in crisis, and the call that tests it. */
export function crisisRoutes(world: World): Routes {
  return {
    // Nobody in a crisis is on the other end of this number.
    'GET /lines/:id/crisis': ofLine(world, (line) =>
      ok({ data: line.fields?.crisis_config ?? {}, lifeline: '+15035550199' }),
    ),
    'PATCH /lines/:id/crisis': ofLineAsAdmin(world, (line, { body }) => {
      const { crisis_config } = body as { crisis_config?: unknown }
      const config = crisisConfigOf(crisis_config)
      const problem = problemOf(config)
      if (problem) return refuse(422, 'INVALID_CRISIS_CONFIG', {}, problem)
      setFields(line, { crisis_config: config })
      return ok({ data: config })
    }),
    'POST /lines/:id/crisis/test': ofLineAsAdmin(world, (line) => {
      const { oncall } = crisisConfigOf(line.fields?.crisis_config)
      if (oncall.length === 0) return refuse(409, 'NOBODY_ON_CALL', {}, 'Nobody is on call.')
      const test_id = randomUUID()
      testsIn(world)[test_id] = { startedAt: world.now(), oncall }
      return ok({ test_id })
    }),
    'GET /lines/:id/crisis/test/:test': ofLine(world, (_line, { params }) => {
      const test = testsIn(world)[params.test ?? '']
      if (!test) return refuse(404, 'TEST_NOT_FOUND')
      const { startedAt, oncall } = test
      // With two contacts, nobody is finished at 1499 ms, one at 1500 and both at 3000. The
      // minimum keeps the count at two from then on.
      const finished = Math.min(oncall.length, Math.floor((world.now() - startedAt) / RING_MS))
      return ok({
        data: {
          status: finished === oncall.length ? 'done' : 'running',
          results: oncall.slice(0, finished).map((one) => ({ name: one.name, result: resultFor(world, one) })),
          contacts: oncall.length,
          current: Math.min(finished, oncall.length - 1),
        },
      })
    }),
  }
}
