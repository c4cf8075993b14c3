/*
 * Runs the adding of a line from the first choice to the closing page, either in a drawer or, with
 * `spine`, as steps on a full page. A request that is being resumed goes straight to the steps for
 * bringing a number in. Otherwise one form from useNewLine is kept above all the pages, so what
 * was entered outlives a change of page. Once the line exists, its AddedLine replaces the form and
 * decides which closing page appears, with forwarding ahead of the plain ones.
 */
import './newLine.css'
import { Button } from 'antd'
import { useState } from 'react'

import { ForwardingSheet } from '#renderer/lines/forwarding/ForwardingSheet.tsx'
import { forwardingFooter, TurnOnForwarding } from '#renderer/lines/forwarding/TurnOnForwarding.tsx'
import { useForwardingCheck, type ForwardingLine } from '#renderer/lines/forwarding/useForwardingCheck.ts'
import { Sheet } from '#renderer/lines/sheets/Sheet.tsx'
import type { OpenedPort } from '#renderer/porting/flow/interruptedPort.ts'
import { KeepActions, KeepNote } from '#renderer/porting/flow/KeepFooter.tsx'
import { KeepNumber } from '#renderer/porting/flow/KeepNumber.tsx'
import { StepHeading } from '#renderer/porting/flow/StepHeading.tsx'
import { useKeepNumber } from '#renderer/porting/flow/useKeepNumber.ts'
import type { SessionContext } from '#shared/account/session.ts'
import { Fields } from '#ui/Field.tsx'
import { Hint } from '#ui/Hint.tsx'
import { InfoIcon } from '#ui/icons/icons.ts'
import { BrandMoment } from '#ui/moments/BrandMoment.tsx'
import { showLineLiveMoment } from '#ui/moments/showLineLiveMoment.ts'
import { SegmentedControl } from '#ui/SegmentedControl.tsx'
import { PhoneDigits } from '#ui/spine/PhoneDigits.tsx'

import { AddLineSpineFrame, type AddLineSpineFrameProps } from './AddLineSpineFrame.tsx'
import { HOW_CHOICES, NEW_LINE_STEPS, newLineSpine, newStepHead, newStepReady } from './addLineSteps.ts'
import { KeepNumberSteps } from './KeepNumberSteps.tsx'
import { LineChoices } from './LineChoices.tsx'
import { E911Row, NameField, NumberFields, RingsWhen, WhoAnswers } from './NewLineFields.tsx'
import { NewNumberSpineStep } from './NewNumberSpineStep.tsx'
import { textingNote } from './tollFree.ts'
import { useNewLine, type AddedLine, type NewLine } from './useNewLine.ts'
import { useNewLineTeam } from './useNewLineTeam.ts'

const TITLE = 'Add a line'

/** A request to bring a number in is continued with `spine` only. */
export interface AddLineSheetProps extends OpenedPort {
  session: SessionContext
  /** How many lines the practice has. */
  activeLines: number
  /** Steps on a page of their own, in place of the drawer. */
  spine?: boolean
  /** Opened from the first-run list. */
  firstRun?: boolean
  /** A number to bring in; the drawer then starts with it. */
  prefillKeep?: string
  onClose: () => void
  /**
   * Called once the line exists, before the closing page is dismissed. It also serves as onChanged
   * for a number that is brought in.
   */
  onAdded: () => void
  /**
   * Used by the closing page of the spine, which leaves out "Open the line" without it.
   */
  onOpenLine?: (lineId: string) => void
}

/** Mounted while it is open. */
export function AddLineSheet(props: AddLineSheetProps) {
  const { resume, at, session, onClose, onAdded } = props
  // The two ways are separate components, so the hooks of the new-line form don't run for a
  // resumed request.
  return resume ? (
    <KeepNumberSteps resume={resume} at={at} session={session} onClose={onClose} onChanged={onAdded} />
  ) : (
    <NewLineSheet {...props} />
  )
}

/**
 * Picks one page by order of its checks: bringing a number in, then the form while nothing is
 * added, then forwarding, then the plain closing page.
 */
