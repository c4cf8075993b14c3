/*
 * Draws the button for a new text, which either acts at once or opens a menu. Without onGroup
 * there is only one thing to start, so a click calls onNew directly; with it, the menu offers one
 * person or a group.
 */
import { Dropdown } from 'antd'
import { memo, useState } from 'react'

import { ActionButton } from '#ui/ActionButton.tsx'
import { consume } from '#ui/consume.ts'
import { ComposeIcon, MessageGroupIcon, MessageIcon } from '#ui/icons/icons.ts'

export interface NewTextButtonProps {
  onNew: () => void
  /** With it, the button opens a menu. */
  onGroup: (() => void) | undefined
}

const choice = (title: string, hint: string) => (
  <span className="kivo-messages-list__choice">
    {title} <small>{hint}</small>
  </span>
)

export const NewTextButton = memo(function NewTextButton({ onNew, onGroup }: NewTextButtonProps) {
  const [open, setOpen] = useState(false)
  // Undefined without onGroup, and everything below takes that as having no menu, including the
  // aria attributes.
  const items = onGroup && [
    {
      key: 'one',
      icon: <MessageIcon size={18} />,
      label: choice('To one person', 'Start or continue a conversation'),
      onClick: onNew,
    },
    {
      key: 'group',
      icon: <MessageGroupIcon size={18} />,
      label: choice('To a group', 'Everyone gets their own text'),
      onClick: onGroup,
    },
  ]
  // Requiring items as well closes an open menu if onGroup goes away. Without items the request to
  // open becomes onNew, and the open state stays false.
  return (
    <Dropdown
      open={open && !!items}
      onOpenChange={(next) => (items ? setOpen(next) : onNew())}
      trigger={['click']}
      placement="bottomRight"
      autoFocus
      destroyOnHidden
      menu={{ items: items ?? [], onClick: ({ domEvent }) => consume(domEvent) }}
    >
      <ActionButton
        look="square"
        aria-label="New text"
        title="New text"
        {...(items && { 'aria-haspopup': 'menu', 'aria-expanded': open })}
      >
        <ComposeIcon size={18} />
      </ActionButton>
    </Dropdown>
  )
})
