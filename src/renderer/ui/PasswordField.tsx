import './passwordField.css'
import { useState, type InputHTMLAttributes, type Ref } from 'react'

import { EyeIcon, EyeOffIcon } from './icons/icons.ts'

export interface PasswordFieldProps extends Omit<InputHTMLAttributes<HTMLInputElement>, 'type' | 'size'> {
  /** "large" on the start and lock screens. */
  size?: 'large' | undefined
  status?: 'error' | '' | undefined
  /** False leaves out the button that reveals the text, as for a PIN. */
  revealable?: boolean
  ref?: Ref<HTMLInputElement>
}

/** Of plain elements: the unlock screen shows before the framework has loaded. */
export function PasswordField({ revealable = true, size, status, ...input }: PasswordFieldProps) {
  const [revealed, setRevealed] = useState(false)
  return (
    <span className="kivo-password-field" data-size={size} data-status={status || undefined}>
      <input
        className="kivo-password-field__input"
        spellCheck={false}
        autoCapitalize="off"
        {...input}
        type={revealable && revealed ? 'text' : 'password'}
      />
      {revealable && (
        <button
          type="button"
          className="kivo-password-field__eye"
          aria-label={revealed ? 'Hide' : 'Show'}
          disabled={input.disabled}
          // Keeps the focus and the caret in the field.
          onMouseDown={(event) => event.preventDefault()}
          onClick={() => setRevealed(!revealed)}
        >
          {revealed ? <EyeOffIcon size={18} /> : <EyeIcon size={18} />}
        </button>
      )}
    </span>
  )
}