function NewLineSheet({
  session,
  activeLines,
  spine,
  firstRun = false,
  prefillKeep,
  onClose,
  onAdded,
  onOpenLine,
}: AddLineSheetProps) {
  // Set by "Continue" in the spine. The drawer shows the same choice inside itself and never sets
  // it.
  const [keeping, setKeeping] = useState(false)
  // State keeps the answer of the first render. Adding the line may raise activeLines while this
  // is still open, and a fresh answer could then take the first line for a later one.
  const [isFirst] = useState(showLineLiveMoment({ firstRun, activeLinesBefore: activeLines }))
  // Null until the line is made; from then on the form is no longer shown.
  const [added, setAdded] = useState<AddedLine | null>(null)
  const form = useNewLine({
    session,
    firstRun,
    how: prefillKeep ? 'keep' : 'new',
    // The parent hears of the line first, whatever is shown next. A drawer that adds a further
    // line without forwarding has nothing more to tell and closes; the spine, a first line and a
    // forwarded one stay for their closing page.
    onAdded(line) {
      onAdded()
      if (spine || isFirst || line.forwardedFrom) setAdded(line)
      else onClose()
    },
  })
  if (keeping) {
    return (
      <KeepNumberSteps
        session={session}
        name={form.name.trim()}
        owner={form.owner}
        onClose={onClose}
        onChanged={onAdded}
        onOtherWay={() => {
          // Without this the form would still say 'keep', and "Continue" would lead straight back
          // to the page just left.
          form.change({ how: 'new' })
          setKeeping(false)
        }}
      />
    )
  }
  if (!added)
    return spine ? (
      <Steps form={form} onClose={onClose} onKeep={() => setKeeping(true)} />
    ) : (
      <Drawer
        form={form}
        firstRun={firstRun}
        session={session}
        phone={prefillKeep}
        onClose={onClose}
        onChanged={onAdded}
      />
    )

  const { forwardedFrom } = added
  // A line without forwardedFrom gives a falsy value here, which the branches below test. The
  // status starts as 'unchecked' since forwarding has not been tried yet at this point.
  const forwarding = forwardedFrom && { ...added, forwardedFrom, status: 'unchecked' as const }
  // In the drawer LineLive is left for a first line without forwarding, because onAdded closes the
  // drawer for the other plain lines.
  if (!spine)
    return forwarding ? (
      <ForwardingSheet fresh line={forwarding} onClose={onClose} />
    ) : (
      <LineLive line={added} onClose={onClose} />
    )

  // The last step is drawn from the draft the line was made of, with each state forced to 'done'.
  // AddLineSpineFrame then finds no current step to mark.
  const steps = newLineSpine('review', added.draft).map((step) => ({ ...step, state: 'done' as const }))
  // Shared by both closing pages. The button says "Close" because the line exists by now and there
  // is nothing to cancel.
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

/**
 * Walks through NEW_LINE_STEPS by the key held in the form. The last step has no next, so "Add
 * line" takes the place of "Continue" there. Its click count lets a keyboard press through, which
 * reports a detail of 0.
 */
function Steps({ form, onClose, onKeep }: { form: NewLine; onClose: () => void; onKeep: () => void }) {
  const { step, draft } = form
  const index = NEW_LINE_STEPS.findIndex(({ key }) => key === step)
  // Reading past either end gives undefined, which hides "Back" on the first step and "Continue"
  // on the last.
  const [previous, next] = [NEW_LINE_STEPS[index - 1], NEW_LINE_STEPS[index + 1]]
  // With 'keep' chosen, the remaining steps are skipped and the parent swaps in the page that
  // brings a number in.
  const goOn = () => (form.how === 'keep' ? onKeep() : next && form.change({ step: next.key }))
  // One value governs both the button and the Enter key. It is undefined while the step is
  // incomplete and also on the last step, so Enter in a field there can't add the line.
  const advance = next && newStepReady(step, draft) ? goOn : undefined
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

interface DrawerProps {
  form: NewLine
  firstRun: boolean
  session: SessionContext
  /** The number to bring in. */
  phone: string | undefined
  onClose: () => void
  onChanged: () => void
}

/**
 * Holds the new-line form and the flow for bringing a number in side by side, so switching the
 * control loses neither. `how` decides which of them fills the body, the footer and the error.
 * While the form is locked, the fieldset disables the controls inside it, the choice of way
 * included.
 */
function Drawer({ form, firstRun, session, phone, onClose, onChanged }: DrawerProps) {
  const team = useNewLineTeam(session)
  // Its close also serves the sheet when a new number is being picked, so leaving goes through
  // this flow either way.
  const keep = useKeepNumber({ look: 'plain', phone, me: team.me, onClose, onChanged })
  const { flow } = keep
  // KeepNumber gets the count without the person at this computer: three members including them
  // make 2 others.
  const members = team.membersWith(flow.forms.people, flow.forms.owner)
  // Once the request is sent there is no way left to choose, so the control goes.
  const ways = flow.view !== 'sent' && (
    <SegmentedControl
      aria-label="How to add a line"
      block
      options={HOW_CHOICES}
      value={form.how}
      onChange={(how) => form.change({ how })}
    />
  )
  const [label, busyLabel] = firstRun ? ['Get this number', 'Getting it…'] : ['Add line', 'Adding…']
  // form.error belongs to the new-line form and is held back while a number is brought in.
  const isKept = form.how === 'keep'
  return (
    <Sheet
      title={firstRun ? 'Pick your practice number' : TITLE}
      onClose={keep.close}
      error={isKept ? null : form.error}
      footerNote={isKept && <KeepNote keep={keep} />}
      footerActions={
        isKept ? (
          <KeepActions keep={keep} />
        ) : (
          <Button type="primary" disabled={!form.ready || form.busy} onClick={form.add}>
            {form.busy ? busyLabel : label}
          </Button>
        )
      }
    >
      <fieldset className="kivo-new-line__fields" disabled={form.locked}>
        <Fields>
          {ways}
          {isKept ? (
            <>
              {flow.view !== 'sent' && <StepHeading flow={flow} />}
              <KeepNumber
                compact
                keep={keep}
                lineChoices={<LineChoices keep={keep} team={team} />}
                others={members.filter((userId) => userId !== team.me).length}
              />
            </>
          ) : (
            <>
              {form.how === 'new' && <strong>Pick a number</strong>}
              <NumberFields form={form} />
              <NameField form={form} />
              <WhoAnswers form={form} />
              <RingsWhen form={form} />
              <E911Row form={form} />
              <Hint icon={<InfoIcon size={14} />}>{form.carrierNote}</Hint>
            </>
          )}
        </Fields>
      </fieldset>
    </Sheet>
  )
}

/**
 * A component of its own, because useForwardingCheck needs a forwarding line and a hook can't
 * follow the early returns of NewLineSheet. The footer and the body share one check, so both show
 * the same result.
 */
function ForwardReady({ frame, line }: { frame: Omit<AddLineSpineFrameProps, 'children'>; line: ForwardingLine }) {
  const check = useForwardingCheck(line)
  return (
    <AddLineSpineFrame {...frame} eyebrow="Turn on forwarding" {...forwardingFooter(check, frame.onCancel)}>
      <TurnOnForwarding fresh line={line} check={check} />
    </AddLineSpineFrame>
  )
}

/**
 * The status role lets a screen reader announce the line without the focus having to move there.
 */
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
