import { pauseSwitchSub } from '#renderer/account/profileCopy.ts'
import { useAction } from '#renderer/data/useAction.ts'
import { changeRule } from '#renderer/lines/routing/changeRule.ts'
import { changeWords, closedCalls, isLinePaused } from '#renderer/lines/routing/lineStatus.ts'
import { COMPUTER_LABEL } from '#renderer/lines/routing/whoRings.ts'
import { showLineChange } from '#renderer/lines/useServerLines.ts'
import { activeClosure, sidesOf, temporaryForward, type ForwardingRule } from '#shared/lineRouting.ts'
import type { ServerLine } from '#shared/lines.ts'
import { formatPhone } from '#shared/phone.ts'
import { dots, lowerFirst } from '#shared/words.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { Banner } from '#ui/Banner.tsx'

import type { LineFacts } from './useLineFacts.ts'

export const PAUSE_HINT = 'Pauses your calls on all your lines'

export interface LineBannersProps {
  line: ServerLine
  facts: LineFacts
  admin: boolean
  onResume: () => void
  onSetHours: () => void
  onRuleSaved: (rule: ForwardingRule) => void
}

export function LineBanners({ line, facts, admin, onResume, onSetHours, onRuleSaved }: LineBannersProps) {
  const { now, zone, myCalls, paused, hoursNotSet } = facts
  const away = temporaryForward(line.forwarding_rule, now)
  const closure = !away && activeClosure(line.closure, now)
  const endForward = useAction(
    () => changeRule(line.id, (stored) => ({ ...stored, temporary_forward: null }), { turnsAiOn: false }),
    { failure: 'Couldn’t end the forwarding. Try again.', check: ['lines'], onDone: onRuleSaved },
  )
  const resumeLine = useAction(() => window.kivo.lines.setLineStatus(line.id, 'active'), {
    failure: 'Couldn’t resume the line. Try again.',
    check: ['lines'],
    onDone: () => showLineChange(line.id, { line_status: 'active' }),
  })
  const stillRings = facts.computerRing === 'rings' && `${lowerFirst(COMPUTER_LABEL)} still rings`
  const { open, closed } = sidesOf(line.forwarding_rule)
  return (
    <>
      {isLinePaused(line) && (
        <Banner
          title="This line is paused"
          action={admin && 'Resume line'}
          actionDisabled={resumeLine.busy}
          onAction={() => resumeLine.run()}
        >
          Don’t count on calls or texts here until it’s resumed.{!admin && ' An owner or admin can resume it.'}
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
      {closure && (
        <Banner title="This line is closed">
          While this line is closed, {closedCalls(closure, line, facts.aiOff)}. It won’t ring anyone until it’s opened.
        </Banner>
      )}
      {paused && myCalls && (
        <Banner title={pauseSwitchSub(myCalls, now)} action="Resume calls" onAction={() => onResume()}>
          {dots(PAUSE_HINT, stillRings)}.
        </Banner>
      )}
      {hoursNotSet && (
        <Banner
          title="Set your practice hours so this line knows when you’re closed"
          actions={
            admin && (
              <ActionButton look={closure || paused ? 'tinted' : 'filled'} onClick={onSetHours}>
                Set practice hours
              </ActionButton>
            )
          }
        >
          Until they’re saved, every hour counts as open: calls {open.mode === 'ring' && 'ring your team and '}never
          reach “When you’re closed”
          {closed.mode === 'ai' && open.mode !== 'ai' && ', so the AI receptionist won’t answer'}.
          {!admin && ' Ask an owner or admin to set them.'}
        </Banner>
      )}
    </>
  )
}
