/*
 * Lists what answers from the practice's knowledge: phone lines whose calls reach the AI, and the
 * website chat. `readUsedBy` fetches the data and asks for the receptionist settings of reached
 * lines only; `usedBy` then filters and names the entries. Both use the same `now`, so a closure
 * can't end between the two passes.
 */
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { activeClosure, aiWhenOf } from '#shared/lines/lineRouting.ts'
import type { ServerLine } from '#shared/lines/lines.ts'

export type UsedByEntry = { kind: 'line'; id: string; name: string } | { kind: 'chat'; name: string }

/**
 * A closure counts only while it is active, and it can bring in a line whose forwarding rule
 * doesn't.
 */
const reachesAi = ({ forwarding_rule, closure }: ServerLine, now: number) =>
  aiWhenOf(forwarding_rule, true) !== 'off' || activeClosure(closure, now)?.mode === 'ai'

/** Who answers from the practice's knowledge. `turnedOff` holds the lines whose AI receptionist is turned off. */
export function usedBy(
  lines: readonly ServerLine[],
  chatOn: boolean,
  now: number,
  turnedOff: ReadonlySet<string> = new Set(),
): UsedByEntry[] {
  const answering = lines.filter((line) => reachesAi(line, now) && !turnedOff.has(line.id))
  return [
    ...answering.map(({ id, display_name }) => ({ kind: 'line' as const, id, name: display_name || 'Unnamed line' })),
    ...(chatOn ? [{ kind: 'chat' as const, name: 'Website chat' }] : []),
  ]
}

async function readUsedBy(): Promise<UsedByEntry[]> {
  const { lineControls, chatbot, aiPanel } = window.kivo
  const now = Date.now()
  const [lines, chat] = await Promise.all([lineControls.all(), chatbot.getConfig()])
  const reached = lines.filter((line) => reachesAi(line, now))
  // Settings that can't be read count as not turned off, so one failed request neither hides its
  // line nor fails the list.
  const isOff = await Promise.all(
    reached.map(async ({ id }) => (await aiPanel.config(id).catch(() => null))?.enabled === false),
  )
  const turnedOff = new Set(reached.filter((_line, index) => isOff[index]).map(({ id }) => id))
  return usedBy(lines, chat?.enabled === true, now, turnedOff)
}

export const useUsedBy = () => useLoad({ key: ['receptionist', 'usedBy'], load: readUsedBy })
