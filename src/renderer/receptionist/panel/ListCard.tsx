import './listCard.css'
import type { ReactNode } from 'react'

export interface ListCardProps {
  /** Shown while there are no items. */
  empty: string
  action?: { label: string; icon: ReactNode; onClick: () => void } | false | undefined
  children: readonly ReactNode[]
}

export const ListCard = ({ empty, action, children }: ListCardProps) => (
  <div className="kivo-list-card">
    {children.length > 0 ? <ul className="kivo-list-card__items">{children}</ul> : <p>{empty}</p>}
    {action && (
      <button type="button" className="kivo-btn-tinted" onClick={action.onClick}>
        {action.icon}
        {action.label}
      </button>
    )}
  </div>
)

export interface ListItemProps {
  mark?: ReactNode
  title: string
  menu?: ReactNode
  children?: ReactNode
}

export const ListItem = ({ mark, title, menu, children }: ListItemProps) => (
  <li className="kivo-list-card__item">
    {mark}
    <div className="kivo-list-card__words">
      <p className="kivo-list-card__title">{title}</p>
      {children}
    </div>
    {menu}
  </li>
)
