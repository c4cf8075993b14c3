/*
 * Lets a message go by email, by text or by both, and never by neither. Each tick sends the full
 * pair of channels, so the one that wasn’t touched keeps its value.
 */
import { Checkbox } from 'antd'

import { channelsOf, type BuiltinPartProps } from './builtinParts.ts'

const CHANNELS = [
  { channel: 'email', label: 'Email' },
  { channel: 'sms', label: 'Text' },
] as const

export function Channels({ builtin, disabled, onChange }: BuiltinPartProps) {
  const { key } = builtin
  const channels = channelsOf(builtin)
  // With only email on this is false, so the email box is locked and just the text box can be
  // ticked. Once both are on, either can be taken off.
  const both = channels.email && channels.sms
  // Other messages have no choice of channel. The check also narrows `key` to the two that the
  // change below accepts.
  if (key !== 'appointment_emails' && key !== 'welcome_packet') return null
  return (
    <div role="group" aria-label="How">
      <h3>How</h3>
      <div className="kivo-builtin-editor__chips">
        {CHANNELS.map(({ channel, label }) => (
          <Checkbox
            key={channel}
            checked={channels[channel]}
            // One of them always stays.
            disabled={disabled || (channels[channel] && !both)}
            onChange={({ target }) => void onChange({ key, channels: { ...channels, [channel]: target.checked } })}
          >
            {label}
          </Checkbox>
        ))}
      </div>
      <p className="kivo-text-quiet">
        Texts go from {key === 'appointment_emails' ? 'the calendar’s own line' : 'your practice line'}. Emails go only
        to clients who gave an address.
      </p>
    </div>
  )
}
