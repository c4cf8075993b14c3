import './chips.css'
import type { ReactNode } from 'react'

import { XIcon } from './icons/icons.ts'

/** A list of short values. What adds one stands in an `li` of its own at the end. */
export const Chips = ({ label, children }: { label?: string; children: ReactNode }) => (
  <ul className="kivo-chips" aria-label={label}>
    {children}
  </ul>
)

export interface ChipProps {
  value: string
  /** Names the button that removes it; defaults to "Remove" and the value. */
  removeLabel?: string
  /** Without it, the value stays. */
  onRemove?: (() => void) | false | undefined
  busy?: boolean
  title?: string | undefined
}

export const Chip = ({ value, removeLabel = `Remove ${value}`, onRemove, busy, title }: ChipProps) => (
  <li className="kivo-chips__chip" title={title}>
    {value}
    {onRemove && (
      <button type="button" className="kivo-chips__remove" aria-label={removeLabel} aria-busy={busy} onClick={onRemove}>
        <XIcon size={12} />
      </button>
    )}
  </li>
)
