import './newLine.css'
import { Button } from 'antd'
import { useState } from 'react'

import { Hint, Stack } from '#renderer/lineDialogs/FormParts.tsx'
import { ForwardingSheet } from '#renderer/lines/forwarding/ForwardingSheet.tsx'
import { forwardingFooter, TurnOnForwarding } from '#renderer/lines/forwarding/TurnOnForwarding.tsx'
import { useForwardingCheck, type ForwardingLine } from '#renderer/lines/forwarding/useForwardingCheck.ts'
import { Sheet } from '#renderer/lines/sheets/Sheet.tsx'
import type { SessionContext } from '#shared/session.ts'
import { InfoIcon } from '#ui/icons/icons.ts'
import { BrandMoment } from '#ui/moments/BrandMoment.tsx'
import { showLineLiveMoment } from '#ui/moments/showLineLiveMoment.ts'
import { SegmentedControl } from '#ui/SegmentedControl.tsx'
import { PhoneDigits } from '#ui/spine/PhoneDigits.tsx'

import { AddLineSpineFrame, type AddLineSpineFrameProps } from './AddLineSpineFrame.tsx'
import { HOW_CHOICES, NEW_LINE_STEPS, newLineSpine, newStepHead, newStepReady } from './addLineSteps.ts'
import { E911Row, NameField, NumberFields, WhoAnswers } from './NewLineFields.tsx'
import { NewNumberSpineStep } from './NewNumberSpineStep.tsx'
import { textingNote } from './tollFree.ts'
import { useNewLine, type AddedLine, type NewLine } from './useNewLine.ts'

const TITLE = 'Add a line'

export interface AddLineSheetProps {
  session: SessionContext
  /** How many lines the practice has. */
  activeLines: number
  /** Steps on a page of their own, in place of the drawer. */
  spine?: boolean
  /** Opened from the first-run list. */
  firstRun?: boolean
  onClose: () => void
  onAdded: () => void
  onOpenLine?: (lineId: string) => void
}

/** Mounted while it is open. */
export function AddLineSheet({
  session,
  activeLines,
  spine,
  firstRun = false,
  onClose,
  onAdded,
  onOpenLine,
}: AddLineSheetProps) {
  const [isFirst] = useState(showLineLiveMoment({ firstRun, activeLinesBefore: activeLines }))
  const [added, setAdded] = useState<AddedLine | null>(null)
  const form = useNewLine({
    session,
    firstRun,
    onAdded(line) {
      onAdded()
      if (spine || isFirst || line.forwardedFrom) setAdded(line)
      else onClose()
    },
  })
  if (!added)
    return spine ? (
      <Steps form={form} onClose={onClose} />
    ) : (
      <Drawer form={form} firstRun={firstRun} onClose={onClose} />
    )

  const { forwardedFrom } = added
  const forwarding = forwardedFrom && { ...added, forwardedFrom, status: 'unchecked' as const }
  if (!spine)
    return forwarding ? (
      <ForwardingSheet fresh line={forwarding} onClose={onClose} />
    ) : (
      <LineLive line={added} onClose={onClose} />
    )

  const steps = newLineSpine('review', added.draft).map((step) => ({ ...step, state: 'done' as const }))
  const frame = { title: TITLE, steps, cancelLabel: 'Close', onCancel: onClose }
  if (forwarding) return <ForwardReady frame={frame} line={forwarding} />
  return (
    <AddLineSpineFrame
      {...frame}
      eyebrow="Done"
      heading="Your line is added"
      footerActions={
        <>
          {onOpenLine && <Button onClick={() => onOpenLine(added.id)}>Open the line</Button>}
          <Button type="primary" onClick={onClose}>
            Done
          </Button>
        </>
      }
    >
      <div role="status">
        <NumberAndName line={added} />
        <Hint>{textingNote(added.tollFree)}</Hint>
      </div>
    </AddLineSpineFrame>
  )
}

const NumberAndName = ({ line }: { line: AddedLine }) => (
  <strong>
    <PhoneDigits>{line.number}</PhoneDigits> · {line.name}
  </strong>
)

function Steps({ form, onClose }: { form: NewLine; onClose: () => void }) {
  const { step, draft } = form
  const index = NEW_LINE_STEPS.findIndex(({ key }) => key === step)
  const [previous, next] = [NEW_LINE_STEPS[index - 1], NEW_LINE_STEPS[index + 1]]
  const advance = next && newStepReady(step, draft) ? () => form.change({ step: next.key }) : undefined
  return (
    <AddLineSpineFrame
      title={TITLE}
      steps={newLineSpine(step, draft)}
      onEnter={advance}
      onCancel={onClose}
      {...newStepHead(step, draft)}
      footerActions={
        <>
          {previous && (
            <Button disabled={form.locked} onClick={() => form.change({ step: previous.key })}>
              Back
            </Button>
          )}
          {next ? (
            <Button type="primary" disabled={!advance} onClick={() => advance?.()}>
              Continue
            </Button>
          ) : (
            // It takes the place of "Continue", so the second half of a double click must not buy the number.
            <Button
              type="primary"
              disabled={!form.ready || form.busy}
              onClick={({ detail }) => detail < 2 && form.add()}
            >
              {form.busy ? 'Adding…' : 'Add line'}
            </Button>
          )}
        </>
      }
    >
      <NewNumberSpineStep form={form} />
    </AddLineSpineFrame>
  )
}

function Drawer({ form, firstRun, onClose }: { form: NewLine; firstRun: boolean; onClose: () => void }) {
  const [label, busyLabel] = firstRun ? ['Get this number', 'Getting it…'] : ['Add line', 'Adding…']
  return (
    <Sheet
      title={firstRun ? 'Pick your practice number' : TITLE}
      onClose={onClose}
      error={form.error}
      footerActions={
        <Button type="primary" disabled={!form.ready || form.busy} onClick={form.add}>
          {form.busy ? busyLabel : label}
        </Button>
      }
    >
      <fieldset className="kivo-new-line__fields" disabled={form.locked}>
        <Stack>
          <SegmentedControl
            aria-label="How to add a line"
            block
            options={HOW_CHOICES}
            value={form.how}
            onChange={(how) => form.change({ how })}
          />
          {form.how === 'new' && <strong>Pick a number</strong>}
          <NumberFields form={form} />
          <NameField form={form} />
          <WhoAnswers form={form} />
          <E911Row form={form} />
          <Hint icon={<InfoIcon size={14} />}>{form.carrierNote}</Hint>
        </Stack>
      </fieldset>
    </Sheet>
  )
}

function ForwardReady({ frame, line }: { frame: Omit<AddLineSpineFrameProps, 'children'>; line: ForwardingLine }) {
  const check = useForwardingCheck(line)
  return (
    <AddLineSpineFrame {...frame} eyebrow="Turn on forwarding" {...forwardingFooter(check, frame.onCancel)}>
      <TurnOnForwarding fresh line={line} check={check} />
    </AddLineSpineFrame>
  )
}

const LineLive = ({ line, onClose }: { line: AddedLine; onClose: () => void }) => (
  <Sheet title="Your first number" onClose={onClose} footerActions={<Button onClick={onClose}>Done</Button>}>
    <div className="kivo-new-line__live" role="status">
      <BrandMoment name="line-live" />
      <h2>Your line is live</h2>
      <NumberAndName line={line} />
      <p>It rings on this computer.</p>
      <Hint>Try it: call the number from your mobile.</Hint>
    </div>
  </Sheet>
)
