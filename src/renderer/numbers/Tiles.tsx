/*
 * Shows a few options as tiles that act as one radio group. Native radio inputs carry the choice,
 * so arrow keys and focus work as the browser has them, while the parent holds the value and gets
 * each pick through `onChange`.
 */
import './tiles.css'
import { useId, type ReactNode } from 'react'

import type { KivoIcon } from '#ui/icons/icons.ts'

export interface Tile<Value extends string> {
  /**
   * Also serves as the React key, so it must be unique among the tiles.
   */
  value: Value
  label: string
  description: string
  icon?: KivoIcon
  /** Beside the tile's own control, such as a play button. */
  extra?: ReactNode
}

interface TilesProps<Value extends string> {
  'aria-label': string
  tiles: readonly Tile<Value>[]
  /**
   * Null leaves every tile unchosen.
   */
  value: Value | null
  onChange: (value: Value) => void
  columns?: 1 | 2 | 3
}

/** One choice among a few, each with a line that explains it. */
export function Tiles<Value extends string>({ tiles, value, onChange, columns = 2, ...rest }: TilesProps<Value>) {
  // Browsers group radios by name; a generated one keeps two sets of tiles on a page from
  // unchecking each other.
  const name = useId()
  return (
    <div className="kivo-tiles" data-columns={columns} role="radiogroup" aria-label={rest['aria-label']}>
      {tiles.map(({ value: choice, label, description, icon: Icon, extra }) => (
        <div key={choice} className="kivo-tiles__tile" data-chosen={choice === value}>
          <label className="kivo-tiles__label">
            <input
              type="radio"
              className="kivo-tiles__input"
              name={name}
              checked={choice === value}
              onChange={() => onChange(choice)}
              onKeyDown={(event) => {
                if (event.key !== 'Enter') return
                // Else Enter would save the dialog.
                event.preventDefault()
                // Enter picks the focused tile, which a radio input doesn't do by itself.
                onChange(choice)
              }}
            />
            {Icon && <Icon size={18} />}
            <span>
              <strong>{label}</strong>
              <span className="kivo-text-quiet">{description}</span>
            </span>
          </label>
          {extra}
        </div>
      ))}
    </div>
  )
}
