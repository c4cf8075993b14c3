/*
 * Edits one automation: its name, the form that triggers it and its steps in order, with a test
 * run and recent runs beside them. AutomationEditor loads the stored flow and opens FlowEditor
 * once there is one. FlowEditor gives the flow to useAutomation and shows the draft that comes
 * back; name, form and steps are all edited through its one `change` function. Whether the
 * automation is on is read from the stored flow, not the draft. useSteps wraps `change` for
 * adding, removing and moving, so that focus and spoken announcements follow the list.
 */
import { Dropdown, Input, Select } from 'antd'
import { Fragment, useLayoutEffect, useRef, useState, type ReactNode } from 'react'

import './automationEditor.css'
import { addableSteps, stepLabel, stepView } from '#renderer/automations/stepTypes.ts'
import { useFlowSending } from '#renderer/automations/useFlowSending.ts'
import { useFormNames } from '#renderer/automations/useFormNames.ts'
import { useTextSteps } from '#renderer/automations/useTextSteps.ts'
import type { Load } from '#renderer/data/reading/useLoad.ts'
import type { ShellProps } from '#renderer/frame/shell/feature.ts'
import { AUTOMATIONS_PATH } from '#renderer/frame/shell/navigation.ts'
import { NotWorking } from '#renderer/practice/reminders/NotWorking.tsx'
import { stepProblems, type StepProblems } from '#shared/automations/flowProblems.ts'
import type { FlowNode } from '#shared/automations/flowSpec.ts'
import { normalizeStep } from '#shared/automations/flowSteps.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { BusySwitch } from '#ui/BusySwitch.tsx'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { AlertCircleIcon, CheckIcon, PencilIcon, PersonShieldIcon, PlusIcon, WorkflowIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { CrumbPage } from '#ui/page/CrumbPage.tsx'
import { EmptyState } from '#ui/page/EmptyState.tsx'
import { SkeletonList } from '#ui/page/SkeletonList.tsx'
import { LoadError } from '#ui/states/LoadError.tsx'
import { useKeepFocus, useReorder } from '#ui/useReorder.ts'
import { withStored } from '#ui/withStored.ts'

import { RecentRuns, useRuns } from './RecentRuns.tsx'
import { StepCard } from './StepCard.tsx'
import { TryIt } from './TryIt.tsx'
import { useAutomation, type Automation } from './useAutomation.ts'
import { useStoredFlow, type StoredFlow } from './useStoredFlow.ts'

export interface AutomationEditorProps extends Pick<ShellProps, 'admin' | 'session' | 'practiceName' | 'onNavigate'> {
  flowId: string
  /** Nothing is stored under the id yet, so there is nothing to load. Stays true after the first save. */
  isNew: boolean
}

export function AutomationEditor(props: AutomationEditorProps) {
  // Data is looked at before failure, so as long as there is a flow to show, a failed reload
  // doesn't take the editor away.
  const flow = useStoredFlow(props.flowId, props.isNew)
  const back = () => props.onNavigate(AUTOMATIONS_PATH)
  if (flow.data) return <FlowEditor {...props} stored={flow.data} flow={flow} />

  function content() {
    if (flow.failed)
      return <LoadError what="this automation" text="It can’t be changed until it loads." onRetry={flow.reload} />
    // Undefined means not loaded yet, whereas null means that nothing is stored any more, which
    // gives the deleted notice below.
    if (flow.data === undefined) return <SkeletonList rows={4} label="Loading the automation" />
    return (
      <EmptyState
        icon={<WorkflowIcon size={22} />}
        title="This automation was deleted"
        action={<ActionButton onClick={back}>Back to Automations</ActionButton>}
      />
    )
  }
  return (
    <CrumbPage crumb="Automations" title="Automation" onBack={back}>
      {content()}
    </CrumbPage>
  )
}

interface FlowEditorProps extends AutomationEditorProps {
  stored: StoredFlow
  flow: Load<StoredFlow | null>
}

