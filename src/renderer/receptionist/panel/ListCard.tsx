/*
 * Shows the items or, when there are none, the empty text, with an optional button below.
 */
import type { ReactNode } from 'react'

import './listCard.css'
import { ItemList } from '#renderer/receptionist/ItemList.tsx'
import { ActionButton } from '#ui/ActionButton.tsx'

export interface ListCardProps {
  /** Shown while there are no items. */
  empty: string
  /**
   * False lets a caller pass a condition such as admin && { … } directly.
   */
  action?: { label: string; icon: ReactNode; onClick: () => void } | false | undefined
  /**
   * An array is required because its length decides between list and empty text.
   */
  children: readonly ReactNode[]
}

export const ListCard = ({ empty, action, children }: ListCardProps) => (
  <div className="kivo-text-quiet kivo-list-card">
    {children.length > 0 ? <ItemList>{children}</ItemList> : <p>{empty}</p>}
    {action && (
      <ActionButton onClick={action.onClick}>
        {action.icon}
        {action.label}
      </ActionButton>
    )}
  </div>
)
