/*
 * Lists the lines that ring by hours other than the practice's, each with a button that puts it on
 * them. The lines come from the shared list; a fix changes the stored rule, shows the result in
 * that list at once, and then has the list reloaded.
 */
import { NeedList } from '#renderer/data/needs/NeededBy.tsx'
import type { Need } from '#renderer/data/needs/removable.ts'
import { nameOfLine } from '#renderer/lines/lineWords.ts'
import { changeRule } from '#renderer/lines/routing/changeRule.ts'
import { reloadServerLines, showLineChange, useServerLines } from '#renderer/lines/useServerLines.ts'
import { everRings, isAllDay, onPracticeHours } from '#shared/lines/lineRouting.ts'
import type { ServerLine } from '#shared/lines/lines.ts'

/**
 * A line without a rule is judged as an empty rule, and lines that never ring are left out because
 * their hours make no difference.
 */
const followsOthers = ({ forwarding_rule: rule }: ServerLine) => rule?.hours !== 'practice' && everRings(rule ?? {})

function needOf(line: ServerLine): Need {
  const instead = isAllDay(line.forwarding_rule) ? 'rings day and night' : 'has a schedule of its own'
  return {
    text: `${nameOfLine(line)} doesn’t follow these hours: it ${instead}.`,
    fix: {
      label: 'Use these hours',
      run: async () => {
        const forwarding_rule = await changeRule(line.id, (stored) => onPracticeHours(stored), { turnsAiOn: false })
        showLineChange(line.id, { forwarding_rule })
      },
    },
  }
}

/** The lines that ring whatever the practice's hours say. One may be meant to, so each is changed by hand. */
export function LinesOnOtherHours() {
  // While the lines are unread this is an empty list, so nothing is shown.
  const needs = (useServerLines().data ?? []).filter(followsOthers).map(needOf)
  if (needs.length === 0) return null
  return <NeedList found={{ needs, isComplete: true }} onFixed={() => void reloadServerLines()} />
}
