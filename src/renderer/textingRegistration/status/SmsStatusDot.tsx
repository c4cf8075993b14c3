import './smsStatusDot.css'
import { Tooltip } from 'antd'

import { MessageReplyIcon } from '#ui/icons/icons.ts'

import { smsDot, type SmsLine } from './smsStatus.ts'

export interface SmsStatusDotProps {
  line: SmsLine
  /** For those who may register the number. */
  onClick?: (() => void) | undefined
}

/** On a line's card: whether the number may text. */
export function SmsStatusDot({ line, onClick }: SmsStatusDotProps) {
  const { label, tone, tollFree } = smsDot(line, !!onClick)
  const look = {
    className: 'kivo-sms-status-dot',
    'data-tone': tone,
    'aria-label': label,
  }
  return (
    <Tooltip title={label}>
      {onClick ? (
        <button
          type="button"
          {...look}
          // The line's settings lead to the same dialog.
          tabIndex={tollFree ? 0 : -1}
          onClick={(event) => {
            event.stopPropagation()
            onClick()
          }}
          onKeyDown={(event) => event.stopPropagation()}
        >
          <MessageReplyIcon size={14} />
          {/* People are sent here to register. */}
          {tone !== 'good' && label}
        </button>
      ) : (
        <span role="img" {...look}>
          <MessageReplyIcon size={14} />
        </span>
      )}
    </Tooltip>
  )
}
