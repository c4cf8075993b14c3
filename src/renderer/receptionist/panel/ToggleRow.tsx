/*
 * Draws one setting as words beside a controlled switch, which moves only when the caller passes a
 * new checked.
 */
import './toggleRow.css'
import { Switch } from 'antd'
import type { ReactNode } from 'react'

export interface ToggleRowProps {
  icon?: ReactNode
  /**
   * Plain text, because it also names the switch for screen readers.
   */
  title: string
  sub: ReactNode
  /** Under the sub line. */
  links?: ReactNode
  checked: boolean
  disabled: boolean
  /**
   * Gets the new state alone; the click event that antd passes along is dropped.
   */
  onChange: (on: boolean) => void
}

export const ToggleRow = ({ icon, title, sub, links, checked, disabled, onChange }: ToggleRowProps) => (
  <div className="kivo-toggle-row">
    {icon}
    <div className="kivo-text-quiet kivo-toggle-row__words">
      <p className="kivo-toggle-row__title">{title}</p>
      <p>{sub}</p>
      {links}
    </div>
    <Switch aria-label={title} checked={checked} disabled={disabled} onChange={(on) => onChange(on)} />
  </div>
)
