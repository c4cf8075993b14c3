import { Dropdown } from 'antd'
import { useEffect, useRef, useState, type MouseEvent, type ReactNode, type Ref } from 'react'

import { ActionButton } from './ActionButton.tsx'
import { consume } from './consume.ts'
import { CheckIcon, MoreHorizontalIcon } from './icons/icons.ts'
import { useCovered } from './theme/covered.ts'

export interface RowMenuItem {
  label: string
  onSelect: () => unknown
  icon?: ReactNode
  danger?: boolean
  disabled?: boolean
  /** Turns something on or off, and shows a tick while it is on. */
  checked?: boolean
}

/** The title of the items that follow it. */
export interface RowMenuHeading {
  heading: string
}

export interface RowMenuProps {
  /** Names the button for screen readers: "More actions for Maria Lopez". */
  label: string
  /** False and null are skipped, so that an item can be conditional. */
  items: readonly (RowMenuItem | RowMenuHeading | 'divider' | false | null | undefined)[]
  disabled?: boolean
  /** "link" shows the label itself in place of the dots. */
  look?: 'dots' | 'link'
  /** Before the label of the "link" look. */
  icon?: ReactNode
}

/**
 * The "…" button of a row or a header, with its menu. The framework's menu costs more to draw than most rows, so it is
 * there only from the first click on.
 */
export function RowMenu(props: RowMenuProps) {
  const [used, setUsed] = useState(false)
  if (used) return <OpenedMenu {...props} />
  return <MenuButton {...props} onClick={() => setUsed(true)} />
}

interface MenuButtonProps extends Pick<RowMenuProps, 'label' | 'look' | 'icon' | 'disabled'> {
  open?: boolean
  onClick?: (event: MouseEvent<HTMLButtonElement>) => void
  ref?: Ref<HTMLButtonElement>
}

/** The framework adds its own handlers to the button of an open menu. */
function MenuButton({ label, look = 'dots', icon, disabled, open = false, onClick, ref, ...rest }: MenuButtonProps) {
  return (
    <ActionButton
      {...rest}
      ref={ref}
      look={look === 'link' ? 'quiet' : 'icon'}
      disabled={disabled}
      aria-label={label}
      aria-haspopup="menu"
      aria-expanded={open}
      onClick={(event) => {
        event.stopPropagation()
        onClick?.(event)
      }}
    >
      {look === 'link' ? (
        <>
          {icon}
          {label}
        </>
      ) : (
        <MoreHorizontalIcon size={18} />
      )}
    </ActionButton>
  )
}

function OpenedMenu({ items, disabled = false, ...look }: RowMenuProps) {
  const [open, setOpen] = useState(true)
  const button = useRef<HTMLButtonElement>(null)
  if (useCovered() && open) setOpen(false)
  // It stands in for the button that was pressed.
  useEffect(() => button.current?.focus({ preventScroll: true }), [])

  const entries = items
    .filter((item) => !!item)
    .map((item, key) => {
      if (item === 'divider') return { key, type: 'divider' as const }
      if ('heading' in item) return { key, type: 'group' as const, label: item.heading }
      const { onSelect, checked, ...entry } = item
      const check = checked !== undefined && {
        role: 'menuitemcheckbox',
        'aria-checked': checked,
        extra: checked && <CheckIcon size={16} />,
      }
      function onClick() {
        // A dialog that the item opens then returns the focus to the button, not to the closed menu.
        button.current?.focus()
        onSelect()
      }
      return { key, ...entry, ...check, onClick }
    })

  return (
    <Dropdown
      open={open}
      onOpenChange={setOpen}
      trigger={['click']}
      placement="bottomRight"
      autoFocus
      destroyOnHidden
      disabled={disabled}
      menu={{ items: entries, onClick: ({ domEvent }) => consume(domEvent) }}
    >
      <MenuButton {...look} ref={button} open={open} disabled={disabled} />
    </Dropdown>
  )
}
