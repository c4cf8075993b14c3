/*
 * Sets the country and the typing mask of a phone question, both kept in el.format. Whether the
 * author writes a mask of their own is local state, because an own mask that is still empty looks
 * the same in the spec as no mask. Each change sends setPhoneFormat just the property that
 * changed.
 */
import { useState } from 'react'

import type { ElementOf } from '#shared/formspec/formSpec.ts'
import { SelectField, TextField } from '#ui/panel/PanelFields.tsx'

import { maskExample, maskProblem, PHONE_COUNTRIES, PHONE_MASKS, setPhoneFormat } from './answerRules.ts'
import type { ElementEditorProps } from './editorProps.ts'

const MASKS = [...PHONE_MASKS, { value: 'custom', label: 'My own…' }]

export function PhoneRules({ spec, el, onSpec }: ElementEditorProps<ElementOf<'phone'>>) {
  const { country = 'any', mask } = el.format ?? {}
  // Worked out once, on mount: a stored mask that matches no preset opens the text box. An empty
  // or missing mask is compared as "none".
  const [isOwn, setOwn] = useState(!PHONE_MASKS.some(({ value }) => value === (mask || 'none')))
  const set = (patch: Parameters<typeof setPhoneFormat>[2]) => onSpec(setPhoneFormat(spec, el.id, patch))
  // A country that isn't in the list shows as "any" without changing the spec. Typed masks lose
  // everything but #, spaces, brackets, hyphens, dots and slashes, so "(0##) ###" is stored as
  // "(##) ###".
  return (
    <>
      <SelectField
        label="Country"
        options={PHONE_COUNTRIES}
        value={PHONE_COUNTRIES.some(({ value }) => value === country) ? country : 'any'}
        onChange={(value) => set({ country: value })}
      />
      <SelectField
        label="Shape as they type"
        hint={!isOwn && 'Numbers starting with + are taken as international and left as typed.'}
        options={MASKS}
        value={isOwn ? 'custom' : mask || 'none'}
        onChange={(value) => {
          // Choosing "My own…" just opens the text box and leaves the stored mask alone, so the
          // author can start from the shape already there.
          setOwn(value === 'custom')
          if (value !== 'custom') set({ mask: value })
        }}
      />
      {isOwn && (
        <TextField
          code
          label="Mask (# for each digit)"
          error={maskProblem(mask)}
          hint={mask ? `Shows as ${maskExample(mask)}` : 'For example ##### ######'}
          maxLength={24}
          value={mask}
          onChange={(text) => set({ mask: text.replace(/[^#\s()\-./]/g, '') })}
        />
      )}
    </>
  )
}
