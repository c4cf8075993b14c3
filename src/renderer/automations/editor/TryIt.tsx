/*
 * Tries out the automation with a sample client, as a practice run or for real. A practice run
 * starts straight from the button, while a real test first has to be confirmed in the dialog; both
 * go through `test.run()`. The request carries the automation's id, the mode, the form and the
 * contact but not the steps, which is why the button waits for `ready`. What comes back is kept in
 * `result` and worded by `testResultLines` with the help of the editor's current `steps`.
 */
import { useState } from 'react'

import { AUTOMATION_FAILURE } from '#renderer/automations/automationFailure.ts'
import { stepView } from '#renderer/automations/stepTypes.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import type { TestMode, TestRunResult } from '#shared/automations/automation.ts'
import type { FlowNode } from '#shared/automations/flowSpec.ts'
import { SAMPLE_CLIENT } from '#shared/email/email.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { CheckIcon, MinusIcon, PlayIcon } from '#ui/icons/icons.ts'
import { RadioCardGroup } from '#ui/RadioCardGroup.tsx'

import { testResultLines } from './runWords.ts'

/**
 * Used for practice runs. The domain is reserved for examples and the phone number lies in the
 * 555-01xx range kept for fiction, so neither belongs to a real client.
 */
const SAMPLE_EMAIL = 'jordan.ellis@example.com'
const SAMPLE_PHONE = '+15035550157'

interface TryItProps {
  flowId: string
  formId: string | null
  steps: readonly FlowNode[]
  userEmail: string
  readOnly: boolean
  /** The service has every change, and the automation is complete. */
  ready: boolean
  /** Why it can't be tried yet. */
  hint: string | null
  /**
   * Called after a real test whether it succeeded or failed, and not after a practice run.
   */
  onRealTest: () => void
}

export function TryIt({ flowId, formId, steps, userEmail, readOnly, ready, hint, onRealTest }: TryItProps) {
  const [mode, setMode] = useState<TestMode>('sandbox')
  const [confirming, setConfirming] = useState(false)
  // The address is kept with the result it was used for, so the lines go on naming it if
  // `userEmail` changes. `result` has its own `steps`, the outcomes of the run; when the context
  // for the wording is built, the editor's steps are spread over them.
  const [result, setResult] = useState<(TestRunResult & { sampleEmail: string | null }) | null>(null)

  const test = useAction(
    async () => {
      // An empty `userEmail` becomes null, so a real test then has a contact without an email. A
      // real test has no phone number either.
      const sampleEmail = mode === 'real' ? userEmail || null : SAMPLE_EMAIL
      const contact = { name: SAMPLE_CLIENT.name, email: sampleEmail, phone: mode === 'real' ? null : SAMPLE_PHONE }
      // Cleared before the request, so that a failure doesn't leave the lines of an earlier run
      // beneath its error.
      setResult(null)
      try {
        const tested = await window.kivo.formsAutomations.testRun(flowId, { mode, formId: formId ?? '', contact })
        return { ...tested, sampleEmail }
      } finally {
        // The runs also tell whether a test without an answer went through.
        if (mode === 'real') onRealTest()
      }
    },
    {
      ...AUTOMATION_FAILURE,
      failure: 'The test didn’t run. Try again.',
      check: null,
      inline: true,
      onDone: setResult,
    },
  )

  return (
    <section className="kivo-card kivo-automation-editor__card" aria-label="Try it">
      <h2 className="kivo-text-heading">Try it</h2>
      <RadioCardGroup
        aria-label="How to try it"
        options={[
          { value: 'sandbox', label: 'Practice run', description: 'Nothing is sent', disabled: readOnly },
          { value: 'real', label: 'Real test', description: 'Emails go out for real', disabled: readOnly },
        ]}
        value={mode}
        onChange={(chosen) => {
          // The lines tell of a run in the mode it was started with, so they go when a mode is
          // chosen.
          setMode(chosen)
          setResult(null)
        }}
      />
      <ActionButton
        disabled={readOnly || !ready || test.busy}
        onClick={() => (mode === 'real' ? setConfirming(true) : test.run())}
      >
        <PlayIcon size={16} />
        {test.busy ? 'Running…' : 'Run with a sample'}
      </ActionButton>
      {!readOnly && hint && <p className="kivo-text-quiet">{hint}</p>}
      <ErrorLine>{test.error}</ErrorLine>
      {result && (
        <ul className="kivo-automation-editor__lines" aria-label="Test result">
          {testResultLines(result.steps, { ...result, steps }).map(({ ok, text }) => (
            <li key={text} data-tone={ok ? 'ok' : 'partial'}>
              {ok ? <CheckIcon size={16} /> : <MinusIcon size={16} />}
              {text}
            </li>
          ))}
        </ul>
      )}
      <RealTestDialog
        open={confirming}
        lines={steps.flatMap(({ type, data }) => stepView(type).realTest?.(data, userEmail) ?? [])}
        onClose={() => setConfirming(false)}
        onConfirm={() => {
          // The dialog closes before the test starts, and the button then shows that it is
          // running.
          setConfirming(false)
          test.run()
        }}
      />
    </section>
  )
}

interface RealTestDialogProps {
  open: boolean
  lines: readonly string[]
  onClose: () => void
  onConfirm: () => void
}

/**
 * Each line tells what one step will really do. A step type without `realTest` adds no line.
 */
function RealTestDialog({ open, lines, onClose, onConfirm }: RealTestDialogProps) {
  return (
    <Dialog
      open={open}
      title="Run a real test?"
      action={{ label: 'Run the test', onClick: onConfirm }}
      onClose={onClose}
    >
      <p>This really happens, for a sample client with your email address:</p>
      <ul>
        {lines.map((line) => (
          <li key={line}>{line}</li>
        ))}
      </ul>
    </Dialog>
  )
}
