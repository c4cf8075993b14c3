/*
 * Draws the phone number field for forwarding; the caller keeps the typed text and decides when an
 * error such as NOT_A_NUMBER shows.
 */
import { Field } from '#ui/Field.tsx'
import { PhoneField } from '#ui/PhoneField.tsx'

export const NOT_A_NUMBER = 'Enter a 10-digit number'

export interface ForwardFieldProps {
  value: string
  onChange: (typed: string) => void
  error: string | false
}

export const ForwardField = ({ value, onChange, error }: ForwardFieldProps) => (
  <Field label="Forward to" error={error}>
    {(control) => <PhoneField {...control} placeholder="(512) 555-0100" value={value} onChange={onChange} />}
  </Field>
)
