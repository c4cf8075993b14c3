import './spine.css'
import type { ReactNode } from 'react'

export interface SpineActionProps {
  children: ReactNode
  onClick?: (() => void) | undefined
  tone?: 'primary' | 'quiet'
  'aria-label'?: string | undefined
  disabled?: boolean
  title?: string | undefined
}

export function SpineAction({ children, tone = 'primary', ...button }: SpineActionProps) {
  return (
    <button type="button" className="kivo-spine-action" data-tone={tone} {...button}>
      {children}
    </button>
  )
}
