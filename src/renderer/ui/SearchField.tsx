import { Input, type InputProps } from 'antd'

import { SearchIcon } from './icons/icons.ts'

export interface SearchFieldProps extends Pick<
  InputProps,
  'autoFocus' | 'className' | 'maxLength' | 'onKeyDown' | 'onPressEnter' | 'variant'
> {
  /** Names the field for screen readers. */
  label: string
  /** Shown while the field is empty. Defaults to the label. */
  placeholder?: string
  value: string
  onChange: (value: string) => void
}

/** Filters what stands below it. */
export const SearchField = ({ label, placeholder = label, onChange, ...input }: SearchFieldProps) => (
  <Input
    {...input}
    type="search"
    aria-label={label}
    placeholder={placeholder}
    prefix={<SearchIcon size={16} />}
    allowClear
    onChange={({ target }) => onChange(target.value)}
  />
)
