/*
 * Draws the name, email and mobile inputs for the client who gets the forms. The values live in
 * the parent: each keystroke goes through `change`, which tells the shared field errors and then
 * hands up a complete new client. Error texts come back through the same `errors` object, under
 * the keys 'name', 'email' and 'phone'.
 */
import { Input } from 'antd'

import { MAX_CLIENT_EMAIL, MAX_CLIENT_NAME, MAX_CLIENT_PHONE } from '#shared/forms/formsSending.ts'
import type { ClientDetails } from '#shared/forms/formsSent.ts'
import { Field, Fields } from '#ui/Field.tsx'
import { PhoneField } from '#ui/PhoneField.tsx'

import type { FieldErrors } from './useFieldErrors.ts'

interface ClientDetailsFieldsProps {
  client: ClientDetails
  onChange: (client: ClientDetails) => void
  errors: FieldErrors
  /**
   * Allows an explicit undefined, which brings back the default hint just as leaving the prop out
   * does.
   */
  emailHint?: string | undefined
  emailDisabled?: boolean
}

export function ClientDetailsFields(props: ClientDetailsFieldsProps) {
  const { client, onChange, errors, emailHint = 'The private link is sent here.', emailDisabled = false } = props

  // The field name serves as the key in both the errors and the client, so the two have to keep
  // the same names.
  function change(field: keyof ClientDetails, value: string) {
    errors.edited(field)
    // Copies the client rather than changing it, so React sees a new object and the other two
    // fields keep their values.
    onChange({ ...client, [field]: value })
  }

  return (
    <Fields>
      <Field label="Name" error={errors.errorOf('name')} announce={errors.submitted}>
        {(control) => (
          <Input
            {...control}
            {...errors.control('name')}
            autoComplete="off"
            maxLength={MAX_CLIENT_NAME}
            value={client.name}
            onChange={({ target }) => change('name', target.value)}
          />
        )}
      </Field>
      <Field label="Email" hint={emailHint} error={errors.errorOf('email')} announce={errors.submitted}>
        {(control) => (
          <Input
            {...control}
            {...errors.control('email')}
            type="email"
            autoComplete="off"
            maxLength={MAX_CLIENT_EMAIL}
            disabled={emailDisabled}
            value={client.email}
            onChange={({ target }) => change('email', target.value)}
          />
        )}
      </Field>
      <Field
        label="Mobile (optional)"
        hint="Only for the Call button on Sent. It isn’t texted."
        error={errors.errorOf('phone')}
        announce={errors.submitted}
      >
        {(control) => (
          <PhoneField
            {...control}
            {...errors.control('phone')}
            placeholder="(512) 555-0147"
            maxLength={MAX_CLIENT_PHONE}
            value={client.phone}
            onChange={(phone) => change('phone', phone)}
          />
        )}
      </Field>
    </Fields>
  )
}
