/*
 * Lists the problems that keep the form from being published, and offers the switch between the
 * two failing views. Neither component keeps state: the chosen view and the problems come from the
 * caller, and presses go back to it.
 */
import { LinkButton } from '#ui/LinkButton.tsx'
import { SegmentedControl } from '#ui/SegmentedControl.tsx'
import { StatusDot } from '#ui/spine/StatusDot.tsx'

import type { BuilderProblem } from './problems.ts'

const VIEWS = [
  { value: 'errors', label: 'Answers missing' },
  { value: 'send_error', label: 'Didn’t send' },
] as const

/**
 * Taken from `VIEWS`, so an entry added there widens the type as well.
 */
type ErrorsView = (typeof VIEWS)[number]['value']

/** Which of the failing views the canvas shows. */
export const ErrorsSwitch = ({ value, onChange }: { value: ErrorsView; onChange: (view: ErrorsView) => void }) => (
  <div>
    <SegmentedControl aria-label="What clients see" options={VIEWS} value={value} onChange={onChange} />
  </div>
)

interface ErrorsPanelProps {
  problems: readonly BuilderProblem[]
  onOpen: (problem: BuilderProblem) => void
  onAfter: () => void
}

export function ErrorsPanel({ problems, onOpen, onAfter }: ErrorsPanelProps) {
  return (
    <>
      <h3 className="kivo-text-caption kivo-builder__group-title">To fix before you publish</h3>
      {problems.length === 0 && <p className="kivo-text-quiet">Nothing. This form is ready to publish.</p>}
      <ul className="kivo-builder__problems">
        {problems.map((problem) => {
          const { id, title, text } = problem
          // Built once, because the same words go into a button or a plain block below.
          const words = (
            <>
              <StatusDot tone="attention" label="Needs fixing" />
              <span>
                <span className="kivo-builder__problem-title">{title}</span>
                {text}
              </span>
            </>
          )
          // One question can have several problems, and a problem may have no id, so the key joins
          // the id and the text. Two entries with the same id and text would clash. A problem with
          // neither an id nor a section has nowhere to lead, and is shown as plain text instead of
          // a button.
          return (
            <li key={`${id ?? ''} ${text}`}>
              {id !== null || problem.section ? (
                <button type="button" className="kivo-text-quiet kivo-builder__problem" onClick={() => onOpen(problem)}>
                  {words}
                </button>
              ) : (
                <div className="kivo-text-quiet kivo-builder__problem">{words}</div>
              )}
            </li>
          )
        })}
      </ul>
      <p className="kivo-text-quiet">
        The words for a form that doesn’t send are in <LinkButton onClick={onAfter}>After sending</LinkButton>.
      </p>
    </>
  )
}
