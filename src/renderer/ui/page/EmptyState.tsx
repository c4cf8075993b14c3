/*
 * Renders an icon and a title, with optional text and action, as a status region. The icon is
 * hidden from screen readers, so the title has to carry the meaning.
 */
import './empty.css'
import type { ReactNode } from 'react'

export interface EmptyStateProps {
  /** Drawn at 22 px. */
  icon: ReactNode
  title: ReactNode
  text?: ReactNode
  action?: ReactNode
}

export function EmptyState({ icon, title, text, action }: EmptyStateProps) {
  return (
    <div className="kivo-empty" role="status">
      <span className="kivo-empty__icon" aria-hidden>
        {icon}
      </span>
      <p className="kivo-empty__title">{title}</p>
      {text && <p className="kivo-text-quiet kivo-empty__text">{text}</p>}
      {action && <div className="kivo-empty__action">{action}</div>}
    </div>
  )
}
