/*
 * Draws what happens to a call on one line as an ordered list of steps. flowRows works out the
 * rows from the line, the facts of useLineFacts and a few values derived here, and the component
 * only lays them out. A row with an action gets a button that hands action.opens to onOpen, so the
 * parent decides what opens.
 */
import './callFlow.css'
import { flowRows, type FlowSheet } from '#renderer/lines/routing/flowRows.ts'
import { COMPUTER_LABEL } from '#renderer/lines/routing/whoRings.ts'
import type { ServerLine } from '#shared/lines/lines.ts'
import { AiMark } from '#ui/ai/AiMark.tsx'
import { LinkButton } from '#ui/LinkButton.tsx'
import { SettingsSection } from '#ui/page/SettingsSection.tsx'

import type { LineFacts } from './useLineFacts.ts'

export interface CallFlowProps {
  line: ServerLine
  facts: LineFacts
  admin: boolean
  formerNumbers: readonly string[]
  onOpen: (sheet: FlowSheet) => void
}

export function CallFlow({ line, facts, admin, formerNumbers, onOpen }: CallFlowProps) {
  const { computerRing, ringingLoad } = facts
  // The computer is named for 'rings' and for 'not_ringing', but not when the line is closed or
  // there is no state for it. failed is tested before loading, so if both are set the failure is
  // what the row gets.
  const rows = flowRows(line, {
    ...facts,
    admin,
    formerNumbers,
    computer: computerRing && computerRing !== 'line_closed' ? COMPUTER_LABEL : null,
    ringingUnread: ringingLoad.failed ? 'Couldn’t load who answers' : ringingLoad.loading ? 'Loading…' : null,
  })
  return (
    <SettingsSection title="What happens when someone calls">
      <ol className="kivo-call-flow">
        {rows.map(({ key, label, title, sub, fallback, ai, now, dimmed, action }) => (
          <li key={key} className="kivo-call-flow__row" aria-current={now ? 'step' : undefined} data-dimmed={dimmed}>
            <div className="kivo-text-quiet kivo-call-flow__words">
              <p className="kivo-call-flow__label">
                {label} {now && <span className="kivo-call-flow__now">Now</span>}
              </p>
              <p className="kivo-call-flow__title">{ai ? <AiMark>{title}</AiMark> : title}</p>
              {sub && <p>{sub}</p>}
              {fallback && <p>{fallback}</p>}
            </div>
            {action && (
              <LinkButton label={`${action.label}: ${label}`} onClick={() => onOpen(action.opens)}>
                {action.label}
              </LinkButton>
            )}
          </li>
        ))}
      </ol>
    </SettingsSection>
  )
}
