/*
 * The text box shared by the fixed reply sections and the custom rules, so one length limit holds
 * for all; the text itself stays with the caller.
 */
import { Input } from 'antd'

import { AUTO_TEXT_MAX } from '#shared/lines/lineSettings.ts'

export interface ReplyFieldProps {
  label: string
  placeholder: string
  value: string
  onChange: (message: string) => void
}

export const ReplyField = ({ label, placeholder, value, onChange }: ReplyFieldProps) => (
  <Input.TextArea
    aria-label={label}
    rows={2}
    maxLength={AUTO_TEXT_MAX}
    placeholder={placeholder}
    value={value}
    onChange={({ target }) => onChange(target.value)}
  />
)
