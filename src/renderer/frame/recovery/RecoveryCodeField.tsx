/*
 * A controlled input for a recovery code that regroups the text at each change while the caret
 * keeps its place. It writes the formatted text and the caret to the element itself, then reports
 * the text to the parent, which owns the value.
 */
import './recoveryCodeField.css'
import { Input, type InputRef } from 'antd'
import { useId, useRef } from 'react'

import { ErrorLine } from '#ui/ErrorLine.tsx'

import { formatCodeInput } from './recoveryCode.ts'
import { RECOVERY_COPY } from './recoveryCopy.ts'

export interface RecoveryCodeFieldProps {
  code: string
  onChange: (code: string) => void
  busy: boolean
  error: string | null
}

export function RecoveryCodeField({ code, onChange, busy, error }: RecoveryCodeFieldProps) {
  const id = useId()
  const field = useRef<InputRef>(null)
  function take() {
    // The framework's event brings a copy of the field.
    const input = field.current?.input
    if (!input) return
    // The caret belongs after the formatted form of what stood before it: with ABCDE typed and the
    // caret at 5, that is ABCD-E, so 6.
    const before = formatCodeInput(input.value.slice(0, input.selectionStart ?? undefined))
    // Formatted here rather than at the next render, which would move the caret to the end.
    input.value = formatCodeInput(input.value)
    // Has to follow the assignment, which can move the caret.
    input.setSelectionRange(before.length, before.length)
    // The parent hands back the text that the field already shows, so the render leaves the caret
    // alone.
    onChange(input.value)
  }

  return (
    <div className="kivo-recovery-code-field">
      <label htmlFor={id}>{RECOVERY_COPY.label}</label>
      <Input
        ref={field}
        id={id}
        className="kivo-recovery-code-field__input"
        size="large"
        value={code}
        placeholder={RECOVERY_COPY.placeholder}
        autoComplete="off"
        spellCheck={false}
        autoFocus
        disabled={busy}
        aria-invalid={!!error}
        {...(error ? { status: 'error', 'aria-describedby': `${id}-error` } : {})}
        onChange={take}
      />
      <ErrorLine id={`${id}-error`}>{error}</ErrorLine>
    </div>
  )
}
