import './passwordField.css'
import { Input, type InputProps, type InputRef } from 'antd'
import { useState, type Ref } from 'react'

import { EyeIcon, EyeOffIcon } from './icons/icons.ts'

export interface PasswordFieldProps extends Omit<InputProps, 'type' | 'suffix'> {
  /** False leaves out the button that reveals the text, as for a PIN. */
  revealable?: boolean
  ref?: Ref<InputRef>
}

export function PasswordField({ revealable = true, ...props }: PasswordFieldProps) {
  const [revealed, setRevealed] = useState(false)
  const eye = (
    <button
      type="button"
      className="kivo-password-field__eye"
      aria-label={revealed ? 'Hide' : 'Show'}
      disabled={props.disabled}
      // Keeps the focus and the caret in the field.
      onMouseDown={(event) => event.preventDefault()}
      onClick={() => setRevealed(!revealed)}
    >
      {revealed ? <EyeOffIcon size={18} /> : <EyeIcon size={18} />}
    </button>
  )
  return (
    <Input
      spellCheck={false}
      autoCapitalize="off"
      {...props}
      type={revealable && revealed ? 'text' : 'password'}
      suffix={revealable && eye}
    />
  )
}
