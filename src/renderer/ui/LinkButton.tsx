import type { ReactNode, Ref } from 'react'

import { ActionButton } from './ActionButton.tsx'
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

/** The quiet look of `ActionButton`, with the few properties that most of its places need. */
export function LinkButton({ children, label, icon, tone = 'tint', expanded, className, ...rest }: LinkButtonProps) {
  return (
    <ActionButton
      {...rest}
      look="quiet"
      className={cx(tone === 'urgent' && 'kivo-link--urgent', className)}
      aria-label={label}
      aria-expanded={expanded}
    >
      {icon}
      {children}
    </ActionButton>
  )
}
