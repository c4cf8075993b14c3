/*
 * Puts the forwarding steps in a sheet. The check lives here, once, because the body and the
 * footer must show the same run: the footer's button starts it and the body reports it.
 */
import { Sheet } from '#renderer/lines/sheets/Sheet.tsx'

import { forwardingFooter, TurnOnForwarding } from './TurnOnForwarding.tsx'
import { useForwardingCheck, type ForwardingLine } from './useForwardingCheck.ts'

export interface ForwardingSheetProps {
  line: ForwardingLine
  fresh?: boolean
  onClose: () => void
}

export function ForwardingSheet({ line, fresh = false, onClose }: ForwardingSheetProps) {
  const check = useForwardingCheck(line)
  return (
    <Sheet title="Turn on forwarding" onClose={onClose} {...forwardingFooter(check, onClose)}>
      <TurnOnForwarding line={line} check={check} fresh={fresh} />
    </Sheet>
  )
}