function FlowEditor({ flowId, admin, session, practiceName, onNavigate, stored, flow }: FlowEditorProps) {
  // Covers the name, form and steps. The on/off switch and the test run look at `admin` alone, so
  // an admin can still switch a branched automation.
  const readOnly = !admin || stored.branched
  const automation = useAutomation({
    flowId,
    practiceId: session.practice_id,
    stored,
    set: flow.set,
    reload: flow.reload,
    onCreated: () => onNavigate(`${AUTOMATIONS_PATH}/${flowId}`),
  })
  const { draft, change, blocker, isSaved } = automation
  // Anything but a plain true counts as no texting, including an answer that isn't in yet.
  const smsSupported = useTextSteps() === true
  // Held here because two parts share it: RecentRuns shows the runs, and TryIt has them reloaded
  // after a real test.
  const runs = useRuns(flowId, stored.onServer)
  const steps = useSteps(automation)
  const name = practiceName || session.practice_name
  // Mixes stored and draft values: on or off is what is stored, but the form and step types are
  // the draft's, so the sending notice follows an edit before it is saved.
  const sending = useFlowSending()({
    enabled: stored.enabled,
    trigger_form_id: draft.formId,
    step_types: draft.steps.map(({ type }) => type),
  })

  // A step's own problems stay quiet until the person has left one of its fields or tried to
  // switch the automation on, so a step just added doesn't open full of errors. An error that
  // useAutomation reports for a field of this step shows regardless and replaces the step's own
  // message for that field.
  function problemsOf(step: FlowNode): StepProblems {
    const { stepError, triedToSwitchOn } = automation
    const own = triedToSwitchOn || steps.seen.has(step.id) ? stepProblems(step) : {}
    return stepError?.nodeId === step.id && stepError.field ? { ...own, [stepError.field]: stepError.text } : own
  }

  // Clears the reported error on this step first, as it was about the values now being replaced.
  // The other steps keep their identity and order.
  function changeStep(next: FlowNode) {
    automation.clearStepError(next.id)
    change({ steps: draft.steps.map((step) => (step.id === next.id ? next : step)) })
  }

  // Builds the fields of one step and, beneath them, the problems that no field displays, so that
  // a problem never blocks the person unseen.
  function stepBody(step: FlowNode) {
    const problems = problemsOf(step)
    const { stepError } = automation
    // A reported error that names no field has no place beside one, so it goes under the step.
    const unplaced = stepError?.nodeId === step.id && !stepError.field ? [stepError.text] : []
    const { Fields, shows = [], needsTexting } = stepView(step.type)
    // Where a step needs texting and there is none, no field counts as displaying its problem, and
    // all of them move to the list below.
    const shown = needsTexting && !smsSupported ? [] : shows
    // With problems on `a` and `b` and `shows` holding only `a`, the result is the message of `b`;
    // `a` is left to its field.
    const hidden = Object.entries(problems).flatMap(([field, problem]) =>
      shown.some((one) => one === field) ? [] : problem,
    )
    return (
      <>
        <Fields
          step={normalizeStep(step)}
          practiceName={name}
          readOnly={readOnly}
          smsSupported={smsSupported}
          problems={problems}
          formerStatus={stored.formerStatuses[step.id]}
          secretOf={admin && stored.onServer ? flowId : undefined}
          onChange={changeStep}
        />
        {[...unplaced, ...hidden].map((problem) => (
          <ErrorLine key={problem}>{problem}</ErrorLine>
        ))}
      </>
    )
  }

  return (
    <CrumbPage
      crumb="Automations"
      title={<AutomationName automation={automation} readOnly={readOnly} />}
      onBack={() => onNavigate(AUTOMATIONS_PATH)}
      actions={
        <>
          {!readOnly && <SaveStatus automation={automation} onServer={stored.onServer} />}
          <span>{sending.word}</span>
          <BusySwitch
            checked={stored.enabled}
            loading={automation.switching}
            disabled={!admin}
            aria-label={stored.enabled ? 'Automation is on' : 'Automation is off'}
            onChange={automation.setEnabled}
          />
        </>
      }
    >
      <NotWorking sending={sending} />
      {!admin && <Note>Only owners and admins can change automations.</Note>}
      {stored.branched && (
        <Note>
          This automation has branches, which can’t be edited here: every client would get every branch. You can still
          turn it on or off.
        </Note>
      )}
      <div className="kivo-automation-editor">
        <div>
          <Trigger formId={draft.formId} readOnly={readOnly} onChange={(formId) => change({ formId })} />
          <ol className="kivo-automation-editor__steps">
            {draft.steps.map((step, place) => (
              <Fragment key={step.id}>
                <StepCard
                  id={step.id}
                  type={step.type}
                  place={place}
                  reorder={steps.reorder}
                  readOnly={readOnly}
                  onRemove={() => steps.remove(place)}
                  onLeft={() => steps.see(step.id)}
                >
                  {stepBody(step)}
                </StepCard>
              </Fragment>
            ))}
          </ol>
          <span className="kivo-spoken" role="status">
            {steps.announcement}
          </span>
          {!readOnly && (
            <AddStep
              smsSupported={smsSupported}
              onAdd={(type) =>
                steps.add({
                  id: `step_${crypto.randomUUID()}`,
                  type,
                  position: { x: 0, y: 0 },
                  data:
                    stepView(type).first?.({ userEmail: session.user_email, practiceName: name || undefined }) ?? {},
                })
              }
            />
          )}
        </div>
        <aside>
          <TryIt
            flowId={flowId}
            formId={draft.formId}
            steps={draft.steps}
            userEmail={session.user_email}
            readOnly={!admin}
            ready={isSaved && !blocker}
            hint={
              !stored.onServer || blocker
                ? 'Finish the steps first; it runs once it’s saved.'
                : isSaved
                  ? null
                  : 'Saving first…'
            }
            onRealTest={() => void runs.reload()}
          />
          <RecentRuns onServer={stored.onServer} runs={runs} />
        </aside>
      </div>
    </CrumbPage>
  )
}

