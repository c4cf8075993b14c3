import { Select, type SelectProps } from 'antd'

import { US_STATES } from '#shared/values/usStates.ts'

interface State {
  value: string
  label: string
}

const OPTIONS: State[] = Object.entries(US_STATES).map(([value, name]) => ({ value, label: `${value} · ${name}` }))

/** Typing "OR" and Enter must choose Oregon, although California comes first among the names that contain it. */
const codeFirst = (one: State, other: State, { searchValue }: { searchValue: string }) =>
  Number(other.value === searchValue.toUpperCase()) - Number(one.value === searchValue.toUpperCase())

export interface StateSelectProps extends Omit<SelectProps<string, State>, 'value' | 'onChange' | 'options'> {
  /** A state's postal code, or the empty string. */
  value: string
  onChange: (code: string) => void
}

export const StateSelect = ({ value, onChange, ...rest }: StateSelectProps) => (
  <Select<string, State>
    showSearch={{ optionFilterProp: 'label', filterSort: codeFirst }}
    popupMatchSelectWidth={220}
    {...rest}
    options={OPTIONS}
    value={value || null}
    onChange={(code) => onChange(code)}
  />
)
