/*
 * Wraps antd's switch so that it is locked, with a loader beside it, while `loading` is set.
 */
import './busySwitch.css'
import { Switch, type SwitchProps } from 'antd'
import type { ComponentRef, Ref } from 'react'

import { KivoLoader } from './loaders/KivoLoader.tsx'

/**
 * `loading` is taken out of antd's props because it is handled here and never passed on to the
 * switch.
 */
export interface BusySwitchProps extends Omit<SwitchProps, 'loading' | 'ref'> {
  loading?: boolean
  busyLabel?: string
  ref?: Ref<ComponentRef<typeof Switch>>
}

/** A switch that shows it is saving. */
export function BusySwitch({ loading = false, disabled = false, busyLabel = 'Saving', ...rest }: BusySwitchProps) {
  return (
    <span className="kivo-busy-switch" aria-busy={loading}>
      {loading && <KivoLoader size={16} label={busyLabel} />}
      <Switch {...rest} disabled={loading || disabled} />
    </span>
  )
}
