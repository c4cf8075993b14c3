import './listCard.css'
import type { ReactNode } from 'react'

import { ItemList } from '#renderer/receptionist/ItemList.tsx'

export interface ListCardProps {
  /** Shown while there are no items. */
  empty: string
  action?: { label: string; icon: ReactNode; onClick: () => void } | false | undefined
  children: readonly ReactNode[]
}

export const ListCard = ({ empty, action, children }: ListCardProps) => (
  <div className="kivo-list-card">
    {children.length > 0 ? <ItemList>{children}</ItemList> : <p>{empty}</p>}
    {action && (
      <button type="button" className="kivo-btn-tinted" onClick={action.onClick}>
        {action.icon}
        {action.label}
      </button>
    )}
  </div>
)
