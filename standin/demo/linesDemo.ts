/*
 * Gives the demo practice its opening hours and two of its lines their settings, then offers
 * actions that change those hours or the forwarding behind an old number. Hours are stored once
 * per practice while replies, forwarding and greetings sit on each line, so the two are written
 * separately. The old number appears both on the owner's line and in the list of forwarding
 * numbers, and the switch actions fill or empty that list from what the lines say.
 */
import { DEFAULT_REPLIES } from '#shared/lines/lineSettings.ts'
import { recordOf, textOf } from '#shared/values/read.ts'
import { controlRecords, forwardingNumbers } from '#standin/lineControls.ts'
import { changeLine, lineRecords, setFields } from '#standin/lines.ts'

import type { Demo, DemoService } from './demo.ts'
import { DAY, DEMO, minutesAgo } from './demoPractice.ts'

const DANAS_OLD_NUMBER = '+15035550128'
/**
 * Several weekdays share this one array, so changing it in place would change each of them.
 */
const FULL_DAY = [{ start: '08:00', end: '18:00' }]

/**
 * Saturday and Sunday have no entry, and Friday has two spans with a gap from 12:00 to 13:00.
 */
export const DEMO_HOURS = {
  timezone: 'America/Los_Angeles',
  weekly: {
    mon: FULL_DAY,
    tue: FULL_DAY,
    wed: FULL_DAY,
    thu: FULL_DAY,
    fri: [
      { start: '08:00', end: '12:00' },
      { start: '13:00', end: '16:00' },
    ],
  },
  closed_days: [],
}

/** The front desk rings day and night, so that it can be called whenever someone tries the demo. */
export function linesDemo({ world }: DemoService): Demo {
  const lines = () => lineRecords(world).filter(({ practiceId }) => practiceId === DEMO.practiceId)
  // A line without an old number yields an empty array, which flatMap drops, so the result holds
  // numbers alone.
  const oldNumbers = () => lines().flatMap(({ fields }) => textOf(recordOf(fields?.forwarded_from).number) || [])

  // Keyed by line id; a line of the practice that has no entry here is seeded with no extra
  // fields.
  const seeded: Record<string, Record<string, unknown>> = {
    [DEMO.frontDesk]: {
      missed_call_text: { enabled: true, message: DEFAULT_REPLIES.missed, cooldown_minutes: 60 },
      auto_reply_rules: {
        enabled: true,
        cooldown_minutes: 60,
        after_hours: { enabled: true, message: DEFAULT_REPLIES.closed, schedule: [] },
        custom_rules: [
          {
            name: 'Parking',
            enabled: true,
            trigger: 'keyword',
            keywords: ['parking'],
            message: 'Park behind the building; the gate is open.',
          },
        ],
      },
    },
    [DEMO.ownersLine]: {
      owner: { kind: 'person', person_user_id: DEMO.owner, person_name: 'Dana Reyes' },
      forwarding_rule: {
        hours: 'practice',
        default_mode: 'ring',
        open_mode: 'ring',
        closed_mode: 'voicemail',
        ring_targets: 'both',
      },
      forwarded_from: { number: DANAS_OLD_NUMBER, check: { status: 'works', at: minutesAgo(world, 9 * DAY) } },
      voicemail_greeting:
        'You’ve reached Dana. In an emergency, call 9 1 1. Otherwise leave a message and I’ll call you back.',
    },
  }

  return {
    title: 'Lines',
    seed: () => {
      controlRecords(world).hours[DEMO.practiceId] = DEMO_HOURS
      for (const line of lines()) {
        setFields(line, seeded[line.id] ?? {})
        // Roles that a line already has are kept; the owner is filled in only where there are
        // none.
        line.roles ??= { [DEMO.owner]: 'owner' }
      }
      forwardingNumbers(world).push(DANAS_OLD_NUMBER)
    },
    actions: () => [
      {
        label: 'A colleague opens the practice on Saturdays',
        run: () => {
          // A new object is built because the seed stored DEMO_HOURS itself; adding Saturday in
          // place would alter the shared constant too.
          const weekly = { ...DEMO_HOURS.weekly, sat: FULL_DAY }
          controlRecords(world).hours[DEMO.practiceId] = { ...DEMO_HOURS, weekly }
          // The hours are not fields of a line, so each line goes through changeLine with nothing
          // new to set.
          for (const line of lines()) changeLine(world, line, {})
          return 'The practice is open from Monday to Saturday, Pacific time.'
        },
      },
      ...[true, false].map((on) => ({
        label: `The old phone company turns forwarding ${on ? 'on' : 'off'}`,
        run: () => {
          // Empties the shared array in place and, for 'on', refills it with the lines' old
          // numbers. Replacing the array would not reach others that hold it.
          forwardingNumbers(world).splice(0, Infinity, ...(on ? oldNumbers() : []))
          return `The next forwarding check ${on ? 'works' : 'fails'}.`
        },
      })),
    ],
  }
}
