/*
 * Shows a banner with a button to open the line while a closure holds for it, and draws nothing
 * otherwise. The closure is worked out anew at each render from the time that useNow gives.
 */
import { usePracticeZone } from '#renderer/data/usePracticeZone.ts'
import { closedCalls, closureText } from '#renderer/lines/routing/lineStatus.ts'
import { useAiOff } from '#renderer/lines/useAiOff.ts'
import { useReopen } from '#renderer/lines/useReopen.ts'
import { activeClosure, temporaryForward } from '#shared/lineRouting.ts'
import type { ServerLine } from '#shared/lines.ts'
import { Banner } from '#ui/Banner.tsx'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { useNow } from '#ui/useNow.ts'

/** Colleagues with the practice build can close a line for a while. Without this, nobody here would know why it is quiet. */
export function CardClosure({ line, nameOf }: { line: ServerLine; nameOf: (userId: string | null) => string }) {
  const now = useNow().getTime()
  const zone = usePracticeZone()
  const reopen = useReopen()
  // If a temporary forward is found for this moment, the closure counts as null and no banner
  // appears.
  const closure = temporaryForward(line.forwarding_rule, now) ? null : activeClosure(line.closure, now)
  // React needs the same hooks at each render, so a line without an AI closure passes an empty
  // list, and the early return has to come after this call.
  const aiOff = useAiOff(closure?.mode === 'ai' ? [line.id] : []).isOff(line.id)
  if (!closure) return null
  return (
    <Banner
      title={`This line rings nobody: ${closedCalls(closure, line, aiOff)}`}
      action="Open line"
      actionDisabled={reopen.busy}
      onAction={() => reopen.run(line.id)}
    >
      {closureText(closure, { nameOf, now, zone })}
      <ErrorLine>{reopen.error}</ErrorLine>
    </Banner>
  )
}
