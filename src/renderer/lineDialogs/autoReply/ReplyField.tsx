import { Input } from 'antd'

const MAX_LENGTH = 1600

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
    maxLength={MAX_LENGTH}
    placeholder={placeholder}
    value={value}
    onChange={({ target }) => onChange(target.value)}
  />
)
