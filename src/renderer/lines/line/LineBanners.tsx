/*
 * Stacks the notices that stand above a line's tabs. Each banner has its own condition, so a
 * closed line, paused calls and missing hours can all show at once. The banners change nothing
 * themselves: resuming calls and setting hours go to the parent.
 */
import { pauseSwitchSub } from '#renderer/account/profileCopy.ts'
import { closedCalls } from '#renderer/lines/routing/lineStatus.ts'
import { SilentLineBanners } from '#renderer/lines/routing/SilentLineBanners.tsx'
import { COMPUTER_LABEL } from '#renderer/lines/routing/whoRings.ts'
import { activeClosure, sidesOf, temporaryForward } from '#shared/lines/lineRouting.ts'
import type { ServerLine } from '#shared/lines/lines.ts'
import { dots, lowerFirst } from '#shared/values/words.ts'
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
}

export function LineBanners({ line, facts, admin, onResume, onSetHours }: LineBannersProps) {
  const { now, zone, myCalls, paused, hoursNotSet } = facts
  const away = temporaryForward(line.forwarding_rule, now)
  // A temporary forward in force comes first: closure is then false, and the closed banner stays
  // away even if line.closure is still active.
  const closure = !away && activeClosure(line.closure, now)
  const stillRings = facts.computerRing === 'rings' && `${lowerFirst(COMPUTER_LABEL)} still rings`
  // Both sides shape the sentence about missing hours. With open.mode 'ring' and closed.mode 'ai'
  // it says that calls ring your team and never reach “When you’re closed”, so the AI receptionist
  // won’t answer. With 'ai' on both sides that last clause drops out, because the AI then answers
  // in open hours.
  const { open, closed } = sidesOf(line.forwarding_rule)
  return (
    <>
      <SilentLineBanners line={line} admin={admin} now={now} zone={zone} />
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
