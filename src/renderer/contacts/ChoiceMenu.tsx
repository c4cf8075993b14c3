/*
 * Turns a list of choices into a dropdown behind a button, with the current value marked as
 * selected. The caller owns the value: a pick only reports it through onChoose, and the mark moves
 * when a new value comes in.
 */
import './choiceMenu.css'
import { Dropdown } from 'antd'
import { useRef, type ReactNode } from 'react'

import { consume } from '#ui/consume.ts'
import { ChevronDownIcon } from '#ui/icons/icons.ts'

export interface ChoiceMenuProps<Value> {
  /** The button's accessible name. */
  label: string
  value: Value
  choices: readonly { value: Value; label: ReactNode }[]
  onChoose: (value: Value) => void
  /**
   * Keeps clicks from opening the menu, while the button can still hold the focus.
   */
  busy?: boolean
  children: ReactNode
}

/** A quiet button that shows the current choice and opens the others. */
export function ChoiceMenu<Value extends string>(props: ChoiceMenuProps<Value>) {
  const { label, value, choices, onChoose, busy = false, children } = props
  const button = useRef<HTMLButtonElement>(null)
  const items = choices.map((choice) => ({
    key: choice.value,
    label: choice.label,
    onClick() {
      // The menu is destroyed when it closes, and the focus inside it would be lost. This comes
      // before onChoose, which may still move the focus elsewhere.
      button.current?.focus()
      onChoose(choice.value)
    },
  }))
  return (
    <Dropdown
      trigger={busy ? [] : ['click']}
      autoFocus
      destroyOnHidden
      menu={{ items, selectable: true, selectedKeys: [value], onClick: ({ domEvent }) => consume(domEvent) }}
    >
      {/* Not `disabled`, which would drop the focus. */}
      <button
        ref={button}
        type="button"
        className="kivo-choice-menu"
        aria-label={label}
        aria-haspopup="menu"
        aria-disabled={busy}
      >
        {children}
        <ChevronDownIcon size={14} />
      </button>
    </Dropdown>
  )
}
