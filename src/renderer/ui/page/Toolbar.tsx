/*
 * Shows a title with an optional subtitle and actions after it. The title is an h1, so a second
 * toolbar on the same page would add a second top heading.
 */
import './toolbar.css'
import type { ReactNode } from 'react'

import { cx } from '#ui/cx.ts'

export interface ToolbarProps {
  title: ReactNode
  subtitle?: ReactNode
  actions?: ReactNode
  compact?: boolean
}

export function Toolbar({ title, subtitle, actions, compact = false }: ToolbarProps) {
  return (
    <div className={cx('kivo-toolbar', compact && 'kivo-toolbar--compact')}>
      <div className="kivo-toolbar__text">
        <h1 className="kivo-toolbar__title">{title}</h1>
        {subtitle && <p className="kivo-text-quiet kivo-toolbar__subtitle">{subtitle}</p>}
      </div>
      {actions && <div className="kivo-toolbar__actions">{actions}</div>}
    </div>
  )
}
