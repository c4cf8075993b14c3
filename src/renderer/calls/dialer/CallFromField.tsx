/*
 * Shows which line a call will go out from, and lets the user change it if there are several. The
 * caller holds the choice; this field only displays it and reports a new one.
 */
import './dialer.css'
import { Select } from 'antd'

import { PracticeBadge } from '#renderer/frame/practice/PracticeBadge.tsx'
import type { CallFromLine } from '#shared/lines/lines.ts'

import { callFromAccessibilityLabel, callFromLabel } from './dialerText.ts'

const CALL_FROM_ID = 'dialer-call-from'
const CALL_FROM_LABEL_ID = 'dialer-call-from-label'

interface CallFromFieldProps {
  /** Null while they load. */
  lines: readonly CallFromLine[] | null
  /**
   * Read only by the select. A single line is displayed whatever this holds.
   */
  value: string | null
  onChange: (lineId: string) => void
  /** The practice has no line yet, and this person may add one. */
  mayAddLine: boolean
}

const LineFace = ({ line }: { line: CallFromLine }) => (
  <span className="kivo-dialer__line">
    <PracticeBadge />
    <span className="kivo-text-cut">{callFromLabel(line)}</span>
  </span>
)

export function CallFromField({ lines, value, onChange, mayAddLine }: CallFromFieldProps) {
  // Only a list that has loaded and is empty ends here. Null passes on to the loading text.
  if (lines?.length === 0)
    return (
      <p className="kivo-dialer__warning" role="status">
        {mayAddLine
          ? 'Your practice has no phone line yet. Add one in Lines first.'
          : "You aren't on a line that can place calls. Ask an admin to add you to a line."}
      </p>
    )

  // With one line there is nothing to choose and onChange is not called, so the caller must settle
  // on that line by itself.
  const only = lines?.length === 1 ? lines[0] : undefined
  // Exactly one of the three bodies follows the label: the loading text for null, plain text for
  // one line, the select for two or more. The label names the whole group because its htmlFor
  // finds a target only when the select is there.
  return (
    <div className="kivo-dialer__from" role="group" aria-labelledby={CALL_FROM_LABEL_ID} aria-busy={!lines}>
      <label id={CALL_FROM_LABEL_ID} htmlFor={CALL_FROM_ID}>
        Call from
      </label>
      {!lines && <p className="kivo-dialer__fixed kivo-text-muted">Loading your lines…</p>}
      {only && (
        <div className="kivo-dialer__fixed" role="group" aria-label={callFromAccessibilityLabel(only)}>
          <LineFace line={only} />
        </div>
      )}
      {lines && !only && (
        <Select
          id={CALL_FROM_ID}
          className="kivo-dialer__select"
          size="large"
          value={value}
          onChange={onChange}
          options={lines.map((line) => ({
            value: line.id,
            label: <LineFace line={line} />,
            title: callFromAccessibilityLabel(line),
            'aria-label': callFromAccessibilityLabel(line),
          }))}
        />
      )}
    </div>
  )
}
