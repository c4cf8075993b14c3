/*
 * Draws the builder's navigation, one button for each entry of `RAIL`. It keeps no state: a press
 * reports the key through `onRail`, and the current place comes back as `rail`.
 */
import { AlertCircleIcon, ListBulletIcon, PaletteIcon, SendIcon, SettingsIcon, ShareIcon } from '#ui/icons/icons.ts'

import { RAIL, type RailKey } from './rail.ts'

/**
 * A key in `RAIL` needs an icon here, or `Icon` is undefined and React throws while rendering.
 */
const RAIL_ICON = {
  questions: ListBulletIcon,
  design: PaletteIcon,
  after: SendIcon,
  errors: AlertCircleIcon,
  share: ShareIcon,
  settings: SettingsIcon,
}

interface BuilderRailProps {
  rail: RailKey
  onRail: (rail: RailKey) => void
  /** How many keep the form from being published. */
  problems: number
}

export function BuilderRail({ rail, onRail, problems }: BuilderRailProps) {
  return (
    <nav className="kivo-builder__rail" aria-label="Form builder">
      {RAIL.map(({ key, label }) => {
        const Icon = RAIL_ICON[key]
        // With 2 problems the errors button is named "Errors, 2 to fix". With none, the badge is
        // gone and the visible label names the button.
        const count = key === 'errors' ? problems : 0
        return (
          <button
            key={key}
            type="button"
            className="kivo-text-caption kivo-builder__rail-item"
            aria-current={key === rail}
            aria-label={count > 0 ? `${label}, ${count} to fix` : undefined}
            onClick={() => onRail(key)}
          >
            <Icon size={18} />
            {label}
            {count > 0 && (
              <span className="kivo-builder__rail-count" aria-hidden>
                {count}
              </span>
            )}
          </button>
        )
      })}
    </nav>
  )
}
