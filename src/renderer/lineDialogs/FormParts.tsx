// The small pieces that the line dialogs and sheets are laid out with.
import './lineForm.css'
import { Switch } from 'antd'
import type { ReactNode } from 'react'

import { Hint } from '#ui/Hint.tsx'

interface Content {
  children?: ReactNode
}

export const Row = ({ children }: Content) => <div className="kivo-line-form__row">{children}</div>

/** A title and a note on the left, a control on the right. */
export const ControlRow = ({ title, note, children }: Content & { title: ReactNode; note?: ReactNode }) => (
  <div className="kivo-line-form__control">
    <div className="kivo-line-form__words">
      <strong>{title}</strong>
      {note && <Hint>{note}</Hint>}
    </div>
    {children}
  </div>
)

export const Box = ({ on = false, children }: Content & { on?: boolean }) => (
  <div className="kivo-line-form__box" data-on={on}>
    {children}
  </div>
)

export interface SwitchProps {
  title: string
  note: string
  checked: boolean
  disabled?: boolean
  onChange: (checked: boolean) => void
}

/** The switch that a whole dialog depends on. */
export const MasterSwitch = ({ title, note, checked, disabled = false, onChange }: SwitchProps) => (
  <div className="kivo-line-form__master" data-on={checked}>
    <ControlRow title={title} note={note}>
      <Switch aria-label={title} checked={checked} disabled={disabled} onChange={(on) => onChange(on)} />
    </ControlRow>
  </div>
)
