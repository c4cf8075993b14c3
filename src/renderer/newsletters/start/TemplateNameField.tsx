/*
 * Name input for a template, controlled by its parent, which also supplies the error. The counter
 * counts code points rather than UTF-16 units, so an emoji such as 😀 counts as 1 and not 2,
 * matching how `keepBothName` cuts.
 */
import { Input } from 'antd'

import { TEMPLATE_NAME_MAX } from '#shared/newsletters/templateName.ts'
import { Field } from '#ui/Field.tsx'

interface TemplateNameFieldProps {
  name: string
  error: string | null
  hint?: string
  onChange: (name: string) => void
}

export const TemplateNameField = ({ name, error, hint, onChange }: TemplateNameFieldProps) => (
  <Field label="Name" announce error={error} hint={hint}>
    {(control) => (
      <Input
        {...control}
        autoFocus
        placeholder="Monthly news"
        count={{ max: TEMPLATE_NAME_MAX, strategy: (text) => Array.from(text).length }}
        value={name}
        onChange={({ target }) => onChange(target.value)}
      />
    )}
  </Field>
)
