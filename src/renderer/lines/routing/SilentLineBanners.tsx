/*
 * Shows up to two banners, one for a paused line and one for a temporary forward, and both can
 * appear together. For an admin each has a button that runs a saving action, and the result is
 * then handed to showLineChange so that the new state is shown. Everybody else reads who can do
 * it.
 */
import { useAction } from '#renderer/data/saving/useAction.ts'
import { showLineChange } from '#renderer/lines/useServerLines.ts'
import { formatPhone } from '#shared/clients/phone.ts'
import { temporaryForward } from '#shared/lines/lineRouting.ts'
import type { ServerLine } from '#shared/lines/lines.ts'
import { Banner } from '#ui/Banner.tsx'

import { changeRule } from './changeRule.ts'
import { changeWords, isLinePaused } from './lineStatus.ts'

const PAUSED_LINE = 'Don’t count on calls or texts here until it’s resumed.'

export interface SilentLineBannersProps {
  line: ServerLine
  admin: boolean
  now: number
  /** The practice's. */
  zone: string | null
}

/** A paused or forwarded line rings nobody here, whatever else is set. */
export function SilentLineBanners({ line, admin, now, zone }: SilentLineBannersProps) {
  const away = temporaryForward(line.forwarding_rule, now)
  // The change is applied to the rule as stored, so the other parts of it survive, including what
  // a colleague has just saved. With turnsAiOn false, the receptionist's own switch is left alone.
  const endForward = useAction(
    () => changeRule(line.id, (stored) => ({ ...stored, temporary_forward: null }), { turnsAiOn: false }),
    {
      failure: 'Couldn’t end the forwarding. Try again.',
      check: ['lines'],
      // Takes the rule that changeRule returns, since the line in the props may hold an older one.
      onDone: (forwarding_rule) => showLineChange(line.id, { forwarding_rule }),
    },
  )
  const resumeLine = useAction(() => window.kivo.lines.setLineStatus(line.id, 'active'), {
    failure: 'Couldn’t resume the line. Try again.',
    check: ['lines'],
    // The answer of the call isn't used, so the new status is spelled out here and must match the
    // one sent.
    onDone: () => showLineChange(line.id, { line_status: 'active' }),
  })
  return (
    <>
      {isLinePaused(line) && (
        <Banner
          title="This line is paused"
          action={admin && 'Resume line'}
          actionDisabled={resumeLine.busy}
          onAction={() => resumeLine.run()}
        >
          {PAUSED_LINE}
          {!admin && ' An owner or admin can resume it.'}
        </Banner>
      )}
      {away && (
        <Banner
          title={`All calls are forwarded to ${formatPhone(away.to)}`}
          action={admin && 'Stop forwarding'}
          actionDisabled={endForward.busy}
          onAction={() => endForward.run()}
        >
          Until {changeWords(away.until, now, zone)}, this line rings nobody here, whatever is set below.
          {!admin && ' An owner or admin can stop it.'}
        </Banner>
      )}
    </>
  )
}
