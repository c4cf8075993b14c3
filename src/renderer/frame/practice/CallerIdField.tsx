/*
 * Renders the caller ID input with its character count and one line of verdict below. The parent
 * owns the text: each change is folded into what phones can show and handed up, then comes back as
 * `text` and is checked anew. The parent also keeps the fold note, which `nextFoldNote` works out
 * from the last note and the new fold.
 */
import './callerId.css'
import { Input } from 'antd'
import { useId } from 'react'

import { AlertCircleIcon, AlertTriangleIcon } from '#ui/icons/icons.ts'

import { foldNoteText, type CallerIdFold } from './callerIdCopy.ts'
import { checkCallerId, CNAM_MAX, foldCallerIdInput, type initialsWithKeyWord } from './callerIdRules.ts'

/** A note stays while there is text, until another one replaces it. */
export const nextFoldNote = (previous: string | null, fold: CallerIdFold): string | null =>
  fold.text ? (foldNoteText(fold) ?? previous) : null

export interface CallerIdFieldProps {
  label: string
  text: string
  onText: (text: string, fold: CallerIdFold) => void
  foldNote: string | null
  initials?: ReturnType<typeof initialsWithKeyWord>
  /** Replaces the verdict and marks the field as bad. */
  override?: string | null
  /** Shown while the name is fine. */
  hint?: string | null
  disabled?: boolean
  autoFocus?: boolean
}

export function CallerIdField(props: CallerIdFieldProps) {
  const { label, text, onText, foldNote, initials, override, hint, disabled = false, autoFocus = false } = props
  const id = useId()
  // The count is of the trimmed text, so "HARBOR " counts as 6.
  const { level, message, count } = checkCallerId(text, initials)
  const bad = !!override || level === 'error'
  // Only a nudge asks for attention here. At the full 15 characters this line stays plain, and the
  // counter changes its tone instead.
  const tone = bad ? 'bad' : level === 'nudge' ? 'attention' : 'plain'
  return (
    <div className="kivo-caller-id__field">
      <Input
        aria-label={label}
        aria-invalid={bad}
        aria-describedby={`${id}-count ${id}-verdict`}
        status={bad ? 'error' : ''}
        spellCheck={false}
        autoComplete="off"
        autoFocus={autoFocus}
        disabled={disabled}
        value={text}
        suffix={
          <span
            id={`${id}-count`}
            className="kivo-text-quiet kivo-caller-id__line"
            data-tone={count > CNAM_MAX ? 'bad' : count === CNAM_MAX ? 'attention' : 'plain'}
            aria-live="polite"
          >
            {count} of {CNAM_MAX}
          </span>
        }
        onChange={({ target }) => {
          // "café & co" goes up as "CAFE AND CO". A sign like a comma survives the fold, and
          // `checkCallerId` reports it.
          const fold = foldCallerIdInput(target.value)
          onText(fold.text, fold)
        }}
      />
      <p id={`${id}-verdict`} className="kivo-text-quiet kivo-caller-id__line" data-tone={tone} aria-live="polite">
        {tone === 'bad' && <AlertCircleIcon size={14} />}
        {tone === 'attention' && <AlertTriangleIcon size={14} />}
        {override || (level === 'ok' && (foldNote ?? hint)) || message}
      </p>
    </div>
  )
}
