import './cb.css'
import type { ReactNode } from 'react'

import { cx } from '#ui/cx.ts'
import { CheckDoubleIcon, CheckIcon } from '#ui/icons/icons.ts'

import { STROKE, type BubbleSide } from './bubbleShape.ts'
import { useBubbleOutline } from './useBubbleOutline.ts'

const VARIANT_CLASS = {
  scheduled: 'kivo-cb--scheduled',
  muted: 'kivo-cb--muted',
  faded: 'kivo-cb--faded',
  automatic: 'kivo-cb--automatic',
}
const TICK_ICON = { sent: CheckIcon, delivered: CheckDoubleIcon }

export interface ChatBubbleProps {
  /** The practice's own messages stand on the right. */
  side: BubbleSide
  tail?: boolean
  time?: string | undefined
  ticks?: keyof typeof TICK_ICON | null | undefined
  /** The sender, for screen readers. */
  who?: string | undefined
  /** The delivery state in a word, for screen readers. */
  status?: string | undefined
  text?: ReactNode
  /** Photos, attachments and link cards; they stand above the text. */
  children?: ReactNode
  variant?: keyof typeof VARIANT_CLASS | undefined
  className?: string | undefined
}

export function ChatBubble(props: ChatBubbleProps) {
  const { side, tail = false, time, ticks, who, status, text, children, variant, className } = props
  const outline = useBubbleOutline(side, tail)
  const Tick = ticks ? TICK_ICON[ticks] : null
  const hasMeta = Boolean(time || Tick)
  return (
    <div
      className={cx(
        'kivo-cb',
        side === 'right' ? 'kivo-cb--out' : 'kivo-cb--in',
        tail && 'kivo-cb--tail',
        variant && VARIANT_CLASS[variant],
        className,
      )}
    >
      <svg ref={outline} className="kivo-cb__shape" aria-hidden focusable={false}>
        <path strokeWidth={STROKE} strokeLinejoin="round" />
      </svg>
      {who && <span className="kivo-spoken">{who}: </span>}
      {children}
      {text && (
        <div className="kivo-cb__text">
          <bdi>{text}</bdi>
          {/* Reserves room for the time at the end of the last line. */}
          {hasMeta && <span className="kivo-cb__room" data-time={time} data-ticks={ticks ?? undefined} aria-hidden />}
        </div>
      )}
      {hasMeta && (
        <span className={cx('kivo-cb__meta', !text && 'kivo-cb__meta--alone')}>
          {time}
          {Tick && <Tick size={14} />}
        </span>
      )}
      {status && <span className="kivo-spoken">, {status}</span>}
    </div>
  )
}
