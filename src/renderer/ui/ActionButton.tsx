import type { ComponentProps } from 'react'

import { cx } from './cx.ts'

export interface ActionButtonProps extends ComponentProps<'button'> {
  look?: 'filled' | 'tinted' | 'icon'
  /** As high as the large fields of the start and lock screens. */
  large?: boolean
  /** Its work is under way: it can't be pressed again. */
  busy?: boolean
}

/** Every button but links, and those in the footer of a dialog. ARCHITECTURE.md says which look goes where. */
export function ActionButton({
  look = 'tinted',
  large = false,
  busy = false,
  disabled = false,
  className,
  ...rest
}: ActionButtonProps) {
  return (
    <button
      type="button"
      {...rest}
      className={cx(`kivo-btn-${look}`, large && 'kivo-btn-large', className)}
      disabled={disabled || busy}
      aria-busy={busy || undefined}
    />
  )
}
