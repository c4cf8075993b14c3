/*
 * A button that opens a menu of question types, grouped as in the palette, and reports the picked
 * item through onPick. The menu's open state is kept here so that it can also be closed from
 * outside.
 */
import { Dropdown } from 'antd'
import { useState } from 'react'

import { ActionButton } from '#ui/ActionButton.tsx'
import { PlusIcon } from '#ui/icons/icons.ts'
import { useCovered } from '#ui/theme/covered.ts'

import { PALETTE, PALETTE_ICONS, type PaletteItem } from './palette/palette.ts'

interface AddMenuProps {
  label: string
  onPick: (item: PaletteItem) => void
}

/** A button whose menu offers the whole palette. */
export function AddMenu({ label, onPick }: AddMenuProps) {
  const [open, setOpen] = useState(false)
  // Closes the menu once something covers it. Setting state during render is allowed here because
  // the test for open stops it from repeating. useCovered comes first so that the hook runs on
  // each render.
  if (useCovered() && open) setOpen(false)

  // The group title serves as its key, so titles in the palette must be unique.
  const items = PALETTE.map(({ title, items: group }) => ({
    key: title,
    type: 'group' as const,
    label: title,
    children: group.map((item) => {
      const Icon = PALETTE_ICONS[item.icon]
      return { key: item.key, label: item.label, icon: <Icon size={15} />, onClick: () => onPick(item) }
    }),
  }))
  return (
    <Dropdown
      open={open}
      onOpenChange={setOpen}
      trigger={['click']}
      autoFocus
      destroyOnHidden
      menu={{
        items,
        style: { maxHeight: 360, overflowY: 'auto' },
        onClick({ domEvent }) {
          // React passes the menu's events on to the block around the button, and Enter would press the button again.
          domEvent.stopPropagation()
          domEvent.preventDefault()
        },
      }}
    >
      <ActionButton look="quiet" aria-haspopup="menu" aria-expanded={open} onClick={(event) => event.stopPropagation()}>
        <PlusIcon size={15} />
        {label}
      </ActionButton>
    </Dropdown>
  )
}
