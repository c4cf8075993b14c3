/*
 * A labelled phone field whose error waits until the person has left it, so nobody is corrected
 * halfway through a number. The parent holds the text as typed.
 */
import { useState } from 'react'

import { toUsE164 } from '#shared/clients/phone.ts'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { Labelled } from '#ui/Field.tsx'
import { PhoneField } from '#ui/PhoneField.tsx'

interface UsPhoneProps {
  label: string
  value: string
  autoFocus?: boolean
  onChange: (typed: string) => void
}

/** A US number, with a hint once an unfinished one is left. */
export function UsPhone({ label, value, autoFocus = false, onChange }: UsPhoneProps) {
  // Set at the first blur and never reset. From then on the error follows the text: it goes once
  // `toUsE164` can read a number, and returns if a digit is deleted.
  const [left, setLeft] = useState(false)
  const missing = left && !toUsE164(value)
  return (
    <Labelled label={label}>
      <PhoneField
        aria-label={label}
        autoFocus={autoFocus}
        placeholder="(555) 123-4567"
        status={missing ? 'error' : ''}
        value={value}
        onBlur={() => setLeft(true)}
        onChange={onChange}
      />
      <ErrorLine>{missing && 'Enter a 10-digit US number.'}</ErrorLine>
    </Labelled>
  )
}
