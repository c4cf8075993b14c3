import './chatLog.css'
import { useEffectEvent, useLayoutEffect, useRef, useState, type ReactNode } from 'react'

import { cx } from '#ui/cx.ts'
import { ArrowDownIcon } from '#ui/icons/icons.ts'

import type { BubbleSide } from './bubbleShape.ts'

/** Someone this close to the end is following the conversation. */
const NEAR_END_PX = 40

export interface ChatLogProps {
  label: string
  /** Identifies the newest message. */
  newestKey?: string | undefined
  /** The person has just sent the newest message from this pane, so they want to see it wherever they had scrolled. */
  newestIsOwn?: boolean
  /** Hears whether the newest message is in view. */
  onAtEnd?: (isAtEnd: boolean) => void
  children: ReactNode
}

const unreadIn = (view: Element): Element[] => Array.from(view.querySelectorAll('[data-unread]'))

/**
 * The scrolling list of a chat. It stays at its end while messages arrive, unless the person has scrolled up, or the
 * unread ones no longer fit: then the view holds still, with the first of them on top, and a button leads to what is new.
 */
export function ChatLog({ label, newestKey, newestIsOwn = false, onAtEnd, children }: ChatLogProps) {
  // The scroller is a reversed column, so position 0 is the end and the browser itself keeps it there.
  const scroller = useRef<HTMLDivElement>(null)
  const [left, setLeft] = useState<{ atKey: string | undefined } | null>(null)
  const isAway = left !== null
  /** The newest unread one when the person last came back to the end. */
  const passed = useRef<Element | null>(null)
  const toEnd = () => scroller.current?.scrollTo({ top: 0 })
  function leave(next: typeof left) {
    setLeft(next)
    onAtEnd?.(next === null)
  }

  const follow = useEffectEvent(() => {
    const view = scroller.current
    if (newestIsOwn) view?.scrollTo({ top: 0 })
    if (!view || isAway) return
    const unread = unreadIn(view)
    const [first, next] = unread.slice(unread.findIndex((one) => one === passed.current) + 1)
    const isLong = first && next && !newestIsOwn
    const above = isLong ? view.getBoundingClientRect().top - first.getBoundingClientRect().top : 0
    if (above <= 0) return onAtEnd?.(true)
    leave({ atKey: undefined })
    // Any closer to the end, the button would be gone again.
    view.scrollBy({ top: -Math.max(above, NEAR_END_PX + 1) })
  })
  useLayoutEffect(() => follow(), [newestKey, newestIsOwn])

  return (
    <div className="kivo-chat-log">
      <div
        ref={scroller}
        className={cx('kivo-chat-log__scroller', !isAway && 'kivo-chat-log__scroller--following')}
        role="log"
        aria-label={label}
        tabIndex={0}
        onScroll={({ currentTarget }) => {
          const away = currentTarget.scrollTop < -NEAR_END_PX
          if (away === isAway) return
          if (!away) passed.current = unreadIn(currentTarget).at(-1) ?? null
          leave(away ? { atKey: newestKey } : null)
        }}
      >
        <div className="kivo-chat-log__rows">{children}</div>
      </div>
      {left && left.atKey !== newestKey && (
        <button type="button" className="kivo-chat-log__new" onClick={toEnd}>
          <ArrowDownIcon size={14} />
          New messages
        </button>
      )}
    </div>
  )
}

export interface ChatRowProps {
  side: BubbleSide
  /** Not the first of its run. */
  continues?: boolean
  /** Nobody here has seen it yet. */
  unread?: boolean
  /** The bubble. */
  children: ReactNode
  /** A caption under the bubble. */
  below?: ReactNode
}

export function ChatRow({ side, continues = false, unread = false, children, below }: ChatRowProps) {
  return (
    <div
      data-unread={unread || undefined}
      className={cx(
        'kivo-chat-log__row',
        side === 'right' && 'kivo-chat-log__row--right',
        continues && 'kivo-chat-log__row--continues',
      )}
    >
      {children}
      {below && <div className="kivo-text-caption kivo-chat-log__caption">{below}</div>}
    </div>
  )
}
