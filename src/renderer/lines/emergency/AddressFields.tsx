import './e911Address.css'
import { Input, Select, type InputRef } from 'antd'
import type { ChangeEvent, Ref } from 'react'

import type { EmergencyAddressInput } from '#shared/lines.ts'
import { US_STATES } from '#shared/usStates.ts'

const STATE_OPTIONS = Object.entries(US_STATES).map(([value, name]) => ({ value, label: `${value} · ${name}` }))

/** Typing "OR" and Enter must choose Oregon, although California comes first among the names that contain it. */
const codeFirst = (one: { value: string }, other: { value: string }, { searchValue }: { searchValue: string }) =>
  Number(other.value === searchValue.toUpperCase()) - Number(one.value === searchValue.toUpperCase())

export interface AddressFieldsProps {
  form: EmergencyAddressInput
  onChange: (form: EmergencyAddressInput) => void
  streetRef?: Ref<InputRef>
}

export function AddressFields({ form, onChange, streetRef }: AddressFieldsProps) {
  const field = (name: keyof EmergencyAddressInput) => ({
    value: form[name],
    onChange: (event: ChangeEvent<HTMLInputElement>) => onChange({ ...form, [name]: event.target.value }),
  })
  return (
    <div className="kivo-e911-address__fields">
      <Input ref={streetRef} placeholder="Street address" aria-label="Street address" {...field('street_address')} />
      <Input placeholder="Suite, floor (optional)" aria-label="Suite or floor" {...field('extended_address')} />
      <div className="kivo-e911-address__place">
        <Input placeholder="City" aria-label="City" {...field('locality')} />
        <Select
          placeholder="State"
          aria-label="State"
          showSearch={{ optionFilterProp: 'label', filterSort: codeFirst }}
          popupMatchSelectWidth={220}
          options={STATE_OPTIONS}
          value={form.administrative_area || null}
          onChange={(administrative_area: string) => onChange({ ...form, administrative_area })}
        />
        <Input placeholder="ZIP" aria-label="ZIP code" inputMode="numeric" maxLength={10} {...field('postal_code')} />
      </div>
    </div>
  )
}
