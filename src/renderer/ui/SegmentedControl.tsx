/*
 * Draws a row of buttons that acts as a radio group, with the chosen value held by the parent. A
 * single button is in the Tab order; from there the keys go through `move`, which chooses an
 * option and focuses its button in one step. `buttons` keeps the elements by index for that.
 */
import './segmented.css'
import { useRef, type KeyboardEvent, type ReactNode } from 'react'

import { arrowIndex } from './arrowIndex.ts'
import { cx } from './cx.ts'

export interface SegmentedOption<T extends string> {
  value: T
  label: ReactNode
  disabled?: boolean
}

export interface SegmentedControlProps<T extends string> {
  options: readonly SegmentedOption<T>[]
  value: T
  onChange: (value: T) => void
  /** Takes the full width, shared equally. */
  block?: boolean
  'aria-label': string
}

export function SegmentedControl<T extends string>({
  options,
  value,
  onChange,
  block = false,
  'aria-label': label,
}: SegmentedControlProps<T>) {
  const buttons = useRef<(HTMLButtonElement | null)[]>([])
  // -1 when no option has the value; then no button is checked.
  const chosen = options.findIndex((option) => option.value === value)
  // Where the chosen one can't take the focus, the first that can is the way in.
  const tabStop = chosen >= 0 && !options[chosen]?.disabled ? chosen : options.findIndex((option) => !option.disabled)

  function move(event: KeyboardEvent, from: number) {
    let target = arrowIndex(event, from, options.length)
    // Steps over disabled options in the direction of the key: with the second of three disabled,
    // ArrowRight from 0 gives 1, then 2. The count of tries ends the loop where every step lands
    // on a disabled option.
    for (let tries = 0; target !== null && options[target]?.disabled && tries < options.length; tries++)
      target = arrowIndex(event, target, options.length)
    const option = target === null ? undefined : options[target]
    // For a key that doesn't move, or with nothing enabled to land on, neither the value nor the
    // focus changes.
    if (!option || option.disabled || target === null) return
    onChange(option.value)
    buttons.current[target]?.focus()
  }

  return (
    <div className={cx('kivo-segmented', block && 'kivo-segmented--block')} role="radiogroup" aria-label={label}>
      {options.map((option, index) => (
        <button
          key={option.value}
          ref={(button) => {
            buttons.current[index] = button
          }}
          type="button"
          role="radio"
          aria-checked={index === chosen}
          tabIndex={index === tabStop ? 0 : -1}
          disabled={option.disabled}
          className={cx('kivo-segmented__item', index === chosen && 'kivo-segmented__item--selected')}
          onClick={() => onChange(option.value)}
          onKeyDown={(event) => move(event, index)}
        >
          {option.label}
        </button>
      ))}
    </div>
  )
}
