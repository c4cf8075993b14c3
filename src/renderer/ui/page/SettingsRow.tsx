/*
 * Draws one line of settings, with the words and value in a main part and the control after it.
 * With onClick the main part acts as a button for mouse and keyboard, and a chevron appears. The
 * control is a sibling of that button, so using it doesn't trigger onClick.
 */
import './settingsRow.css'
import type { ReactNode } from 'react'

import { cx } from '#ui/cx.ts'
import { ChevronRightIcon } from '#ui/icons/icons.ts'
import { onActivateKey } from '#ui/onActivateKey.ts'

export interface SettingsRowProps {
  icon?: ReactNode
  label: ReactNode
  description?: ReactNode
  value?: ReactNode
  control?: ReactNode
  onClick?: (() => void) | undefined
}

export function SettingsRow({ icon, label, description, value, control, onClick }: SettingsRowProps) {
  // Stays undefined without onClick, and spreading undefined adds nothing, so a plain row isn't
  // offered as a button.
  const press = onClick && { role: 'button', tabIndex: 0, onClick: () => onClick() }
  return (
    <div className={cx('kivo-settings-row', onClick && 'kivo-settings-row--interactive')}>
      <div className="kivo-settings-row__main" {...press} onKeyDown={onActivateKey(onClick)}>
        {icon && (
          <span className="kivo-settings-row__icon" aria-hidden>
            {icon}
          </span>
        )}
        <div className="kivo-settings-row__text">
          <div className="kivo-settings-row__label">{label}</div>
          {description && <div className="kivo-text-quiet kivo-settings-row__desc">{description}</div>}
        </div>
        {value && <div className="kivo-settings-row__value">{value}</div>}
      </div>
      {control && <div className="kivo-settings-row__control">{control}</div>}
      {onClick && <ChevronRightIcon size={16} className="kivo-settings-row__chevron" />}
    </div>
  )
}
