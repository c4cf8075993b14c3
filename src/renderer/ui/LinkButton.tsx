import type { ReactNode } from 'react'

import { cx } from './cx.ts'

export interface LinkButtonProps {
  children: ReactNode
  icon?: ReactNode
  onClick?: (() => void) | undefined
  tone?: 'tint' | 'urgent'
  disabled?: boolean
  autoFocus?: boolean
  className?: string
}

export function LinkButton({
  children,
  icon,
  onClick,
  tone = 'tint',
  disabled = false,
  autoFocus = false,
  className,
}: LinkButtonProps) {
  return (
    <button
      type="button"
      className={cx('kivo-link', tone === 'urgent' && 'kivo-link--urgent', !!icon && 'kivo-link--with-icon', className)}
      disabled={disabled}
      autoFocus={autoFocus}
      onClick={onClick}
    >
      {icon}
      {children}
    </button>
  )
}
