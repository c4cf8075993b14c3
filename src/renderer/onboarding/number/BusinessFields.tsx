/*
 * Renders the inputs for a practice's legal name, entity type, EIN and website. It keeps no state:
 * the values come from the form's identity, which already merges what was typed with what is
 * stored, and each edit goes back through change as a partial record. The stored record also
 * steers the look of the fields. A registered brand disables them and adds a note, and an EIN on
 * file changes the hint and the placeholder.
 */
import { Input, Select } from 'antd'

import { einOnFile, ENTITY_TYPE_OPTIONS, isWholeEin, maskEin } from '#shared/practice/businessDetails.ts'
import { Field, FieldPair, Fields } from '#ui/Field.tsx'
import { Hint } from '#ui/Hint.tsx'
import { CheckIcon } from '#ui/icons/icons.ts'

import { brandRegisteredNote } from './brandRegisteredNote.ts'
import { formatEin } from './businessIdentity.ts'
import { isLongEnough } from './numberRules.ts'
import type { BusinessIdentityForm } from './useBusinessIdentity.ts'

export interface BusinessFieldsProps {
  /**
   * Only identity, stored and change are used here. Saving and checking for completeness are left
   * to whoever holds the form.
   */
  form: BusinessIdentityForm
  autoFocus?: boolean
}

/**
 * Where a value isn't good yet, the inputs get an empty span instead. The suffix has to be there
 * in both cases, because antd rebuilds the input when a suffix appears or goes, and the field
 * would lose focus while someone types.
 */
const done = <CheckIcon size={14} />

export function BusinessFields({ form: { identity, stored, change }, autoFocus = false }: BusinessFieldsProps) {
  const { legal_name: name, ein } = identity
  // Without a stored record this is false, so the fields can be filled in while it still loads.
  const registered = stored?.brand_registered === true
  // Serves as the placeholder and as the switch for the hint. It never becomes the field's value,
  // so a save doesn't send it.
  const onFile = maskEin(stored && einOnFile(stored))
  // Leaves out the dash that formatEin puts in: "12-345" counts as 5, and the error reads (5/9).
  const digits = ein.replace(/\D/g, '').length
  // An empty field gives false, so nobody sees an error before typing.
  const badEin = ein !== '' && !isWholeEin(ein) && `EIN must be exactly 9 digits (${digits}/9)`
  return (
    <Fields>
      {registered && <Hint>{brandRegisteredNote}</Hint>}
      <FieldPair>
        <Field
          required
          label="Legal company name"
          hint="Must match your IRS registration exactly"
          error={name !== '' && !isLongEnough(name) && 'Enter the whole name'}
        >
          {(control) => (
            <Input
              {...control}
              autoFocus={autoFocus}
              maxLength={100}
              placeholder="e.g. Willow Counseling LLC"
              disabled={registered}
              suffix={isLongEnough(name) ? done : <span />}
              value={name}
              onChange={({ target }) => change({ legal_name: target.value })}
            />
          )}
        </Field>
        <Field required label="Entity type">
          {({ id }) => (
            <Select
              id={id}
              placeholder="Select your business type..."
              showSearch={{ optionFilterProp: 'label' }}
              options={[...ENTITY_TYPE_OPTIONS]}
              disabled={registered}
              value={identity.entity_type || null}
              onChange={(entity_type: string) => change({ entity_type })}
            />
          )}
        </Field>
      </FieldPair>
      <FieldPair>
        <Field
          required
          label="EIN (Tax ID)"
          hint={onFile && !ein ? 'On file. Type only to replace it.' : '9-digit Employer Identification Number'}
          error={badEin}
        >
          {(control) => (
            <Input
              {...control}
              inputMode="numeric"
              placeholder={onFile || 'XX-XXXXXXX'}
              disabled={registered}
              suffix={isWholeEin(ein) ? done : <span />}
              value={ein}
              onChange={({ target }) => change({ ein: formatEin(target.value) })}
            />
          )}
        </Field>
        <Field label="Website (optional)" hint="Helps verify your business identity">
          {(control) => (
            <Input
              {...control}
              maxLength={200}
              placeholder="https://www.example.com"
              disabled={registered}
              value={identity.website}
              onChange={({ target }) => change({ website: target.value })}
            />
          )}
        </Field>
      </FieldPair>
    </Fields>
  )
}
