import type { FocusEvent, SyntheticEvent } from 'react'

import { cx } from '#ui/cx.ts'

interface EditableProps {
  value: string
  editing: boolean
  placeholder: string
  /** The field's accessible name. */
  label: string
  className: string
  maxLength: number
  multiline?: boolean
  autoFocus?: boolean
  /** What a new element starts with. It is selected, so that typing replaces it. */
  startsAs?: string | undefined
  onChange: (text: string) => void
}

/** Neither the blocks nor the page's shortcuts hear what is typed or clicked in a field. */
const keepInside = (event: SyntheticEvent) => event.stopPropagation()

/** One of the form's texts, edited where it stands. Each change goes out at once. */
export function Editable({
  value,
  editing,
  placeholder,
  label,
  className,
  multiline,
  startsAs,
  onChange,
  ...field
}: EditableProps) {
  if (!editing)
    return <span className={cx(className, !value && 'kivo-paper__text--is-empty')}>{value || placeholder}</span>
  const common = {
    ...field,
    className: cx('kivo-paper__field', className),
    value,
    placeholder,
    'aria-label': label,
    onClick: keepInside,
    onKeyDown: keepInside,
    onFocus: ({ target }: FocusEvent<HTMLInputElement | HTMLTextAreaElement>) => {
      if (value && value === startsAs) target.select()
    },
  }
  return multiline ? (
    <textarea {...common} rows={value.split('\n').length} onChange={(event) => onChange(event.target.value)} />
  ) : (
    <input {...common} type="text" onChange={(event) => onChange(event.target.value)} />
  )
}
