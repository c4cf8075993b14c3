import './composerField.css'
import type { ComponentProps, KeyboardEvent } from 'react'

import { cx } from '#ui/cx.ts'

export interface ComposerFieldProps extends Omit<ComponentProps<'textarea'>, 'onChange' | 'onSubmit' | 'rows'> {
  value: string
  onChange: (value: string) => void
  /** Without it, Enter only starts a new line. */
  onSubmit?: () => void
  /** "enter": Enter without Shift. "mod-enter": Enter with Cmd or Ctrl. */
  submitKey?: 'enter' | 'mod-enter'
  minRows?: number
  maxRows?: number
  /** Has an outline of its own, for use outside a `ChatComposer`. */
  outlined?: boolean
}

/** A text area that grows with its text. The browser sizes it, so a keystroke costs no measuring. */
export function ComposerField({
  onChange,
  onSubmit,
  onKeyDown,
  submitKey = 'enter',
  minRows = 1,
  maxRows = 6,
  outlined = false,
  className,
  ...textarea
}: ComposerFieldProps) {
  function submitOnKey(event: KeyboardEvent<HTMLTextAreaElement>) {
    onKeyDown?.(event)
    // During a composition, Enter confirms an accented or Asian character.
    if (!onSubmit || event.defaultPrevented || event.key !== 'Enter' || event.nativeEvent.isComposing) return
    if (submitKey === 'enter' ? event.shiftKey : !event.metaKey && !event.ctrlKey) return
    event.preventDefault()
    onSubmit()
  }

  return (
    <textarea
      className={cx('kivo-composer-field', outlined && 'kivo-composer-field--outlined', className)}
      style={{ minHeight: `${minRows}lh`, maxHeight: `${maxRows}lh` }}
      rows={minRows}
      dir="auto"
      onChange={(event) => onChange(event.target.value)}
      onKeyDown={submitOnKey}
      {...textarea}
    />
  )
}
