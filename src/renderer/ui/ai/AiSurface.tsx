/*
 * Draws a div with the AI look that takes the usual properties of a div. It is marked as active
 * only while the caller says so, the page is visible and motion isn't reduced.
 */
import './aiSurface.css'
import type { ComponentProps } from 'react'

import { cx } from '#ui/cx.ts'
import { useReducedMotion } from '#ui/theme/useReducedMotion.ts'

import { usePageVisible } from './usePageVisible.ts'

export interface AiSurfaceProps extends ComponentProps<'div'> {
  /** While the AI writes here: the surface drifts. */
  active?: boolean
}

export function AiSurface({ active = false, className, ...rest }: AiSurfaceProps) {
  const visible = usePageVisible()
  const reduceMotion = useReducedMotion()
  return (
    <div
      {...rest}
      className={cx('kivo-ai-surface', className)}
      data-kivo-ai=""
      data-ai-active={active && visible && !reduceMotion}
    />
  )
}
