import './taskRow.css'
import type { ComponentType, ReactNode } from 'react'

import { ErrorLine } from '#ui/ErrorLine.tsx'

interface TaskRowProps {
  icon: ComponentType<{ size?: number }>
  tone?: 'urgent' | 'done' | undefined
  /** Takes one line, so that the day below stays in view. */
  compact?: boolean
  title: string
  detail: string
  error?: string | null
  /** Buttons or a status, at the row's end. */
  actions?: ReactNode
  children?: ReactNode
}

/** A row of the to-dos or of the first-run list. */
export const TaskRow = ({ icon: Icon, tone, compact, title, detail, error, actions, children }: TaskRowProps) => (
  <li className="kivo-task-row" data-compact={compact || undefined}>
    <span className="kivo-task-row__icon" data-tone={tone} aria-hidden>
      <Icon size={16} />
    </span>
    <div className="kivo-task-row__text">
      <p className="kivo-text-strong">{title}</p>
      {detail && <p className="kivo-text-quiet">{detail}</p>}
      {children}
      <ErrorLine>{error}</ErrorLine>
    </div>
    <div className="kivo-task-row__actions">{actions}</div>
  </li>
)

export const TaskStatus = ({ children }: { children: string }) => (
  <span className="kivo-text-quiet" role="status">
    {children}
  </span>
)
