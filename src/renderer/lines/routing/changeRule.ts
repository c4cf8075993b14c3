import { changeNewest } from '#renderer/data/saving/changeNewest.ts'
import type { ForwardingRule } from '#shared/lines/lineRouting.ts'
import type { AiAssistantConfig } from '#shared/practice/receptionist.ts'
import { mapNewest } from '#shared/values/newest.ts'

/** A caller whom it can't help must be able to leave a number, as with voicemail, unless somebody chose otherwise. */
const turnedOn = (stored: AiAssistantConfig | null): AiAssistantConfig => ({
  ...stored,
  enabled: true,
  callbacks_enabled: stored?.callbacks_enabled ?? true,
})

async function turnAiOn(lineId: string): Promise<void> {
  const { aiPanel } = window.kivo
  const read = () => aiPanel.config(lineId)
  const change = await changeNewest(read, (stored) => ({ stored, assistant: turnedOn(stored) }))
  if (change.stored?.enabled !== true || change.stored.callbacks_enabled === undefined)
    await aiPanel.save(
      lineId,
      mapNewest(change, ({ assistant }) => assistant),
    )
}

/**
 * Saves where a line's calls go. The rule is stored whole, so the change starts from what is stored now: a colleague may
 * have changed another part. Calls reach the AI receptionist only while its own switch is on, so that comes first.
 */
export async function changeRule(
  lineId: string,
  change: (stored: ForwardingRule | null | undefined) => ForwardingRule,
  { turnsAiOn }: { turnsAiOn: boolean },
): Promise<ForwardingRule> {
  const { lineControls, lines } = window.kivo
  if (turnsAiOn) await turnAiOn(lineId)
  const rule = await changeNewest(lineControls.all, (all) => {
    const stored = all.find(({ id }) => id === lineId)
    if (!stored) throw new Error('This line has been removed.')
    return change(stored.forwarding_rule)
  })
  await lines.updateForwarding(lineId, rule)
  return rule
}
