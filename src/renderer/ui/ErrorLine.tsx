import './errorLine.css'
import type { ReactNode, Ref } from 'react'

export interface ErrorLineProps {
  id?: string
  ref?: Ref<HTMLParagraphElement>
  children?: ReactNode
}

/** Says beside a control what went wrong, and screen readers read it out. Draws nothing without a message. */
export const ErrorLine = ({ children, ...paragraph }: ErrorLineProps) =>
  children ? (
    <p {...paragraph} className="kivo-error-line" role="alert">
      {children}
    </p>
  ) : null