const Note = ({ children }: { children: ReactNode }) => (
  <p className="kivo-automation-editor__note">
    <PersonShieldIcon size={16} />
    {children}
  </p>
)

/** Adding, removing and moving steps, with the focus and the announcements that follow. */
function useSteps({ draft: { steps }, change }: Automation) {
  // The steps present when the editor opens count as seen, so their problems show at once. A step
  // added later joins when the person leaves one of its fields.
  const [seen, setSeen] = useState<ReadonlySet<string>>(() => new Set(steps.map(({ id }) => id)))
  const [announcement, setAnnouncement] = useState('')
  const keepFocus = useKeepFocus(steps)
  // Holds the selector of what gets the focus after the next change of steps. The focus can't be
  // moved straight away, because an added card isn't on the page until React has rendered it.
  const focusNext = useRef<string | null>(null)

  // Runs once the new list is in the page but before it is painted. The selector is cleared before
  // use, so a later edit of the steps doesn't pull the focus away from where the person is typing.
  useLayoutEffect(() => {
    const selector = focusNext.current
    focusNext.current = null
    if (selector) document.querySelector<HTMLElement>(selector)?.focus()
  }, [steps])

  // Ignores a place outside the list and a move to the same place, so moving the first step up
  // does nothing. Both places count from zero, and `to` is the place in the finished list: moving
  // 0 to 2 in A, B, C first leaves B, C and then gives B, C, A, announced as step 3 of 3.
  function move(from: number, to: number) {
    const step = steps[from]
    if (!step || !steps[to] || from === to) return
    // Called before the change, while the page still has the old order.
    keepFocus()
    setAnnouncement(`${stepLabel(step.type)} moved to step ${to + 1} of ${steps.length}.`)
    change({ steps: steps.toSpliced(from, 1).toSpliced(to, 0, step) })
  }

  return {
    seen,
    // Returns the same set for a known id, which spares a render each time a field of that step is
    // left.
    see: (id: string) => setSeen((all) => (all.has(id) ? all : new Set([...all, id]))),
    announcement,
    reorder: useReorder(move),
    // Puts the step at the end. The announced number is the old length plus one: with two steps
    // there, the new one is step 3.
    add(step: FlowNode) {
      const card = `[data-step="${step.id}"]`
      // Picks the first input, textarea or button in the card's body. The `header ~ div` part
      // passes over the move and remove buttons, which are in the header.
      focusNext.current = `${card} :is(input, textarea, header ~ div button)`
      setAnnouncement(`${stepLabel(step.type)} added as step ${steps.length + 1}.`)
      change({ steps: [...steps, step] })
    },
    // The pressed button disappears with its card, so the focus goes to the card before it, or to
    // "Add step" when the first step is removed. Otherwise keyboard users would be sent back to
    // the top of the page.
    remove(place: number) {
      const before = steps[place - 1]
      focusNext.current = before ? `[data-step="${before.id}"]` : '.kivo-automation-editor__add'
      // Read from the list before the change, while the step is still in it.
      setAnnouncement(`${stepLabel(steps[place]?.type ?? '')} removed.`)
      change({ steps: steps.toSpliced(place, 1) })
    },
  }
}

/**
 * Shows the name as text or as a field. Each keystroke goes into the draft at once, so closing the
 * field only changes what is shown and has nothing to save. A name of spaces alone is displayed as
 * "Untitled automation" but stays as typed in the draft.
 */
