import './errorLine.css'
import type { ReactNode } from 'react'

export interface ErrorLineProps {
  id?: string
  children?: ReactNode
}

/** Says beside a control what went wrong, and screen readers read it out. Draws nothing without a message. */
export const ErrorLine = ({ id, children }: ErrorLineProps) =>
  children ? (
    <p id={id} className="kivo-error-line" role="alert">
      {children}
    </p>
  ) : null
