/*
 * Collects the name, service address and authorized person as the carrier has them on the account.
 * The text inputs share one helper, which ties a form field to its value, its error and its
 * change. Some guides also ask for a username, which is kept outside the address form.
 */
import { Input } from 'antd'

import { FieldPair } from '#ui/Field.tsx'
import { StateSelect } from '#ui/StateSelect.tsx'

import { hintsOf } from './flowView.ts'
import { HowToField, type HowToFieldProps } from './HowToField.tsx'
import type { AddressForm } from './portForms.ts'
import type { KeepNumberState } from './useKeepNumber.ts'

export function AddressStep({ keep, compact }: { keep: KeepNumberState; compact: boolean }) {
  const { flow, edit } = keep
  const { forms, errors } = flow
  const { address } = forms
  const username = hintsOf(flow)?.username
  // Copies the current address before putting in the change, so typing a city doesn't drop the
  // street.
  const change = (fields: Partial<AddressForm>) => edit({ address: { ...address, ...fields } })
  // The name selects both the value and the error, so the keys of the errors must match those of
  // AddressForm. This is a plain function called while rendering, not a component; as a component
  // defined here it would be a new type on each render, and the input would lose focus while
  // typing.
  const text = (
    name: keyof AddressForm,
    label: string,
    more: Partial<Pick<HowToFieldProps, 'about' | 'hint'>> = {},
  ) => (
    <HowToField keep={keep} compact={compact} label={label} error={errors[name]} {...more}>
      {(control) => (
        <Input {...control} value={address[name]} onChange={({ target }) => change({ [name]: target.value })} />
      )}
    </HowToField>
  )
  // State doesn't use the helper because its select hands over the value itself, not an event.
  // Once chosen, it shows that value in place of the option's label.
  return (
    <>
      {text('entityName', 'Name on the account', { hint: 'The practice or the person that the carrier bills.' })}
      {text('street', 'Service address', { about: 'address' })}
      {text('extended', 'Suite or unit (optional)')}
      <div className="kivo-keep-number__place">
        {text('city', 'City')}
        <HowToField keep={keep} compact={compact} label="State" error={errors.state}>
          {(control) => (
            <StateSelect
              {...control}
              labelRender={({ value }) => value}
              value={address.state}
              onChange={(state) => change({ state })}
            />
          )}
        </HowToField>
        {text('postalCode', 'ZIP code')}
      </div>
      <FieldPair>
        {text('authPersonName', 'Authorized person', {
          about: 'signer',
          hint: 'May move the number, and signs the letter.',
        })}
        {text('authPersonTitle', 'Their title (optional)')}
      </FieldPair>
      {username && (
        <HowToField keep={keep} compact={compact} label={username.label} hint={username.hint} error={undefined}>
          {(control) => (
            <Input
              {...control}
              autoComplete="off"
              value={forms.username}
              onChange={({ target }) => edit({ username: target.value })}
            />
          )}
        </HowToField>
      )}
    </>
  )
}
