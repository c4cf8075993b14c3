import './field.css'
import { useId, type ReactNode } from 'react'

import { Hint } from './Hint.tsx'

export interface FieldControl {
  id: string
  status: 'error' | ''
  'aria-invalid': boolean
  'aria-required': boolean
  'aria-describedby': string | undefined
}

export interface FieldProps {
  label: string
  /** At the right of the label, such as a link to help. */
  action?: ReactNode
  required?: boolean
  /** Shown while there is no error. */
  hint?: string | false | null | undefined
  error?: string | false | null | undefined
  /** Screen readers read the error out as soon as it shows. */
  announce?: boolean
  /** Spread the argument on the control, which ties it to the label and the error. */
  children: (control: FieldControl) => ReactNode
}

export function Field({ label, action, required = false, hint, error, announce = false, children }: FieldProps) {
  const id = useId()
  const messageId = error || hint ? `${id}-msg` : undefined
  return (
    <div className="kivo-field">
      <div className="kivo-field__head">
        <label className="kivo-field__label" htmlFor={id} data-required={required || undefined}>
          {label}
        </label>
        {action}
      </div>
      {children({
        id,
        status: error ? 'error' : '',
        'aria-invalid': !!error,
        'aria-required': required,
        'aria-describedby': messageId,
      })}
      {error && (
        <p id={messageId} className="kivo-field__error" role={announce ? 'alert' : undefined}>
          {error}
        </p>
      )}
      {hint && !error && (
        <p id={messageId} className="kivo-text-quiet">
          {hint}
        </p>
      )}
    </div>
  )
}

export interface LabelledProps {
  label: string
  action?: ReactNode
  hint?: ReactNode
  children?: ReactNode
}

/** A caption above controls that carry their own accessible names. */
export const Labelled = ({ label, action, hint, children }: LabelledProps) => (
  <div className="kivo-field">
    <div className="kivo-field__head">
      <span className="kivo-field__label">{label}</span>
      {action}
    </div>
    {children}
    {hint && <Hint>{hint}</Hint>}
  </div>
)

/** Spaces the fields and notes of a form or a dialog. */
export const Fields = ({ children }: { children: ReactNode }) => <div className="kivo-field-list">{children}</div>
export const FieldPair = ({ children }: { children: ReactNode }) => <div className="kivo-field-pair">{children}</div>
