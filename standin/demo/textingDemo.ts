/*
 * Plays the carriers' side of texting registration: one action decides about a line, the other
 * changes the fee. Both write straight to the world's records, and the fee is kept in cents though
 * the field shows dollars.
 */
import { oneOf, textOf } from '#shared/values/read.ts'
import { lineRecords } from '#standin/lines.ts'
import { decide, DECISIONS, textingFees } from '#standin/textingRegistration/carriers.ts'

import type { Demo, DemoService } from './demo.ts'
import { lineField } from './demoPractice.ts'

const REASONS = '• The website doesn’t name the practice • A sample message doesn’t say how to opt out'

/** The carriers, who decide which numbers may text. */
export function textingDemo({ world }: DemoService): Demo {
  return {
    title: 'Texting registration',
    actions: () => [
      {
        label: 'The carriers decide about a number',
        fields: [
          lineField(world),
          {
            name: 'decision',
            label: 'Decision',
            value: [
              { value: 'approve', label: 'Approve' },
              { value: 'refuse', label: 'Refuse' },
              { value: 'ask', label: 'Ask for changes' },
            ],
          },
          { name: 'reason', label: 'Reason, unless they approve', value: REASONS },
        ],
        // The form gives plain strings, so the line is looked up by id and the decision is matched
        // against the known ones before anything is changed. If either fails, the answer is the
        // same and the line stays as it was.
        run: ({ line: id, decision, reason }) => {
          const line = lineRecords(world).find((one) => one.id === id)
          const decided = oneOf(DECISIONS, decision)
          if (!line || !decided) return 'That line is gone.'
          decide(world, line, decided, textOf(reason))
          return `${line.displayName} ${decided === 'approve' ? 'can text' : 'can’t text for now'}.`
        },
      },
      {
        label: 'Change the registration fee',
        fields: [{ name: 'dollars', label: 'Dollars', value: String(textingFees(world).cents / 100) }],
        run: ({ dollars }) => {
          // Rounding removes floating-point remainders: 4.35 * 100 gives 434.99999999999994, which
          // becomes 435 cents.
          const cents = Math.round(Number(dollars) * 100)
          // Written as a negated comparison so that NaN, which words in the field produce, is
          // refused together with negative amounts. `cents < 0` would let NaN through. Zero is
          // accepted.
          if (!(cents >= 0)) return 'That is no amount.'
          textingFees(world).cents = cents
          return 'Whoever has read the old fee has to confirm the new one.'
        },
      },
    ],
  }
}
