import { readBeforeWrite } from '#renderer/data/failure.ts'
import type { ForwardingRule } from '#shared/lineRouting.ts'

/**
 * Saves where a line's calls go. The rule is stored whole, so the change starts from what is stored now: a colleague may
 * have changed another part. Calls reach the AI receptionist only while its own switch is on, so that comes first.
 */
export async function changeRule(
  lineId: string,
  change: (stored: ForwardingRule | null | undefined) => ForwardingRule,
  { turnsAiOn }: { turnsAiOn: boolean },
): Promise<ForwardingRule> {
  const { aiPanel, lineControls, lines } = window.kivo
  const stored = (await readBeforeWrite(lineControls.all())).find(({ id }) => id === lineId)
  if (!stored) throw new Error('This line has been removed.')
  const assistant = turnsAiOn ? await readBeforeWrite(aiPanel.config(lineId)) : null
  if (turnsAiOn && assistant?.enabled !== true) await aiPanel.save(lineId, { ...assistant, enabled: true })
  const rule = change(stored.forwarding_rule)
  await lines.updateForwarding(lineId, rule)
  return rule
}
