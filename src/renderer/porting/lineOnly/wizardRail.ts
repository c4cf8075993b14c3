/*
 * Turns the wizard's flow into rows for the rail beside it, each with a note, a mark and whether
 * it can be clicked. It is a pure calculation, run again for each render.
 */
import { letterDone, type Flow } from '#renderer/porting/flow/portFlow.ts'
import { isMissingAt, stepsNeedingFix, WIZARD_STEPS } from '#renderer/porting/portStages.ts'

type StepKey = (typeof WIZARD_STEPS)[number]['key']

export interface RailStep {
  key: StepKey
  title: string
  note: string
  mark: 'current' | 'fix' | 'done' | 'waiting'
  clickable: boolean
}

/**
 * Number is done by definition and review never is; the others depend on the request or the
 * letter.
 */
function isDone(key: StepKey, flow: Flow): boolean {
  switch (key) {
    case 'number':
      return true
    case 'account':
    case 'address':
    case 'bill':
      return !flow.port || !isMissingAt(key, flow.port)
    case 'loa':
      return letterDone(flow)
    case 'review':
      return false
  }
}

/** The wizard's steps, as they stand beside the current one. */
export function wizardRail(flow: Flow): RailStep[] {
  const { port, step, view } = flow
  const toFix = stepsNeedingFix(port)
  return WIZARD_STEPS.map(({ key, title, description }) => {
    // Review is excluded because it is where the corrected request is sent, not something to
    // correct.
    const needsFix = key !== 'review' && toFix.has(key)
    // The order decides the mark: the open step is "current" even if it needs fixing, and its note
    // still says so. Without a port, the remaining steps are "waiting".
    return {
      key,
      title,
      note: needsFix ? 'Needs a correction' : description,
      mark: key === step ? 'current' : needsFix ? 'fix' : port && isDone(key, flow) ? 'done' : 'waiting',
      clickable: port !== null && view !== 'sent' && key !== 'number',
    }
  })
}
