/*
 * Puts the outcome of automation runs into words: a line per step after a test, one summary for a
 * whole run, and a short time for when it started. Labels and phrases come from the step types,
 * and the two helpers for skipped and failed steps keep the wording the same in both places.
 */
import { stepLabel, stepView } from '#renderer/automations/stepTypes.ts'
import type { AutomationRun, RunStep, TestMode } from '#shared/automations/automation.ts'
import { TRIGGER_TYPE, type FlowNode } from '#shared/automations/flowSpec.ts'
import { dayOffset, shortDate, timeLabel } from '#shared/time/day.ts'
import { dots } from '#shared/values/words.ts'

const skippedText = ({ node_type }: RunStep) => dots(`${stepLabel(node_type)} skipped`, stepView(node_type).skipped)
const failedText = ({ node_type }: RunStep) => `${stepLabel(node_type)} didn’t work`

interface TestContext {
  /** As they are now in the editor. */
  steps: readonly FlowNode[]
  mode: TestMode
  sampleEmail: string | null
}

function doneText({ node_id, node_type }: RunStep, { steps, mode, sampleEmail }: TestContext): string {
  const step = steps.find(({ id }) => id === node_id)
  const tested = step && stepView(step.type).tested?.(step.data, sampleEmail)
  if (!tested) return stepLabel(node_type)
  const [would, did, what] = tested
  return `${mode === 'sandbox' ? `Would ${would}` : did} ${what}`
}

interface ResultLine {
  ok: boolean
  text: string
}

export function testResultLines(results: readonly RunStep[], context: TestContext): ResultLine[] {
  return results.flatMap((result): ResultLine[] => {
    const { node_type, status } = result
    // The trigger isn't a step that people added, so it is mentioned just when it failed.
    if (node_type === TRIGGER_TYPE)
      return status === 'failed' ? [{ ok: false, text: 'The form doesn’t match this automation' }] : []
    if (status === 'failed') return [{ ok: false, text: failedText(result) }]
    if (status === 'skipped') return [{ ok: false, text: skippedText(result) }]
    return [{ ok: true, text: doneText(result, context) }]
  })
}

export interface RunSummary {
  tone: 'ok' | 'partial' | 'failed'
  text: string
}

export function runSummary({ status, steps: all }: Pick<AutomationRun, 'status' | 'steps'>): RunSummary {
  if (status === 'skipped') return { tone: 'partial', text: 'Skipped' }
  if (status === 'running') return { tone: 'partial', text: 'Running…' }
  const steps = all.filter(({ node_type }) => node_type !== TRIGGER_TYPE)
  // Looked up before the run's own status, so that a failed run names the step at fault where
  // there is one.
  const failed = steps.find((step) => step.status === 'failed')
  if (failed) return { tone: 'failed', text: failedText(failed) }
  if (status === 'failed') return { tone: 'failed', text: 'Didn’t finish' }
  // Of three skipped steps the first is named and the rest are counted, as "2 more skipped".
  const [skipped, ...more] = steps.filter((step) => step.status === 'skipped')
  if (skipped)
    return { tone: 'partial', text: dots(skippedText(skipped), more.length > 0 && `${more.length} more skipped`) }
  if (steps.length === 0) return { tone: 'partial', text: 'No steps ran' }
  // Index 0 isn't reached, as no steps returned above. For 3 the lookup gives undefined, hence
  // "All 3 steps done".
  const words = ['', 'Step done', 'Both steps done'][steps.length]
  return { tone: 'ok', text: words ?? `All ${steps.length} steps done` }
}

/** "3:05 pm", "Yesterday", "Mar 5", "Mar 5, 2024" */
export function runTime(started: string | null, now: number): string {
  // A missing start is parsed as an empty text, which gives NaN just as an unreadable one does.
  const at = Date.parse(started ?? '')
  if (Number.isNaN(at)) return ''
  const days = dayOffset(at, now)
  return days === 0 ? timeLabel(at) : days === -1 ? 'Yesterday' : shortDate(at, now)
}
