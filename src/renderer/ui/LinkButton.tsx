import type { ReactNode, Ref } from 'react'

import { cx } from './cx.ts'

export interface LinkButtonProps {
  children: ReactNode
  /** Names the button for screen readers where its words alone are ambiguous. */
  label?: string
  icon?: ReactNode
  onClick?: (() => void) | undefined
  tone?: 'tint' | 'urgent'
  disabled?: boolean
  /** For a button that unfolds something: whether it is open. */
  expanded?: boolean
  autoFocus?: boolean
  className?: string
  ref?: Ref<HTMLButtonElement>
}

export function LinkButton({
  children,
  label,
  icon,
  onClick,
  tone = 'tint',
  disabled = false,
  expanded,
  autoFocus = false,
  className,
  ref,
}: LinkButtonProps) {
  return (
    <button
      ref={ref}
      type="button"
      className={cx('kivo-link', tone === 'urgent' && 'kivo-link--urgent', !!icon && 'kivo-link--with-icon', className)}
      aria-label={label}
      aria-expanded={expanded}
      disabled={disabled}
      autoFocus={autoFocus}
      onClick={onClick}
    >
      {icon}
      {children}
    </button>
  )
}
