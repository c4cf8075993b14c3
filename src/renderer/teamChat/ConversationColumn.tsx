import type { ReactNode } from 'react'

import './conversationColumn.css'
import { ActionButton } from '#ui/ActionButton.tsx'
import { focusComposer } from '#ui/chat/focusComposer.ts'
import { cx } from '#ui/cx.ts'

interface ConversationColumnProps {
  title: ReactNode
  /** The button beside the title. */
  action: ReactNode
  search?: ReactNode
  foot?: ReactNode
  /** The sections, which scroll. */
  children: ReactNode
}

/** Lists the conversations beside the one that is open. */
export const ConversationColumn = ({ title, action, search, foot, children }: ConversationColumnProps) => (
  <nav className="kivo-conversation-column" aria-label="Conversations">
    <div className="kivo-conversation-column__head">
      <h1>{title}</h1>
      {action}
    </div>
    {search && <div className="kivo-conversation-column__search">{search}</div>}
    <div className="kivo-conversation-column__rows">{children}</div>
    {foot && <p className="kivo-text-caption kivo-conversation-column__foot">{foot}</p>}
  </nav>
)

interface ConversationSectionProps {
  title: string
  action?: { label: string; icon: ReactNode; onClick: () => void } | undefined
  /** Stands in place of the rows. */
  note?: ReactNode
  children?: ReactNode
}

export const ConversationSection = ({ title, action, note, children }: ConversationSectionProps) => (
  <section className="kivo-conversation-column__section" aria-label={title}>
    <div className="kivo-conversation-column__section-head">
      <h2>{title}</h2>
      {action && (
        <ActionButton look="icon" aria-label={action.label} title={action.label} onClick={action.onClick}>
          {action.icon}
        </ActionButton>
      )}
    </div>
    {note && <p className="kivo-text-quiet kivo-conversation-column__note">{note}</p>}
    {children}
  </section>
)

interface ConversationItemProps {
  icon: ReactNode
  name: string
  /** What screen readers get in place of the name. Hide from them what follows it. */
  spoken?: string
  chosen: boolean
  unread?: boolean
  onFocus?: () => void
  /** Without it, the item only tells of someone. */
  onClick?: (() => void) | undefined
  /** At the end of the row. */
  children?: ReactNode
}

export function ConversationItem(props: ConversationItemProps) {
  const { icon, name, spoken, chosen, unread, onFocus, onClick, children } = props
  return (
    <button
      type="button"
      className={cx(
        'kivo-conversation-column__row',
        chosen && 'kivo-conversation-column__row--chosen',
        unread && 'kivo-conversation-column__row--unread',
      )}
      aria-current={chosen || undefined}
      disabled={!onClick}
      onFocus={onFocus}
      onClick={() => {
        onClick?.()
        // Opening a conversation leads to its field by itself.
        if (chosen) focusComposer()
      }}
    >
      {spoken && <span className="kivo-spoken">{spoken}</span>}
      <span className="kivo-conversation-column__icon" aria-hidden>
        {icon}
      </span>
      <span className="kivo-text-cut kivo-conversation-column__name" aria-hidden={spoken !== undefined}>
        {name}
      </span>
      {children}
    </button>
  )
}
