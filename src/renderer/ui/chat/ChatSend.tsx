/*
 * Draws the icon button of a composer row. Setting busy animates the icon and sets aria-busy but
 * leaves the button clickable, so a caller who wants no second click must pass disabled as well.
 */
import './chatSend.css'
import { cx } from '#ui/cx.ts'
import { SendIcon } from '#ui/icons/icons.ts'

export interface ChatSendProps {
  onClick?: (() => void) | undefined
  disabled?: boolean
  busy?: boolean
  type?: 'button' | 'submit'
  title?: string
  quiet?: boolean
}

export function ChatSend({ busy = false, quiet = false, type = 'button', title = 'Send', ...button }: ChatSendProps) {
  return (
    <button
      type={type}
      className={cx('kivo-chat-send', quiet && 'kivo-chat-send--quiet')}
      aria-label="Send"
      aria-busy={busy || undefined}
      title={title}
      disabled={button.disabled}
      onClick={() => button.onClick?.()}
    >
      <SendIcon size={17} animated={busy} />
    </button>
  )
}
