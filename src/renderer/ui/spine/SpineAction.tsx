/*
 * Draws a button for a row. Its accessible description is the row's title, whose id comes from
 * context, so that buttons with the same text can be told apart; an aria-label replaces that
 * description.
 */
import './spine.css'
import { useContext, type ReactNode } from 'react'

import { SpineTitleId } from './spineTitleId.ts'

export interface SpineActionProps {
  children: ReactNode
  onClick?: (() => void) | undefined
  tone?: 'primary' | 'quiet'
  'aria-label'?: string | undefined
  disabled?: boolean
  title?: string | undefined
}

export function SpineAction({ children, tone = 'primary', ...button }: SpineActionProps) {
  const titleId = useContext(SpineTitleId)
  return (
    <button
      type="button"
      className="kivo-spine-action"
      data-tone={tone}
      aria-describedby={button['aria-label'] ? undefined : titleId}
      {...button}
    >
      {children}
    </button>
  )
}
