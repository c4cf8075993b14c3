import './recoveryCodeField.css'
import { Input } from 'antd'
import { useId, type ChangeEvent } from 'react'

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
  const take = ({ target }: ChangeEvent<HTMLInputElement>) => {
    const before = formatCodeInput(target.value.slice(0, target.selectionStart ?? undefined))
    // Formatted here, and not by the next drawing, which would send the caret to the end.
    target.value = formatCodeInput(target.value)
    target.setSelectionRange(before.length, before.length)
    onChange(target.value)
  }

  return (
    <div className="kivo-recovery-code-field">
      <label htmlFor={id}>{RECOVERY_COPY.label}</label>
      <Input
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
      {error && (
        <p id={`${id}-error`} className="kivo-recovery-code-field__error" role="alert">
          {error}
        </p>
      )}
    </div>
  )
}
