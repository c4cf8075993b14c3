import './chatComposer.css'
import type { ComponentProps, ReactNode } from 'react'

import { cx } from '#ui/cx.ts'

export interface ChatComposerProps {
  /** What is attached to the message being written. */
  above?: ReactNode
  /** One row: a bare `ComposerField`, `ChatTool`s and `ChatSend`. */
  children: ReactNode
  foot?: ReactNode
}

/** The box at the bottom of a chat wall. */
export function ChatComposer({ above, children, foot }: ChatComposerProps) {
  return (
    <div className="kivo-chat-composer">
      <div className="kivo-chat-composer__box">
        {above}
        <div className="kivo-chat-composer__row">{children}</div>
      </div>
      {foot && <div className="kivo-text-caption kivo-chat-composer__foot">{foot}</div>}
    </div>
  )
}

/** An icon button. Other properties pass through, so that it can be the trigger of a menu or popover. */
export function ChatTool({ label, className, ...button }: { label: string } & ComponentProps<'button'>) {
  return (
    <button
      type="button"
      className={cx('kivo-chat-composer__tool', className)}
      aria-label={label}
      title={label}
      {...button}
    />
  )
}
