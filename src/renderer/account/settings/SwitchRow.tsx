import { Switch } from 'antd'
import type { ReactNode } from 'react'

import { SettingsRow } from '#ui/page/SettingsRow.tsx'

export interface SwitchRowProps {
  label: string
  description?: ReactNode
  /** The switch's accessible name, where the label alone doesn't say what it switches. */
  name?: string
  checked: boolean
  disabled?: boolean
  onChange: (checked: boolean) => unknown
}

export const SwitchRow = ({
  label,
  description,
  name = label,
  checked,
  disabled = false,
  onChange,
}: SwitchRowProps) => (
  <SettingsRow
    label={label}
    description={description}
    control={<Switch aria-label={name} checked={checked} disabled={disabled} onChange={(on) => void onChange(on)} />}
  />
)
