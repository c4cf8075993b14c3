/*
 * Puts the guided flow for keeping a number into a drawer, set to fax. One keep object from
 * useKeepNumber drives the heading, the body, the note and the buttons, so they stay on the same
 * step.
 */
import { KeepActions, KeepNote } from '#renderer/porting/flow/KeepFooter.tsx'
import { KeepNumber } from '#renderer/porting/flow/KeepNumber.tsx'
import type { Opening } from '#renderer/porting/flow/portFlow.ts'
import { StepHeading } from '#renderer/porting/flow/StepHeading.tsx'
import { useKeepNumber } from '#renderer/porting/flow/useKeepNumber.ts'
import { Fields } from '#ui/Field.tsx'
import { DrawerPanel } from '#ui/page/DrawerPanel.tsx'
import { useFocusBack } from '#ui/useFocusBack.ts'

export interface FaxPortSheetProps extends Pick<Opening, 'resume' | 'at'> {
  onClose: () => void
  onChanged: () => void
}

/** Brings a fax number in, or continues with one. Mounted while it is open. */
export function FaxPortSheet(props: FaxPortSheetProps) {
  useFocusBack()
  // look and kind come after the spread, so props can't override them. The drawer closes through
  // keep.close and not through onClose directly, which leaves the flow in charge of closing.
  const keep = useKeepNumber({ ...props, look: 'guided', kind: 'fax' })
  const { flow } = keep
  return (
    <DrawerPanel
      open
      title="Bring your fax number"
      onClose={keep.close}
      footerNote={<KeepNote keep={keep} />}
      footerActions={<KeepActions keep={keep} />}
    >
      <Fields>
        {flow.view !== 'sent' && <StepHeading flow={flow} />}
        <KeepNumber compact keep={keep} />
      </Fields>
    </DrawerPanel>
  )
}
