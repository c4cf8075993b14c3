/*
 * Draws the inputs of a US address as controlled fields: the values come from `form` and nothing
 * is kept here. Each edit hands the parent a whole new form through `onChange`, so the parent has
 * to store it and pass it back for the typing to show. Nothing is checked or trimmed at this
 * point.
 */
import './e911Address.css'
import { Input, type InputRef } from 'antd'
import type { ChangeEvent, Ref } from 'react'

import type { EmergencyAddressInput } from '#shared/lines/lines.ts'
import { StateSelect } from '#ui/StateSelect.tsx'

export interface AddressFieldsProps {
  form: EmergencyAddressInput
  onChange: (form: EmergencyAddressInput) => void
  streetRef?: Ref<InputRef>
  autoFocus?: boolean | undefined
}

export function AddressFields({ form, onChange, streetRef, autoFocus = false }: AddressFieldsProps) {
  const field = (name: keyof EmergencyAddressInput) => ({
    value: form[name],
    // Starts from the form of the last render, so editing the city of 9 Oak St sends the same
    // street back with only `locality` replaced.
    onChange: (event: ChangeEvent<HTMLInputElement>) => onChange({ ...form, [name]: event.target.value }),
  })
  return (
    <div className="kivo-e911-address__fields">
      <Input
        ref={streetRef}
        autoFocus={autoFocus}
        placeholder="Street address"
        aria-label="Street address"
        {...field('street_address')}
      />
      <Input placeholder="Suite, floor (optional)" aria-label="Suite or floor" {...field('extended_address')} />
      <div className="kivo-e911-address__place">
        <Input placeholder="City" aria-label="City" {...field('locality')} />
        <StateSelect
          placeholder="State"
          aria-label="State"
          value={form.administrative_area}
          onChange={(administrative_area) => onChange({ ...form, administrative_area })}
        />
        <Input placeholder="ZIP" aria-label="ZIP code" inputMode="numeric" maxLength={10} {...field('postal_code')} />
      </div>
    </div>
  )
}
