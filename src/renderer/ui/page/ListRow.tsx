/*
 * Draws one row of a list, with a main part that can be pressed and trailing controls beside it.
 * The two are siblings, so clicks and keys in the controls don't bubble into onClick. Without
 * onClick the row is plain content: it gets no role and no tab stop, and onActivateKey ignores the
 * keys.
 */
import './row.css'
import type { ReactNode } from 'react'

import { cx } from '#ui/cx.ts'
import { onActivateKey } from '#ui/onActivateKey.ts'

export interface ListRowProps {
  icon?: ReactNode
  title: ReactNode
  subtitle?: ReactNode
  meta?: ReactNode
  status?: ReactNode
  /** Controls of their own beside the row's text; a click on them isn't a click on the row. */
  trailing?: ReactNode
  selected?: boolean
  urgent?: boolean
  titleTone?: 'urgent' | undefined
  onClick?: (() => void) | undefined
  'aria-label'?: string | undefined
}

/**
 * A title attribute holds only text, so content that is an element gets no tooltip.
 */
const tooltip = (content: ReactNode) => (typeof content === 'string' ? content : undefined)

export function ListRow({
  icon,
  title,
  subtitle,
  meta,
  status,
  trailing,
  selected = false,
  urgent = false,
  titleTone,
  onClick,
  'aria-label': label,
}: ListRowProps) {
  // Spread as one object, so the button's role, tab stop, state and click handler come and go
  // together. The inner arrow function keeps the mouse event from being passed to the caller's
  // onClick.
  const press = onClick && { role: 'button', tabIndex: 0, 'aria-pressed': selected, onClick: () => onClick() }
  return (
    <div
      className={cx(
        'kivo-row',
        onClick && 'kivo-row--interactive',
        selected && 'kivo-row--selected',
        urgent && 'kivo-row--urgent',
      )}
    >
      <div className="kivo-row__main" aria-label={label} {...press} onKeyDown={onActivateKey(onClick)}>
        {icon && (
          <span className={cx('kivo-row__icon', urgent && 'kivo-row__icon--urgent')} aria-hidden>
            {icon}
          </span>
        )}
        <span className="kivo-row__text">
          <span
            className={cx('kivo-text-cut kivo-row__title', titleTone === 'urgent' && 'kivo-text-urgent')}
            title={tooltip(title)}
          >
            {title}
          </span>{' '}
          {subtitle && (
            <span className="kivo-text-cut kivo-row__subtitle" title={tooltip(subtitle)}>
              {subtitle}
            </span>
          )}
        </span>{' '}
        {(meta || status) && (
          <span className="kivo-row__meta">
            {meta && <span>{meta}</span>}
            {status}
          </span>
        )}
      </div>
      {trailing && <div className="kivo-row__trailing">{trailing}</div>}
    </div>
  )
}
