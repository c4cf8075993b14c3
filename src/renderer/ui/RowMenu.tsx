import { Dropdown } from 'antd'
import { useRef, useState, type ReactNode, type SyntheticEvent } from 'react'

import { cx } from './cx.ts'
import { MoreHorizontalIcon } from './icons/icons.ts'
import { useCovered } from './theme/covered.ts'

export interface RowMenuItem {
  label: string
  onSelect: () => unknown
  icon?: ReactNode
  danger?: boolean
  disabled?: boolean
}

export interface RowMenuProps {
  /** Names the button for screen readers: "More actions for Maria Lopez". */
  label: string
  /** False and null are skipped, so that an item can be conditional. */
  items: readonly (RowMenuItem | 'divider' | false | null | undefined)[]
  disabled?: boolean
  /** "link" shows the label itself in place of the dots. */
  look?: 'dots' | 'link'
  /** Before the label of the "link" look. */
  icon?: ReactNode
}

function consume(event: SyntheticEvent) {
  // React passes the menu's events on to the row, which may be a button itself.
  event.stopPropagation()
  // The Enter that chose an item would also press the button, which has the focus by now.
  event.preventDefault()
}

/** The "…" button of a row or a header, with its menu. */
export function RowMenu({ label, items, disabled = false, look: trigger = 'dots', icon }: RowMenuProps) {
  const [open, setOpen] = useState(false)
  const button = useRef<HTMLButtonElement>(null)
  if (useCovered() && open) setOpen(false)

  const entries = items
    .filter((item) => !!item)
    .map((item, key) => {
      if (item === 'divider') return { key, type: 'divider' as const }
      const { onSelect, ...look } = item
      function onClick() {
        // A dialog that the item opens then returns the focus to the button, not to the closed menu.
        button.current?.focus()
        onSelect()
      }
      return { key, ...look, onClick }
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
      <button
        ref={button}
        type="button"
        className={trigger === 'link' ? cx('kivo-link', !!icon && 'kivo-link--with-icon') : 'kivo-btn-icon'}
        aria-label={label}
        aria-haspopup="menu"
        aria-expanded={open}
        onClick={(event) => event.stopPropagation()}
      >
        {trigger === 'link' ? (
          <>
            {icon}
            {label}
          </>
        ) : (
          <MoreHorizontalIcon size={18} />
        )}
      </button>
    </Dropdown>
  )
}