function AutomationName({ automation: { draft, change }, readOnly }: { automation: Automation; readOnly: boolean }) {
  const [editing, setEditing] = useState(false)
  // True when the last key in the field was Enter. "Rename" then takes the focus as it reappears;
  // after a click elsewhere following other keys, the focus stays where the person clicked.
  const [leftByKey, setLeftByKey] = useState(false)
  if (editing)
    return (
      <Input
        autoFocus
        aria-label="Automation name"
        maxLength={120}
        value={draft.name}
        onChange={({ target }) => change({ name: target.value })}
        onKeyDown={({ key }) => setLeftByKey(key === 'Enter')}
        onPressEnter={(event) => {
          // It would also press "Rename", which has the focus by then.
          event.preventDefault()
          setEditing(false)
        }}
        onBlur={() => setEditing(false)}
      />
    )
  return (
    <span className="kivo-automation-editor__name">
      {draft.name.trim() || 'Untitled automation'}
      {!readOnly && (
        <ActionButton
          look="icon"
          aria-label="Rename"
          title="Rename"
          autoFocus={leftByKey}
          onClick={() => setEditing(true)}
        >
          <PencilIcon size={16} />
        </ActionButton>
      )}
    </span>
  )
}

/**
 * The order of the checks decides which message wins: a failed save, then a reason that the draft
 * can't be saved, then a save on its way, then "Saved". A new automation that fits none of the
 * first three shows nothing, since "Saved" would be untrue.
 */
function SaveStatus({ automation, onServer }: { automation: Automation; onServer: boolean }) {
  const { status, failure, blocker, isSaved, retry, discard } = automation
  if (status === 'failed')
    return (
      <span className="kivo-text-quiet kivo-automation-editor__status" role="alert">
        <AlertCircleIcon size={16} />
        {failure?.text}
        <LinkButton onClick={() => void retry()}>Try again</LinkButton>
      </span>
    )
  // A blocker matters here only while there are unsaved changes. Discarding is offered only with a
  // version on the server to go back to.
  if (blocker && !isSaved)
    return (
      <span className="kivo-text-quiet kivo-automation-editor__status" role="status">
        Not saved yet · {blocker}
        {onServer && <LinkButton onClick={discard}>Discard changes</LinkButton>}
      </span>
    )
  if (status === 'waiting' || status === 'saving')
    return (
      <span className="kivo-text-quiet kivo-automation-editor__status" role="status">
        Saving…
      </span>
    )
  return onServer ? (
    <span className="kivo-text-quiet kivo-automation-editor__status" role="status">
      <CheckIcon size={16} />
      Saved
    </span>
  ) : null
}

interface TriggerProps {
  /**
   * Null until a form is chosen, which makes the placeholder show.
   */
  formId: string | null
  readOnly: boolean
  onChange: (formId: string) => void
}

function Trigger({ formId, readOnly, onChange }: TriggerProps) {
  // `forms` has no value until the names are loaded. Only a list known to be empty gives "No forms
  // yet"; until then the placeholder asks for a choice.
  const { forms, isDeleted, triggerFormLabel } = useFormNames()
  const options = (forms ?? []).map(({ form_id, name }) => ({ value: form_id, label: name }))
  return (
    <section className="kivo-card kivo-automation-editor__card" aria-label="Trigger">
      <h2 className="kivo-text-heading kivo-automation-editor__trigger">
        <WorkflowIcon size={18} />
        When someone submits
      </h2>
      <Select
        aria-label="Form"
        disabled={readOnly}
        value={formId}
        options={withStored(options, formId, triggerFormLabel(formId))}
        placeholder={forms?.length === 0 ? 'No forms yet' : 'Choose a form'}
        notFoundContent="No forms yet. Make one in My forms."
        status={isDeleted(formId) ? 'error' : ''}
        showSearch={{ optionFilterProp: 'label' }}
        onChange={onChange}
      />
      {isDeleted(formId) && <ErrorLine>This form was deleted. Choose another.</ErrorLine>}
    </section>
  )
}

/**
 * Offers the step types that can be added, leaving it to `addableSteps` which ones those are
 * without texting. The caller makes the step itself, with its id and first data.
 */
function AddStep({ smsSupported, onAdd }: { smsSupported: boolean; onAdd: (type: string) => void }) {
  const items = addableSteps(smsSupported).map(([type, { label, hint, icon: Icon }]) => ({
    key: type,
    icon: <Icon size={16} />,
    label: (
      <span className="kivo-automation-editor__entry">
        {label}
        <small>{hint}</small>
      </span>
    ),
  }))
  return (
    <Dropdown
      trigger={['click']}
      autoFocus
      destroyOnHidden
      menu={{
        items,
        onClick: ({ key, domEvent }) => {
          // The Enter that chose the step would also press what then has the focus.
          domEvent.preventDefault()
          // The key of a menu item is its step type, as set in `items`.
          onAdd(key)
        },
      }}
    >
      <ActionButton className="kivo-automation-editor__add" aria-haspopup="menu">
        <PlusIcon size={16} />
        Add step
      </ActionButton>
    </Dropdown>
  )
}
