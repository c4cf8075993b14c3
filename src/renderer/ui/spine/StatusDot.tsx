/*
 * Draws a status dot. With a name it is exposed as an image, without one it is hidden from
 * assistive technology.
 */
import './statusDot.css'
import { cx } from '#ui/cx.ts'

import type { DotTone } from './spineLook.ts'

const DOT_LABEL: Record<DotTone, string> = { urgent: 'Urgent', attention: 'Needs attention', ai: 'Kivo' }

export interface StatusDotProps {
  /** Any other tone is a quiet dot, named by its label. */
  tone: DotTone | 'quiet'
  label?: string | undefined
  className?: string
}

export function StatusDot({ tone, label, className }: StatusDotProps) {
  // A given label wins over the tone's own name; an empty one leaves the dot without a name.
  const name = label ?? (tone === 'quiet' ? undefined : DOT_LABEL[tone])
  return (
    <span
      className={cx('kivo-status-dot', className)}
      data-tone={tone}
      {...(name ? { role: 'img', 'aria-label': name } : { 'aria-hidden': true })}
    />
  )
}
