/*
 * Draws a short state as a tag, with an icon or, without one, a dot before the word. Screen
 * readers skip that mark, so the children must carry the meaning.
 */
import './status.css'
import type { ReactNode } from 'react'

import { cx } from './cx.ts'

/**
 * `StatusTone` is made from these keys, so a tone added here is accepted by the property too.
 */
const TONE_CLASS = {
  tint: 'kivo-status--tint',
  attention: 'kivo-status--attention',
  urgent: 'kivo-status--urgent',
  neutral: 'kivo-status--neutral',
  muted: 'kivo-status--muted',
  ai: 'kivo-status--ai',
}
export type StatusTone = keyof typeof TONE_CLASS

export interface StatusTagProps {
  tone?: StatusTone
  children: ReactNode
  icon?: ReactNode
  strong?: boolean
}

export function StatusTag({ tone = 'neutral', children, icon, strong = false }: StatusTagProps) {
  return (
    <span className={cx('kivo-status', TONE_CLASS[tone], strong && 'kivo-status--strong')}>
      <span className={icon ? 'kivo-status__icon' : 'kivo-status__dot'} aria-hidden>
        {icon}
      </span>
      <span className="kivo-status__word">{children}</span>
    </span>
  )
}
