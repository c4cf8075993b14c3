/*
 * Stacks the notices for one quiet line: SilentLineBanners, and below it a banner for a closure
 * that holds at the moment. Both get the same now and zone, so they judge the line at one instant.
 * The closure banner's button, busy flag and error all come from the one useReopen hook.
 */
import { usePracticeZone } from '#renderer/data/practice/usePracticeZone.ts'
import { closedCalls, closureText } from '#renderer/lines/routing/lineStatus.ts'
import { SilentLineBanners } from '#renderer/lines/routing/SilentLineBanners.tsx'
import { useAiOff } from '#renderer/lines/useAiOff.ts'
import { useReopen } from '#renderer/lines/useReopen.ts'
import { activeClosure, temporaryForward } from '#shared/lines/lineRouting.ts'
import type { ServerLine } from '#shared/lines/lines.ts'
import { Banner } from '#ui/Banner.tsx'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { useNow } from '#ui/useNow.ts'

interface CardSilenceProps {
  line: ServerLine
  admin: boolean
  nameOf: (userId: string | null) => string
}

/** Why a line is quiet. Colleagues with the practice build can close it for a while. */
export function CardSilence({ line, admin, nameOf }: CardSilenceProps) {
  const now = useNow().getTime()
  const zone = usePracticeZone()
  const reopen = useReopen()
  // A temporary forward found for this moment makes the closure null. That removes the closure
  // banner alone; SilentLineBanners is still rendered.
  const closure = temporaryForward(line.forwarding_rule, now) ? null : activeClosure(line.closure, now)
  // Called with an empty list when there is no AI closure, because a hook can't be skipped between
  // renders.
  const aiOff = useAiOff(closure?.mode === 'ai' ? [line.id] : []).isOff(line.id)
  return (
    <>
      <SilentLineBanners line={line} admin={admin} now={now} zone={zone} />
      {closure && (
        <Banner
          title={`This line rings nobody: ${closedCalls(closure, line, aiOff)}`}
          action="Open line"
          actionDisabled={reopen.busy}
          onAction={() => reopen.run(line.id)}
        >
          {closureText(closure, { nameOf, now, zone })}
          <ErrorLine>{reopen.error}</ErrorLine>
        </Banner>
      )}
    </>
  )
}
