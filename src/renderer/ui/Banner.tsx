/*
 * Draws a notice with a coloured tone, an optional title and body, and up to three kinds of
 * controls. It keeps no state, so whoever renders it decides when it goes away. The urgent tone
 * has the role "alert", which screen readers announce at once; the others are a politer "status".
 */
import './banner.css'
import type { ReactNode } from 'react'

import { cx } from './cx.ts'
import { XIcon } from './icons/icons.ts'
import { LinkButton } from './LinkButton.tsx'

const TONE_CLASS = {
  attention: 'kivo-banner--attention',
  urgent: 'kivo-banner--urgent',
  neutral: 'kivo-banner--neutral',
  info: 'kivo-banner--info',
}

export interface BannerProps {
  tone?: keyof typeof TONE_CLASS
  title?: ReactNode
  children?: ReactNode
  /**
   * Content of a single link button, drawn whenever this is given; onAction is what a press runs.
   */
  action?: ReactNode
  onAction?: (() => void) | undefined
  actionDisabled?: boolean
  /**
   * Without it there is no dismiss button. The caller has to remove the banner itself.
   */
  onDismiss?: (() => void) | undefined
  /**
   * Drawn as given, so the caller brings complete buttons here.
   */
  actions?: ReactNode
}

export function Banner({
  tone = 'attention',
  title,
  children,
  action,
  onAction,
  actionDisabled = false,
  onDismiss,
  actions,
}: BannerProps) {
  return (
    <div
      className={cx('kivo-banner', TONE_CLASS[tone], title && 'kivo-banner--titled', actions && 'kivo-banner--wraps')}
      role={tone === 'urgent' ? 'alert' : 'status'}
    >
      <span className="kivo-banner__dot" aria-hidden />
      <div className="kivo-banner__text">
        {title && <p className="kivo-text-strong">{title}</p>}
        {children && <div className="kivo-banner__body">{children}</div>}
      </div>
      {action && (
        <LinkButton className="kivo-banner__action" onClick={onAction} disabled={actionDisabled}>
          {action}
        </LinkButton>
      )}
      {actions && <div className="kivo-banner__actions">{actions}</div>}
      {onDismiss && (
        <button type="button" className="kivo-banner__dismiss" aria-label="Dismiss" onClick={onDismiss}>
          <XIcon size={14} />
        </button>
      )}
    </div>
  )
}
