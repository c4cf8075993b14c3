import './field.css'
import { useId, type ReactNode } from 'react'

export interface FieldControl {
  id: string
  status: 'error' | ''
  'aria-invalid': boolean
  'aria-required': boolean
  'aria-describedby': string | undefined
}

export interface FieldProps {
  label: string
  required?: boolean
  error?: string | false
  /** Spread the argument on the control, which ties it to the label and the error. */
  children: (control: FieldControl) => ReactNode
}

export function Field({ label, required = false, error, children }: FieldProps) {
  const id = useId()
  const errorId = error ? `${id}-error` : undefined
  return (
    <div className="kivo-field">
      <label className="kivo-field__label" htmlFor={id} data-required={required || undefined}>
        {label}
      </label>
      {children({
        id,
        status: error ? 'error' : '',
        'aria-invalid': !!error,
        'aria-required': required,
        'aria-describedby': errorId,
      })}
      {error && (
        <p id={errorId} className="kivo-field__error">
          {error}
        </p>
      )}
    </div>
  )
}

export const Fields = ({ children }: { children: ReactNode }) => <div className="kivo-field-list">{children}</div>
export const FieldPair = ({ children }: { children: ReactNode }) => <div className="kivo-field-pair">{children}</div>
