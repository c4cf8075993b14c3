import './hint.css'
import type { ReactNode } from 'react'

export interface HintProps {
  id?: string
  icon?: ReactNode
  children?: ReactNode
}

/** A quiet note that belongs to a control or a card. */
export const Hint = ({ id, icon, children }: HintProps) => (
  <p id={id} className="kivo-text-quiet kivo-hint">
    {icon}
    <span>{children}</span>
  </p>
)
