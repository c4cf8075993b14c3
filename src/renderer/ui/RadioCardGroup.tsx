/*
 * Draws a choice of one among several cards, each a label around a native radio input. The group
 * holds no state: a change of an input calls `onChange` with that option's value, and the parent
 * must pass it back as `value` for the card to look selected. The arrow keys need no code here,
 * because the browser handles them for inputs that share a name.
 */
import './radiocards.css'
import './radiocard.css'
import { Fragment, useId, type ReactNode } from 'react'

import { cx } from './cx.ts'

export interface RadioCardOption<T extends string> {
  /**
   * Also the React key, so it must be unique within the group.
   */
  value: T
  label: ReactNode
  disabled?: boolean
  description?: ReactNode
  meta?: ReactNode
  /** Controls that belong to this option, shown under it. */
  details?: ReactNode
}

export interface RadioCardGroupProps<T extends string> {
  options: readonly RadioCardOption<T>[]
  /**
   * Null, or a value that no option has, leaves all cards unselected.
   */
  value: T | null
  onChange: (value: T) => void
  footer?: ReactNode
  /** Each description stands beside its label, for a long group. */
  compact?: boolean
  'aria-label': string
}

export function RadioCardGroup<T extends string>({
  options,
  value,
  onChange,
  footer,
  compact = false,
  'aria-label': label,
}: RadioCardGroupProps<T>) {
  // The browser treats radio inputs of one name as one group, so a fixed name would tie two groups
  // on the same page together.
  const name = useId()
  return (
    <div className="kivo-radiocards" role="radiogroup" aria-label={label}>
      {options.map((option) => (
        <Fragment key={option.value}>
          <label
            className={cx(
              'kivo-radiocard',
              compact && 'kivo-radiocard--compact',
              option.value === value && 'kivo-radiocard--selected',
              option.disabled && 'kivo-radiocard--disabled',
            )}
          >
            <input
              type="radio"
              className="kivo-radiocard__input"
              name={name}
              value={option.value}
              checked={option.value === value}
              disabled={option.disabled}
              onChange={() => onChange(option.value)}
            />
            <span className="kivo-radiocard__circle" />
            <span className="kivo-radiocard__text">
              <span className="kivo-radiocard__label">{option.label}</span>
              {option.description && <span className="kivo-text-quiet kivo-radiocard__desc">{option.description}</span>}
            </span>
            {option.meta && <span className="kivo-radiocard__meta">{option.meta}</span>}
          </label>
          {option.details && <div className="kivo-radiocards__details">{option.details}</div>}
        </Fragment>
      ))}
      {footer && <div className="kivo-radiocards__footer">{footer}</div>}
    </div>
  )
}
