import './messageRow.css'
import type { ReactNode } from 'react'

import { dots } from '#shared/values/words.ts'
import { focusComposer } from '#ui/chat/focusComposer.ts'
import { cx } from '#ui/cx.ts'

export const MESSAGE_ROW_HEIGHT = 62

export interface MessageRowProps {
  /** What a screen reader says in place of the row's content, followed by the time. */
  label: string
  title: string
  /** Stands before the title. */
  dot?: ReactNode
  time: string
  /** The second line. */
  children: ReactNode
  unread?: boolean
  current: boolean
  onClick: () => void
  onFocus?: () => void
}

export function MessageRow(props: MessageRowProps) {
  const { label, title, dot, time, children, unread = false, current, onClick, onFocus } = props
  // A long name is cut off before the number that tells two parents apart.
  const [, name = title, number] = /^(.+) (· \(\d+\) [\d-]+)$/.exec(title) ?? []
  return (
    <button
      type="button"
      className={cx('kivo-message-row', unread && 'kivo-message-row--unread')}
      aria-current={current || undefined}
      onFocus={onFocus}
      onClick={() => {
        onClick()
        // Opening a conversation leads to its field by itself.
        if (current) focusComposer()
      }}
    >
      <span className="kivo-message-row__spoken">{dots(label, time)}</span>
      <span className="kivo-message-row__line" aria-hidden>
        {dot}
        <span
          className={cx(
            'kivo-text-cut kivo-message-row__title',
            /^(\(?\+?\d|\*)/.test(title) && 'kivo-message-row__title--number',
          )}
        >
          {name}
        </span>
        {number && <span className="kivo-message-row__title kivo-message-row__title--after">{number}</span>}
        <span className="kivo-text-caption kivo-message-row__time">{time}</span>
      </span>
      <span className="kivo-text-cut kivo-message-row__preview" aria-hidden>
        {children}
      </span>
    </button>
  )
}
