import type { ReactNode } from 'react'

import { cx } from './cx.ts'

export interface LinkButtonProps {
  children: ReactNode
  onClick?: (() => void) | undefined
  tone?: 'tint' | 'urgent'
  disabled?: boolean
  autoFocus?: boolean
  className?: string
}

export function LinkButton({
  children,
  onClick,
  tone = 'tint',
  disabled = false,
  autoFocus = false,
  className,
}: LinkButtonProps) {
  return (
    <button
      type="button"
      className={cx('kivo-link', tone === 'urgent' && 'kivo-link--urgent', className)}
      disabled={disabled}
      autoFocus={autoFocus}
      onClick={onClick}
    >
      {children}
    </button>
  )
}
