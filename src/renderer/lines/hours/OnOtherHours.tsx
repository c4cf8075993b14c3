/*
 * Finds everything that keeps hours apart from the practice's: a line's ringing, its AI and its
 * after-hours reply. Each finder returns null or a need whose fix changes that one thing; the
 * results are gathered into a single list, and any fix makes the whole list load again. Nothing is
 * changed until its button is pressed.
 */
import { NeedList } from '#renderer/data/needs/NeededBy.tsx'
import type { Need } from '#renderer/data/needs/removable.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { changeNewest } from '#renderer/data/saving/changeNewest.ts'
import { nameOfLine } from '#renderer/lines/lineWords.ts'
import { changeRule } from '#renderer/lines/routing/changeRule.ts'
import { showLineChange } from '#renderer/lines/useServerLines.ts'
import { everRings, isAllDay, onPracticeHours } from '#shared/lines/lineRouting.ts'
import type { ServerLine } from '#shared/lines/lines.ts'
import type { AiAssistantConfig } from '#shared/practice/receptionist.ts'
import { listOf, recordOf, textOf } from '#shared/values/read.ts'

/**
 * `follow` runs at the click, not when the list is built.
 */
const needOf = (what: string, instead: string, follow: () => Promise<unknown>): Need => ({
  text: `${what} doesn’t follow these hours: it ${instead}.`,
  fix: { label: 'Use these hours', run: follow },
})

/**
 * Async although it reads nothing, so that it can be gathered together with the two finders that
 * do.
 */
async function lineNeed(line: ServerLine): Promise<Need | null> {
  const { id, forwarding_rule: rule } = line
  // A line with no rule is tested as an empty one, and a line that never rings has no hours worth
  // mentioning.
  if (rule?.hours === 'practice' || !everRings(rule ?? {})) return null
  return needOf(nameOfLine(line), isAllDay(rule) ? 'rings day and night' : 'has a schedule of its own', async () => {
    const forwarding_rule = await changeRule(id, (stored) => onPracticeHours(stored), { turnsAiOn: false })
    showLineChange(id, { forwarding_rule })
  })
}

/** The line-only build tells the AI hours of the line's own, which no page of this build shows. */
async function aiNeed(line: ServerLine): Promise<Need | null> {
  const { aiPanel } = window.kivo
  // A line without an AI config gives an empty object, which then fails the `enabled` test and
  // yields no need.
  const read = async () => (await aiPanel.config(line.id)) ?? {}
  const follow = ({ knowledge_base, ...config }: AiAssistantConfig): AiAssistantConfig => ({
    ...config,
    knowledge_base: { ...knowledge_base, hours: '' },
    telnyx_assistant_id: null,
  })
  // Empty hours mean the AI was told none of its own. The fix sets them to an empty string, so the
  // need is gone at the next read.
  const { enabled, knowledge_base: told } = await read()
  if (enabled !== true || !textOf(told?.hours)) return null
  return needOf(`The AI on ${nameOfLine(line)}`, 'has hours of its own', async () =>
    aiPanel.save(line.id, await changeNewest(read, follow)),
  )
}

/** The line-only build gives this reply a schedule of its own, which knows nothing of the practice's closed days. */
async function replyNeed(line: ServerLine): Promise<Need | null> {
  const { lines } = window.kivo
  // `changeNewest` is given this reader and not the answer already at hand, as the list may have
  // been open for a while before the click.
  const read = async () => recordOf(await lines.getAutoReply(line.id))
  // Copies the other rules and the rest of `after_hours`, so the reply stays on with its message
  // and loses just its schedule.
  const follow = (rules: Record<string, unknown>) => ({
    ...rules,
    after_hours: { ...recordOf(rules.after_hours), schedule: [] },
  })
  const { enabled, after_hours } = await read()
  const reply = recordOf(after_hours)
  // Both the auto-reply as a whole and its after-hours part must be on; a schedule that is never
  // used isn't reported.
  if (enabled !== true || reply.enabled !== true || listOf(reply.schedule).length === 0) return null
  return needOf(`The after-hours reply of ${nameOfLine(line)}`, 'has a schedule of its own', async () =>
    lines.updateAutoReply(line.id, await changeNewest(read, follow)),
  )
}

async function readNeeds() {
  const lines = await window.kivo.lineControls.all()
  // Three finders per line, so two lines give six answers. One failed read doesn't lose the
  // others, whereas a failure to read the lines themselves fails the whole load.
  const answers = await Promise.allSettled(lines.flatMap((line) => [lineNeed(line), aiNeed(line), replyNeed(line)]))
  // Nulls and failures both drop out of `needs`, and `isComplete` tells them apart: with five
  // answers and one failure the list is shown but marked incomplete.
  return {
    needs: answers.flatMap((answer) => (answer.status === 'fulfilled' && answer.value) || []),
    isComplete: answers.every(({ status }) => status === 'fulfilled'),
  }
}

/** For whoever changes the practice's hours. A line may be meant to have others, so each is changed by hand. */
export function OnOtherHours() {
  // The answers hold functions.
  const { data, reload } = useLoad({ key: ['lines', 'onOtherHours'], load: readNeeds, compare: false })
  // Reads everything again after a fix, because these needs are a snapshot and don't follow the
  // shared line list.
  return data && <NeedList found={data} onFixed={() => void reload()} />
}
